import { expect, type JSHandle, test } from '@playwright/test';
import type { Services } from '../../src/app/Services.ts';
import type { PageName } from '../../src/services/PageName.ts';
import { openLogs } from './driver.ts';

/** What leads back, or "☰" for the menus; the title, between arrows where there is another one; the button at the right. */
const headers: Record<Exclude<PageName, 'SigninPage'>, string> = {
  AddressFormPage: 'Cancel | New Address | Done',
  AlertsPage: 'Cancel | No events |',
  CargoDeliveryFormPage: 'Cancel | Cargo Delivery | Done',
  CargoFormPage: 'Cancel | Loads | Done',
  CargoManifestSelectPage: 'Cancel | Select Load | + Add',
  CargoManifestsPage: '☰ | Loads | + Add',
  CargoPickupFormPage: 'Cancel | Cargo Pickup | Done',
  CarrierFormPage: 'Cancel | New Carrier | Next',
  CarrierItemSelectPage: 'Cancel | No Carriers |',
  CarrierSelectPage: 'Cancel | Loads |',
  CarrierSetupFormPage: 'Back | Carrier Setup | Next',
  CarrierSetupPage: '| Carrier Settings | Skip',
  ChangePasswordPage: 'Cancel | Change Password |',
  CommentFormPage: 'Cancel | Document Record | Done',
  ContactSearchPage: 'Cancel | Add Contact |',
  ContactsPage: '☰ | No Connection! | + Add',
  DVIRSignatureEdit: 'Cancel | Vehicle Inspection | Done',
  DashboardPage: '☰ | 4:15 PM CDT | dots-vertical',
  DeauthorizeAccountPage: 'Cancel | Account |',
  DriverCargoManifestSelectPage: 'Cancel | Select Load |',
  DriverCodriverFormPage: 'Cancel | New Codriver |',
  DriverLogFormPage: 'Cancel | Tue Oct 13 | Done',
  DriverTerminalFormPage: 'Cancel | Assign Carrier | Done',
  DriverTerminalsPage: 'Cancel | Tue Oct 13 |',
  DriverTripsPage: 'Cancel | Select Trip |',
  DriverVehiclesPage: 'Cancel | Select Vehicle |',
  DutyStatusFormPage: 'Cancel | Duty Status | Done',
  EditLogsPage: 'Cancel | ‹ 06:00 AM › | Done',
  EmailFaxPage: 'Back | Send Logs |',
  EnforcementPage: '☰ | KOVRELIN |',
  EnforcementView: 'Cancel | ‹ Tue Oct 13 › |',
  ExpenseFormPage: 'Cancel | Expense Record | Done',
  FuelFormPage: 'Cancel | Fuel Record | Done',
  HelpPage: 'Cancel | Help & FAQ |',
  LicensePage: 'Cancel | KOVRELIN |',
  LogsPage: '☰ | ‹ Tue Oct 13 › | Edit',
  MaintenanceFormPage: 'Cancel | Maintenance | Done',
  MessagesPage: 'Back | Mia Lopez |',
  MyAccountPage: 'Cancel | Account |',
  PrivacyPage: 'Cancel | KOVRELIN |',
  RevenueFormPage: 'Cancel | Revenue Record | Done',
  ScaleFormPage: 'Cancel | Scale Record | Done',
  SettingsPage: '☰ | Account |',
  SettingsSetupPage: 'Back | Log Settings |',
  ShareAppPage: '☰ | Share with friends |',
  SharedAccountPage: 'Cancel | Account |',
  ShowAllLogEvents: 'Cancel | Tue Oct 13 |',
  ShowAllRecordsPage: '☰ | 30 Records | + Add',
  SignatureEdit: 'Cancel | Signature | Done',
  StateLineFormPage: 'Cancel | State Line | Done',
  TerminalFormPage: 'Cancel | New Terminal | Done',
  TerminalSelectPage: 'Cancel | No Terminals |',
  TerminateDriverTerminalPage: 'Cancel | Account |',
  TrailerIssuesPage: 'Cancel | Mark Issues | Done',
  TripEndFormPage: 'Cancel | Trip End | Done',
  TripStartFormPage: 'Cancel | Trip Start | Done',
  TruckIssuesPage: 'Cancel | Mark Issues | Done',
  VehicleDropoffFormPage: 'Cancel | Vehicle Dropoff | Done',
  VehicleFormPage: 'Cancel | New Semi Truck | Done',
  VehicleInspectionFormPage: 'Cancel | Vehicle Inspection | Done',
  VehicleListPage: '☰ | Vehicles | + Add',
  VehiclePickupFormPage: 'Cancel | Vehicle Pickup | Done',
  VehicleTypePage: 'Cancel | Select Vehicle Type |',
  VehicleTypeSelectPage: 'Back | Select vehicle type |',
  VehiclesPage: 'Cancel | Select Semi Truck | + Add',
  YardWorkFormPage: 'Cancel | Yard Work | Done',
  ZR48DevicesPage: 'Cancel | Select Device |',
};

