import './skeleton.ts';
import { ZR48Manager } from '../../src/eld/ZR48Manager.ts';
import { LocationManager } from '../../src/location/LocationManager.ts';
import { ReverseGeoCode } from '../../src/location/ReverseGeoCode.ts';
import { ZR48DevicesPage } from '../../src/pages/devices/ZR48DevicesPage.ts';
import { systemClock } from '../../src/platform/clock.ts';
import { findPosition } from '../../src/platform/geolocation.ts';
import { http } from '../../src/platform/http.ts';
import {
  type Address,
  DriverSetting,
  type DutyStatus,
  DutyStatusLogEvent,
  LocalUser,
} from '../../src/records/index.ts';
import type { SettingKey } from '../../src/services/DriverSettingManager.ts';
import { AppEvents } from '../../src/services/events.ts';
import type { AppServices } from '../../src/ui/AppServices.ts';

/**
 * The position service on the browser's own geolocation, with a stand-in for the phone's position recorder. `told` is
 * what the recorder was told since it was last asked; the place shows as the page's title.
 */
export async function openLocation() {
  const calls: string[] = [];
  const obey = (name: string) => (done: () => void) => {
    calls.push(name);
    done();
  };
  Object.assign(globalThis, {
    BackgroundGeolocation: {
      configure() {},
      onMotionChange() {},
      onLocation() {},
      start: obey('start'),
      stop: obey('stop'),
      sync: obey('send'),
      destroyLocations: obey('delete'),
    },
  });

  const events = new AppEvents();
  const settings: Partial<Record<SettingKey, boolean>> = {
    'tracking.location': true,
    'google.geocode': true,
  };
  let dutyStatus: DutyStatusLogEvent | null = null;
  const places = new ReverseGeoCode((address) => http(`/${address}`), systemClock);
  const manager = new LocationManager({
    clock: systemClock,
    events,
    toCome: { has: () => false },
    tasks: { addTask() {} },
    settings: { getBoolean: (key) => settings[key] ?? null, distanceUnit: () => 'MILE' },
    cache: { latestDutyStatus: () => dutyStatus },
    account: { getLocalUser: () => new LocalUser({ token: 'token', email: 'driver@example.com' }) },
    findPosition,
    watchBattery() {},
    places,
    maps: null,
    isOnline: () => navigator.onLine,
    uploadAddress: 'https://example.com/Location',
    toastError() {},
  });
  events.on('AddressChanged', ({ address }) => {
    const { city, state } = address as Address;
    document.title = `${city}, ${state}`;
  });
  await places.load();
  return {
    manager,
    told: () => calls.splice(0),
    setStatus(status: DutyStatus, atHome = false) {
      dutyStatus = new DutyStatusLogEvent({ status, atHome });
      events.fire('CacheEntityAdded', { entity: dutyStatus });
    },
    setTracking(wanted: boolean) {
      settings['tracking.location'] = wanted;
      events.fire('CacheEntityUpdated', { entity: new DriverSetting({ key: 'tracking.location' }) });
    },
  };
}

/** The page of engine devices, with a stand-in for the link to them: two devices are near, one of them answers. */
export function openDevices() {
  const bytesOf = (text: string) => new TextEncoder().encode(text).buffer;
  let found: (device: object) => void = () => {};
  Object.assign(globalThis, {
    zr48: {
      scan(_seconds: number, report: typeof found) {
        found = report;
        found({ name: 'ZR48-17', rssi: -50, id: 'near' });
        found({ name: 'zr48-18', rssi: -90, id: 'far' });
        found({ name: 'Headset', rssi: -20, id: 'headset' });
      },
      stopScan() {},
      connect(id: string, connected: (peripheral: object) => void, ended: () => void) {
        // Long enough to be seen on a busy machine.
        if (id === 'near') setTimeout(() => connected({ id }), 200);
        else setTimeout(ended, 2000);
      },
      determineWriteType() {},
      registerRxCallback(_id: string, received: (bytes: ArrayBuffer) => void) {
        setTimeout(() => {
          received(bytesOf('$REV&N=7&E=IG1&D=20160229&T=134501&G=1,9,43.7,-79'));
          received(bytesOf('.4,88,270,1&O=1.5&V=88&H=4.25&R=1450\r\n'));
        });
      },
      requestDeviceInfo() {},
      enable() {},
    },
  });
  const events = new AppEvents();
  const page = new ZR48DevicesPage({
    events,
    eld: new ZR48Manager(events, systemClock),
    history: {
      back() {
        document.title = 'Back';
      },
    },
  } as unknown as AppServices);
  document.body.replaceChildren(page.element);
  page.enter();
}
