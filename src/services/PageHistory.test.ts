import { beforeEach, expect, test, vi } from 'vitest';
import { MemoryStorage } from '../platform/storage.ts';
import { FakeClock } from '../platform/testing/FakeClock.ts';
import { PageHistory } from './PageHistory.ts';
import type { PageName } from './PageName.ts';
import { StorageKeys } from './StorageKeys.ts';

let clock: FakeClock;
let history: PageHistory;
let keys: StorageKeys;
let signedIn: boolean;
let broken: PageName | null;
let wentHome: number;
/** Shows the dashboard as the app does: it is where every history begins. */
const navigation = {
  current: null as PageName | null,
  async show(page: PageName) {
    if (page === broken) throw new Error('no such page');
    this.current = page;
    if (page === 'DashboardPage') history.clear();
  },
};

beforeEach(() => {
  clock = new FakeClock(0);
  navigation.current = null;
  signedIn = true;
  broken = null;
  wentHome = 0;
  keys = new StorageKeys(new MemoryStorage());
  history = new PageHistory(
    navigation,
    () => (signedIn ? '77' : null),
    keys,
    () => wentHome++,
    clock,
  );
});

async function pageAfter(...steps: (PageName | 'back' | 'backTimes' | 'backFromPhone')[]) {
  for (const step of steps) {
    if (step === 'back' || step === 'backTimes' || step === 'backFromPhone') {
      history[step]();
      clock.advance(10);
      await Promise.resolve();
    } else {
      await history.goTo(step);
    }
  }
  return navigation.current;
}

test('back leads the way that the driver came', async () => {
  expect(await pageAfter('DashboardPage', 'LogsPage', 'FuelFormPage', 'back')).toBe('LogsPage');
  expect(await pageAfter('back')).toBe('DashboardPage');
});

test('tapping again while a page is slow to come makes no second step', async () => {
  await pageAfter('DashboardPage', 'LogsPage');
  vi.spyOn(navigation, 'show').mockImplementationOnce(async (page) => {
    await Promise.resolve();
    navigation.current = page;
  });
  await Promise.all([history.goTo('FuelFormPage'), history.goTo('FuelFormPage')]);
  expect(await pageAfter('back')).toBe('LogsPage');
});

test('only the back button of the phone leaves the app, and only on the first page', async () => {
  await pageAfter('DashboardPage', 'LogsPage', 'backFromPhone', 'back', 'back');
  expect([navigation.current, wentHome]).toEqual(['DashboardPage', 0]);
  await pageAfter('backFromPhone');
  expect([navigation.current, wentHome]).toEqual(['DashboardPage', 1]);
});

test('whoever leaves a form by the button of the browser is not led back into it', async () => {
  const follow = async (page: PageName) => {
    history.follow(page);
    await navigation.show(page);
  };
  await pageAfter('DashboardPage', 'AddressFormPage');
  await follow('DashboardPage');
  expect(await pageAfter('DutyStatusFormPage', 'back')).toBe('DashboardPage');

  await pageAfter('ShowAllLogEvents', 'FuelFormPage');
  await follow('ShowAllLogEvents');
  expect(await pageAfter('back')).toBe('DashboardPage');
});

test('the end of a task returns to the page where it began', async () => {
  const task: PageName[] = ['VehicleListPage', 'VehicleTypePage', 'VehicleFormPage'];
  expect(await pageAfter('DashboardPage', ...task, 'backTimes')).toBe('DashboardPage');

  await pageAfter('VehicleListPage');
  history.restartDepth();
  expect(await pageAfter('VehicleTypePage', 'VehicleFormPage', 'backTimes')).toBe('VehicleListPage');
});

test('one step back is enough for the form whose opener said so, and for no other', async () => {
  await pageAfter('DashboardPage', 'VehicleTypePage');
  history.setSingleStepBack(true);
  // Its own pages lead back to it and change nothing.
  expect(await pageAfter('VehicleFormPage', 'HelpPage', 'back', 'backTimes')).toBe('VehicleTypePage');
  expect(await pageAfter('VehicleFormPage', 'backTimes')).toBe('DashboardPage');
});

test('what has to be done first leads on to the page that the driver wanted, also when he cancels it', async () => {
  await pageAfter('DashboardPage', 'DriverVehiclesPage');
  await history.goToFirst('CargoDeliveryFormPage', 'VehicleDropoffFormPage');
  expect(await pageAfter('back')).toBe('VehicleDropoffFormPage');
  expect(await pageAfter('back')).toBe('DriverVehiclesPage');
  await history.goToFirst('CargoDeliveryFormPage', 'VehicleDropoffFormPage');
  expect(await pageAfter('HelpPage', 'backTimes')).toBe('VehicleDropoffFormPage');
  expect(await pageAfter('backTimes')).toBe('DashboardPage');
});

test('no task leads past a page on which entries wait', async () => {
  await pageAfter('LogsPage', 'DutyStatusFormPage');
  history.waitHere();
  expect(await pageAfter('VehiclesPage', 'VehiclePickupFormPage', 'backTimes')).toBe('DutyStatusFormPage');
  await pageAfter('CarrierSelectPage', 'CargoFormPage');
  expect(history.backToWaiting()).toBe(true);
  expect(await pageAfter('back')).toBe('LogsPage');
  expect(history.backToWaiting()).toBe(false);
});

test('a root page to which the driver has come back waits no longer', async () => {
  await pageAfter('LogsPage');
  history.waitHere();
  await pageAfter('VehicleTypePage', 'back');
  history.clear();
  await pageAfter('CargoManifestsPage', 'CargoFormPage');
  expect(history.backToWaiting()).toBe(false);
});

test('a page that cannot be shown leaves no step behind', async () => {
  broken = 'ScaleFormPage';
  expect(await pageAfter('DashboardPage', 'LogsPage', 'ScaleFormPage')).toBe('LogsPage');
  expect(await pageAfter('back')).toBe('DashboardPage');
});

test('without a user every way back leads to the sign-in page', async () => {
  await pageAfter('DashboardPage', 'LogsPage', 'FuelFormPage');
  signedIn = false;
  expect(await pageAfter('back')).toBe('SigninPage');
  history.clear();
  expect(await pageAfter('PrivacyPage', 'backFromPhone')).toBe('SigninPage');
  // There it would only empty the form.
  expect([await pageAfter('backFromPhone'), wentHome]).toEqual(['SigninPage', 1]);
});

test('only the driver who has signed up is led through the set-up', () => {
  keys.putAccount('setup.account', '78');
  expect(history.initialSetup).toBe(false);
  keys.putAccount('setup.account', '77');
  expect(history.initialSetup).toBe(true);
});