const headersOfSetup: Partial<Record<PageName, string>> = {
  TerminalFormPage: 'Back | Terminal Setup | Next',
  VehicleFormPage: 'Cancel | New Semi Truck | Next',
  VehicleTypePage: 'Cancel | Add Vehicle | Skip',
};

/** Opens one page after the other. */
const shownHeaders = (app: JSHandle<Services>, expected: object) =>
  app.evaluate(async ({ history, navigation }, names) => {
    const field = (name: string) => document.querySelector(`#headerRoot [data-field="${name}"]`);
    const isShown = (name: string) => !field(name)?.classList.contains('removed');
    const textOf = (name: string) => (isShown(name) ? (field(name)?.textContent ?? '').trim() : '');
    const shown: Record<string, string> = {};
    const landmarks = 'main, [role="main"]';
    for (const name of names) {
      await history.goTo(name as PageName);
      const back = isShown('headerNavigationButton') ? '☰' : textOf('headerBackButton');
      const title = isShown('headerLeftButton') ? `‹ ${textOf('headerTitle')} ›` : textOf('headerTitle');
      const icon = field('headerDoneButton')?.querySelector('ion-icon')?.getAttribute('icon') ?? '';
      const done = `${icon.replace('plus', '+')} ${textOf('headerDoneButton')}`;
      if (document.querySelectorAll(landmarks).length !== 1) console.error(`${name} has no one main part.`);
      shown[navigation.current ?? ''] = `${back} | ${title} | ${done.trim()}`.trim();
    }
    return shown;
  }, Object.keys(expected));

test('every page opens without an error, below its own header', async ({ context, page }) => {
  const errors: string[] = [];
  page.on('pageerror', ({ message }) => errors.push(message));
  page.on('console', (message) => message.type() === 'error' && errors.push(message.text()));
  await context.grantPermissions(['geolocation']);
  await context.setGeolocation({ latitude: 41.53, longitude: -88.09 });
  const app = await openLogs(page, 'DashboardPage');
  await app.evaluate(async ({ cache, messages, selected, selectedContact }) => {
    const path = '/src/records/index.ts';
    const { Manager } = (await import(path)) as typeof import('../../src/records/index.ts');
    selectedContact.contact = new Manager({ firstName: 'Mia', lastName: 'Lopez' });
    selected.put('VehicleType', 'SemiTruck');
    selected.put('DriverTerminal', cache.currentDriverTerminals()[0] ?? null);
    messages.isOnline = () => false;
    Object.assign(globalThis, { zr48: { scan() {} } });
  });
  const shown = await shownHeaders(app, headers);
  // What the app has said explains a header that is missing.
  expect(errors).toEqual([]);
  expect(shown).toEqual(headers);
  await app.evaluate(({ keys }) => keys.putAccount('setup.account', 'maria'));
  expect(await shownHeaders(app, headersOfSetup)).toEqual(headersOfSetup);
  await app.evaluate(({ account }) => {
    account.getLocalUser = () => null;
  });
  const signin = { SigninPage: '| KOVRELIN |' };
  expect(await shownHeaders(app, signin)).toEqual(signin);
  expect(errors).toEqual([]);
});
