import { beforeEach, describe, expect, test } from 'vitest';
import {
  Address,
  DriverSetting,
  type DutyStatus,
  DutyStatusLogEvent,
  DutyStatusNotification,
  LogEvent,
  Notification,
  StateLineNotification,
} from '../records/index.ts';
import { DriverSettingManager } from '../services/DriverSettingManager.ts';
import { addProposed } from '../services/hours/changeTimes.ts';
import { toLogEvent } from '../services/hours/notificationEvents.ts';
import { at, driverUuid, event, zone } from '../services/testing/phone.ts';
import { hourMs } from '../time/zones.ts';
import { NotificationManager } from './NotificationManager.ts';
import { SyncPhone } from './testing/SyncPhone.ts';

let phone: SyncPhone;
let settings: DriverSettingManager;
let notifications: NotificationManager;
let lastSync: number | null;

beforeEach(() => {
  phone = new SyncPhone();
  lastSync = phone.clock.now();
  settings = new DriverSettingManager(phone);
  notifications = new NotificationManager({
    ...phone,
    account: Object.assign(phone.account, { reLogin: phone.reLogin }),
    dates: { getTerminalTimeZone: () => zone },
    settings,
    sync: { isSyncInProgress: () => false, lastSyncComplete: () => lastSync },
  });
});

const choose = (value: string) =>
  phone.receive(new DriverSetting({ key: 'automatic.logging', value })) && phone.cache.loadAll();
const status = (time: string, values: Partial<DutyStatusNotification> = {}) =>
  new DutyStatusNotification({ time: at(time), timezone: zone, status: 'Driving', ...values });
const stateLine = (time: string, values: Partial<StateLineNotification> = {}) =>
  new StateLineNotification({ time: at(time), timezone: zone, stateEntering: 'IA', ...values });

/** Answers the question for notifications. Returns what was asked. */
function fetch(...found: Notification[]) {
  notifications.fetchNotifications();
  const { values, reply } = phone.remote.next('getNotificationsSince');
  reply(found);
  return values;
}

