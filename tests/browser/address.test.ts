import { expect, type JSHandle, type Page, test } from '@playwright/test';
import type { CargoManifest } from '../../src/records/index.ts';
import { box, choose, field, openMaria, row, tapDone, tapHeader, title } from './driver.ts';
import type { DriverPhone } from './driverFixture.ts';

let phone: JSHandle<DriverPhone>;
test.beforeEach(async ({ page }) => {
  phone = await openMaria(page, { hasLoads: true });
});

/** What is stored of a pick-up place at 900 Mill St, Gate 3, Joliet, once the driver has changed it. */
const corrections: [what: string, change: (page: Page) => Promise<void>, stored: Partial<CargoManifest>][] = [
  [
    'a corrected name and phone number keep the rest',
    async (page) => {
      await box(page, 'name').fill('Harlan Mill');
      await box(page, 'phone').pressSequentially('8155550133');
    },
    {
      pickupName: 'Harlan Mill',
      pickupPhoneNumber: '(815) 555-0133',
      pickupLineTwo: 'Gate 3',
      pickupNotes: 'Ring twice',
      pickupLatitude: 41.5,
    },
  ],
  [
    'half a phone number stays half',
    (page) => box(page, 'phone').pressSequentially('815'),
    { pickupPhoneNumber: '815', pickupLineTwo: 'Gate 3' },
  ],
  [
    'another street has no such gate',
    (page) => box(page, 'address1').fill('12 Depot Rd'),
    { pickupLineOne: '12 Depot Rd', pickupLineTwo: null, pickupNotes: null, pickupLatitude: null },
  ],
  [
    'a place that is picked never keeps the city of another one',
    async (page) => {
      await phone.evaluate(({ app }) => {
        const maps = {
          suggestPlaces: async () => [{ id: '1', text: '12 Depot Rd' }],
          // The line is too slow.
          placeDetails: () => new Promise(() => {}),
        };
        Object.assign(app, { maps });
      });
      await tapHeader(page, 'Cancel');
      await field(page, 'pickupAddressItem').tap();
      await box(page, 'address1').fill('12');
      await page.getByRole('option').tap();
      await expect(box(page, 'city')).toHaveValue('');
      await expect(field(page, 'state')).toHaveText('State');
      await box(page, 'city').fill('Tulsa');
      await choose(page, 'state', 'Oklahoma');
    },
    { pickupLineOne: '12 Depot Rd', pickupCity: 'Tulsa', pickupPostalCode: null, pickupLatitude: null },
  ],
  [
    'another country has other states and postal codes',
    async (page) => {
      await choose(page, 'country', 'CA');
      await expect(field(page, 'state')).toHaveText('State');
      await choose(page, 'state', 'Quebec');
      await box(page, 'postalCode').pressSequentially('H2X1Y4');
    },
    { pickupCountry: 'CA', pickupState: 'QE', pickupPostalCode: 'H2X 1Y4', pickupLineTwo: null },
  ],
  [
    'so has Mexico',
    async (page) => {
      await choose(page, 'country', 'MX');
      await choose(page, 'state', 'Jalisco');
    },
    { pickupCountry: 'MX', pickupState: 'JA', pickupPostalCode: null },
  ],
];
for (const [what, change, stored] of corrections) {
  test(`a stop of a load: ${what}`, async ({ page }) => {
    await phone.evaluate(({ app, load }) => {
      app.selected.put('CargoManifest', load('NF-88230'));
      return app.history.goTo('CargoFormPage');
    });
    await field(page, 'pickupAddressItem').tap();
    await expect(field(page, 'country')).toHaveText('CountryUS');
    await change(page);
    await tapDone(page);
    await expect(field(page, 'pickupAddressItem')).toBeVisible();
    await tapDone(page);
    await expect(row(page, 'NF-88230')).toBeVisible();
    expect(await phone.evaluate(({ load }) => ({ ...load('NF-88230') }))).toMatchObject(stored);
  });
}

for (const form of ['CarrierSetupFormPage', 'TerminalFormPage'] as const) {
  test(`an address that is picked on the ${form} never keeps the city of another one`, async ({ page }) => {
    await phone.evaluate(({ app }, form) => {
      const maps = {
        suggestPlaces: async () => [{ id: '1', text: '12 Depot Rd' }],
        placeDetails: () => new Promise(() => {}),
      };
      Object.assign(app, { maps });
      return app.history.goTo(form);
    }, form);
    await box(page, 'city').fill('Tulsa');
    await choose(page, 'state', 'Oklahoma');
    await box(page, 'address1').fill('12');
    await page.getByRole('option').tap();
    await expect(box(page, 'city')).toHaveValue('');
    await expect(field(page, 'state')).toHaveText('State');
  });
}

test('a picked place becomes the destination, in place of the earlier one', async ({ page }) => {
  await phone.evaluate(({ app }) => {
    const place = { name: 'Dock 9', latitude: 45.5, longitude: -73.6, phoneNumber: null };
    const components = [
      { type: 'route', shortName: 'Rue Notre-Dame' },
      { type: 'locality', shortName: 'Montreal' },
      { type: 'administrative_area_level_1', shortName: 'QC' },
      { type: 'country', shortName: 'CA' },
      { type: 'postal_code', shortName: 'H2X 1Y4' },
    ];
    const maps = {
      suggestPlaces: async () => [{ id: '1', text: 'Dock 9, Montreal' }],
      placeDetails: async () => ({ ...place, components }),
    };
    Object.assign(app, { maps });
  });
  const destinations = () => phone.evaluate((phone) => phone.destinations());
  const open = () => phone.evaluate(({ app }) => app.history.goTo('AddressFormPage'));

  await open();
  await tapDone(page);
  await expect(field(page, 'validationPanel')).toHaveText('City is required.State is required.');
  await box(page, 'city').fill('Tulsa');
  await choose(page, 'state', 'Oklahoma');
  await tapDone(page);
  await expect(title(page)).toHaveText('4:15 PM CDT');
  expect(await destinations()).toMatchObject([{ city: 'Tulsa', type: 'Other' }]);

  await phone.evaluate(({ app }) => Object.assign(app.location, { currentAddress: { state: 'ON' } }));
  await open();
  await expect(field(page, 'country')).toHaveText('CountryCA');
  await expect(field(page, 'state')).toHaveText('StateOntario');
  await box(page, 'name').fill('Dock');
  await page.getByRole('option').tap();
  await expect(box(page, 'postalCode')).toHaveValue('H2X 1Y4');
  await phone.evaluate(({ refuse }) => refuse(['Address']));
  await tapDone(page);
  await expect(page.getByText('Failed to save destination.')).toBeVisible({ timeout: 20_000 });
  expect(await destinations()).toMatchObject([{ city: 'Tulsa' }]);
  await phone.evaluate(({ refuse }) => refuse([]));
  await tapDone(page);
  await expect(title(page)).toHaveText('4:15 PM CDT');
  const montreal = { name: 'Dock 9', city: 'Montreal', state: 'QE', country: 'CA', latitude: 45.5 };
  expect(await destinations()).toMatchObject([{ ...montreal, uuid: expect.any(String) }]);
});
