import { expect, type Page, test } from '@playwright/test';
import { paste } from './gestures.ts';
import { openModules } from './modules.ts';

const cities = ['Salt Lake City, UT', 'Salina, KS', 'Salem, OR'];

/** The maps service: it suggests the cities above, and is slow to answer a single letter. */
async function serveMaps(page: Page): Promise<void> {
  await page.route('https://maps.example.com/**', async (route) => {
    const query = new URL(route.request().url()).searchParams;
    const typed = query.get('input')?.toLowerCase();
    if (typed?.length === 1) await new Promise((resolve) => setTimeout(resolve, 600));
    const [city, state] = (query.get('place_id') ?? '').split(', ');
    const json =
      typed === undefined
        ? {
            status: 'OK',
            result: {
              name: city,
              geometry: { location: { lat: 40.7, lng: -111.9 } },
              address_components: [
                { types: ['locality'], short_name: city },
                { types: ['administrative_area_level_1'], short_name: state },
              ],
            },
          }
        : {
            status: 'OK',
            predictions: cities
              .filter((name) => name.toLowerCase().startsWith(typed))
              .map((name) => ({ place_id: name, description: name })),
          };
    await route.fulfill({ json, headers: { 'access-control-allow-origin': '*' } }).catch(() => {});
  });
}

/** A form of a city and a comment. What the city box tells is gathered in the page's title. */
async function openForm(page: Page, hasMaps: boolean): Promise<void> {
  await openModules(page);
  await page.evaluate(async (hasMaps) => {
    const [
      { Template },
      { addressBox },
      { textBox },
      { FocusManager },
      { Owner },
      { mapsServiceAt },
      { getJson },
    ] = await Promise.all([
      import('../../src/ui/binder.ts'),
      import('../../src/ui/fields/AddressTextBox.ts'),
      import('../../src/ui/fields/textBoxes.ts'),
      import('../../src/ui/fields/FocusManager.ts'),
      import('../../src/ui/owner.ts'),
      import('../../src/location/MapsService.ts'),
      import('../../src/platform/http.ts'),
    ]);
    const maps = hasMaps ? mapsServiceAt('https://maps.example.com/api', 'key', getJson) : null;
    const form = new Template(
      'Form',
      `<ion-list inset>
        <ion-item data-field="city" label="City"></ion-item>
        <ion-item data-field="comments" label="Comments"></ion-item>
      </ion-list>`,
    ).bind(new Owner(), { city: addressBox(maps, '(cities)'), comments: textBox });
    document.title = '';
    form.city.onChange(() => {
      document.title += ` changed`;
    });
    form.city.onSelect((address) => {
      document.title += ` ${address?.city}/${address?.state}`;
    });
    new FocusManager(form.element).fields = [form.city, form.comments];
    document.body.append(form.element);
  }, hasMaps);
}

const city = (page: Page) => page.getByLabel('City');
const suggestions = (page: Page) => page.getByRole('option');

test.describe('with a maps service, a city', () => {
  test.beforeEach(async ({ page }) => {
    await serveMaps(page);
    await openForm(page, true);
  });

  test('is picked by touch', async ({ page }) => {
    await city(page).tap();
    await page.keyboard.type('sal');
    await expect(suggestions(page)).toHaveText(cities);
    await suggestions(page).nth(1).tap();
    await expect(page).toHaveTitle(/ Salina\/KS$/);
    await expect(city(page)).toHaveValue('Salina, KS');
    await expect(city(page)).toBeFocused();
    // Nothing more comes up for the picked text.
    await page.waitForTimeout(400);
    await expect(suggestions(page)).toHaveCount(0);
  });

  test('is picked by keyboard, and Enter moves on', async ({ page }) => {
    await city(page).focus();
    await page.keyboard.type('sal');
    await expect(city(page)).toHaveAttribute('aria-expanded', 'true');
    await page.keyboard.press('ArrowUp');
    await page.keyboard.press('ArrowUp');
    await expect(page.getByRole('option', { selected: true })).toHaveText('Salina, KS');
    await page.keyboard.press('Enter');
    await expect(page).toHaveTitle(/ Salina\/KS$/);
    await expect(page.getByLabel('Comments')).toBeFocused();
  });

  test('is suggested for a pasted text, and Escape leaves the text as it is', async ({ context, page }) => {
    await context.grantPermissions(['clipboard-read', 'clipboard-write']);
    await paste(page, city(page), 'Salem');
    await expect(suggestions(page)).toHaveText(['Salem, OR']);
    await page.keyboard.press('Escape');
    await expect(suggestions(page)).toHaveCount(0);
    await expect(city(page)).toHaveValue('Salem');
    await expect(page).toHaveTitle('changed');
  });

  test('is never suggested for an older text', async ({ page }) => {
    await city(page).focus();
    await page.keyboard.type('s');
    await page.waitForTimeout(250);
    await page.keyboard.type('ali');
    await expect(suggestions(page)).toHaveText(['Salina, KS']);
    await page.waitForTimeout(600);
    await expect(suggestions(page)).toHaveText(['Salina, KS']);
    await page.keyboard.press('Tab');
    await expect(suggestions(page)).toHaveCount(0);
  });
});

test('without a maps service the box takes any text', async ({ page }) => {
  await openForm(page, false);
  await city(page).tap();
  await page.keyboard.type('Salina');
  await expect(city(page)).not.toHaveAttribute('role', 'combobox');
  await page.keyboard.press('Enter');
  await expect(page.getByLabel('Comments')).toBeFocused();
  await expect(city(page)).toHaveValue('Salina');
});