describe('what the server notices', () => {
  test.each([
    ['Semi-Auto', 1, 0],
    ['Automatic', 0, 1],
    ['Something else', 0, 0],
  ])('with "%s" becomes %i notifications and %i log events, once', (mode, offered, entered) => {
    choose(mode);
    fetch(status('20 08:15', { id: 5 }), status('20 08:15', { id: 6 }));
    fetch(status('20 08:15', { id: 7 }));
    expect(phone.cache.list(Notification)).toHaveLength(offered);
    expect(phone.cache.list(LogEvent)).toHaveLength(entered);
  });

  test('is all offered where the driver stops, drives on and stops again within a minute', () => {
    const stop = (time: string) => status(time, { status: 'OnDutyNotDriving' });
    fetch(stop('20 08:15:10'), status('20 08:15:30'), stop('20 08:15:50'));
    expect(phone.cache.list(Notification)).toHaveLength(3);
  });

  test('is entered into the log in the name of the driver, to the minute', () => {
    choose('Automatic');
    fetch(status('20 08:15:40', { city: 'Omaha', odometer: 7 }), stateLine('20 09:00'));
    expect(phone.cache.list(LogEvent)).toMatchObject([
      { assetUuid: driverUuid, stateEntering: 'IA', time: at('20 09:00') },
      { assetUuid: driverUuid, status: 'Driving', time: at('20 08:15'), city: 'Omaha', odometer: 7 },
    ]);
  });

  test('is asked for since the last answer, whatever the driver has tapped, but not what he has logged by hand', () => {
    const tap = (time: string) => phone.cache.add(event(DutyStatusLogEvent, { time: at(time) }));
    tap('20 08:00');
    fetch();
    tap('20 11:55');
    expect(fetch()[0]).toBe(at('20 08:00'));
    for (const way of ['Manual', 'Automatic']) settings.setSetting('automatic.logging', way);
    // The phone sleeps from then on until the next stop.
    phone.clock.advance(3 * hourMs);
    tap('20 14:55');
    expect(fetch()[0]).toBe(at('20 11:55'));
  });

  test('is no longer offered once another phone of the driver has entered it', () => {
    const noticed = status('20 08:15', { id: 5 });
    fetch(noticed, status('20 09:00', { id: 6 }));
    const entered = toLogEvent(noticed, driverUuid) as LogEvent;
    phone.cache.add(phone.receive(Object.assign(entered, { time: at('20 08:10') })), 'server');
    expect(phone.cache.list(Notification)).toMatchObject([{ time: at('20 09:00') }]);
  });

  test.each<DutyStatus[]>([
    ['OnDutyNotDriving', 'Driving'],
    ['Driving', 'OnDutyNotDriving'],
  ])('is done with once its form was saved: %s, then %s of the same minute', (...saved) => {
    fetch(status('20 08:15:10', { status: 'OnDutyNotDriving' }), status('20 08:15:50'));
    for (const status of saved) {
      const noticed = phone.cache.list(DutyStatusNotification).find((one) => one.status === status);
      const entered = toLogEvent(noticed as DutyStatusNotification, driverUuid) as DutyStatusLogEvent;
      if (status === 'OnDutyNotDriving') entered.comments = 'Dock 5';
      addProposed(phone.cache, entered);
    }
    expect(phone.cache.list(Notification)).toEqual([]);
    expect(phone.cache.list(LogEvent)).toMatchObject([{ status: 'Driving', comments: 'Dock 5' }]);
  });

  test('is asked for half an hour longer, as it may reach the server late', () => {
    choose('Automatic');
    fetch(status('20 08:40', { status: 'OnDutyNotDriving' }));
    const [since] = fetch(status('20 08:15'), status('20 08:40', { status: 'OnDutyNotDriving' }));
    expect(since).toBe(at('20 08:10'));
    expect(phone.cache.list(LogEvent)).toMatchObject([{ time: at('20 08:40') }, { time: at('20 08:15') }]);
  });

  test('is asked for no longer than since the log of a new phone', () => {
    phone.cache.add(event(DutyStatusLogEvent, { time: at('20 08:00') }));
    fetch(status('20 08:15'));
    expect(fetch()[0]).toBe(at('20 08:00'));
  });

  test('is entered from the day on which the driver chose that, though the phone had no line since', () => {
    const tap = (time: string) => phone.cache.add(event(DutyStatusLogEvent, { time: at(time) }));
    tap('20 08:00');
    settings.setSetting('automatic.logging', 'Automatic');
    phone.clock.advance(30 * hourMs);
    tap('21 17:55');
    expect(fetch()[0]).toBe(at('20 08:00'));
  });

  test.each(['Automatic', 'Semi-Auto'])(
    'is asked for since the last drive that was reported in the log of a new phone: %s',
    (mode) => {
      choose(mode);
      phone.cache.add(toLogEvent(status('20 08:15'), driverUuid) as LogEvent);
      // He may have accepted only the last of several.
      const stop = status('20 11:20', { status: 'OnDutyNotDriving' });
      phone.cache.add(toLogEvent(stop, driverUuid) as LogEvent);
      phone.cache.add(event(DutyStatusLogEvent, { time: at('20 11:55') }));
      expect(fetch()[0]).toBe(at('20 08:15'));
    },
  );

  const remove = () => {
    for (const record of [...phone.cache.list(Notification), ...phone.cache.list(LogEvent)])
      phone.cache.remove(record);
  };
  const move = () => {
    for (const record of phone.cache.list(LogEvent))
      phone.cache.update(Object.assign(record.copy(), { time: at('20 08:05') }));
  };
  test.each<[name: string, mode: string, act: () => void, log: number[]]>([
    ['refused it', 'Semi-Auto', remove, []],
    ['deleted it', 'Automatic', remove, []],
    ['moved it', 'Automatic', move, [at('20 08:05')]],
  ])('does not come again once the driver has %s', (_name, mode, act, log) => {
    choose(mode);
    fetch(status('20 08:15', { id: 5 }));
    act();
    for (const later of [mode, 'Semi-Auto']) {
      choose(later);
      // A server that has forgotten it may send it under another id.
      for (const id of [5, 6]) fetch(status('20 08:15', { id }));
    }
    expect(phone.cache.list(Notification)).toEqual([]);
    expect(phone.cache.list(LogEvent).map(({ time }) => time)).toEqual(log);
  });

  test('does not come again with an answer that was under way when the driver refused it', () => {
    notifications.fetchNotifications();
    notifications.fetchNotifications();
    const [first, second] = [1, 2].map(() => phone.remote.next('getNotificationsSince'));
    const noticed = [status('20 08:15'), status('20 11:00', { status: 'OnDutyNotDriving' })];
    first?.reply(noticed);
    remove();
    second?.reply(noticed);
    expect(phone.cache.list(Notification)).toEqual([]);
  });

  test('is asked for again when it could not be stored', () => {
    phone.storage.changesLeft = 0;
    const [since] = fetch(status('20 08:15'));
    phone.storage.changesLeft = Number.POSITIVE_INFINITY;
    expect(fetch()[0]).toBe(since);
  });
});

describe('the last known state', () => {
  const state = (time: number, status: string, odometer: number | null, unit = 'MILE') => ({
    time,
    status,
    odometer,
    unit,
  });
  const driving = (time: string) =>
    event(DutyStatusLogEvent, { time: at(time), status: 'Driving', odometer: 50, odometerUnits: 'KM' });
  const cases: [name: string, records: (Notification | LogEvent)[], state: object][] = [
    ['of a new phone is two weeks old', [], state(at('06 12:00'), 'OffDuty', 0)],
    [
      'is that of the newest event',
      [driving('20 08:00'), status('20 07:00')],
      state(at('20 08:00'), 'Driving', 50, 'KM'),
    ],
    [
      'is none that a quarter-hour log has entered ahead of time',
      [driving('20 08:00'), event(DutyStatusLogEvent, { time: at('20 12:15') })],
      state(at('20 08:00'), 'Driving', 50, 'KM'),
    ],
    [
      'has the status of a later event, though a state line is later still',
      [
        status('20 07:00', { status: 'SleeperBerth' }),
        driving('20 08:00'),
        stateLine('20 09:00', { odometer: 60 }),
      ],
      state(at('20 09:00'), 'Driving', 60),
    ],
    [
      'has the status of a later notification',
      [driving('20 08:00'), status('20 09:00', { status: 'OnDutyNotDriving', odometer: 70 })],
      state(at('20 09:00'), 'OnDutyNotDriving', 70),
    ],
  ];
  test.each(cases)('%s', (_, records, expected) => {
    for (const record of records) phone.cache.add(record);
    expect(notifications.lastKnownState()).toEqual(expected);
  });
});

test('the server is asked only while the phone keeps in touch, and the driver wants it', () => {
  const due = () => notifications.needsExecuted();
  expect(due()).toBe(true);
  lastSync = phone.clock.now() - 15 * 3_600_000 + 1;
  expect(due()).toBe(true);
  lastSync--;
  expect(due()).toBe(false);
  lastSync = null;
  expect(due()).toBe(false);
  lastSync = phone.clock.now();
  choose('Manual');
  expect(due()).toBe(false);
  notifications.fetchNotifications();
  expect(phone.remote.asked).toEqual([]);
});

test('the server is asked as soon as the synchronisation is over with which the phone wakes', () => {
  phone.events.fire('SyncComplete');
  phone.clock.advance(5000);
  expect(phone.remote.asked.map(({ name }) => name)).toContain('getNotificationsSince');
});

describe('the destination', () => {
  const send = () => {
    notifications.fetchNotifications();
    return phone.remote.asked.filter(({ name }) => name === 'updateDestination').length;
  };
  beforeEach(() => phone.cache.add(new Address({ city: 'Omaha' })));
  const synced = () => phone.cache.list(Address).map(({ synced, latitude }) => [synced, latitude]);

  test('is sent once, also without a connection, and then has its position', () => {
    phone.remote.online = false;
    expect([send(), send()]).toEqual([1, 1]);
    phone.remote.next('updateDestination').reply(new Address({ latitude: 41 }));
    expect(synced()).toEqual([[true, 41]]);
    expect(send()).toBe(0);
  });

  test('that was changed or replaced meanwhile is sent, too', () => {
    send();
    const sent = phone.remote.next('updateDestination');
    const address = phone.cache.currentAddress()?.copy() as Address;
    phone.cache.update(Object.assign(address, { city: 'Lincoln' }));
    sent.reply(new Address({ latitude: 41 }));
    expect(synced()).toEqual([[false, null]]);
    expect(send()).toBe(1);
  });

  test('that could not be sent is tried again, and so is the sign-in', () => {
    send();
    phone.remote
      .next('updateDestination')
      .fail(new Error('com.corvalt.bus.security.exception.UnauthenticatedException'));
    expect(phone.reLogin).toHaveBeenCalledOnce();
    expect(send()).toBe(1);
  });
});
