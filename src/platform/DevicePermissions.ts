import { ExceptionCode } from '@capacitor/core';
import { platformName } from './device.ts';
import { askForLocation } from './geolocation.ts';

type Ask = () => Promise<string>;

const notifications: Ask = async () => {
  const { LocalNotifications } = await import('@capacitor/local-notifications');
  return (await LocalNotifications.requestPermissions()).display;
};
/** Without it, a reminder may come after its time. The phone has no question for it, but a page in its settings. */
const exactAlarms: Ask = async () => {
  const { LocalNotifications } = await import('@capacitor/local-notifications');
  const { display } = await LocalNotifications.checkPermissions();
  const { exact_alarm: state } = await LocalNotifications.checkExactNotificationSetting();
  if (display !== 'granted' || state === 'granted') return 'granted';
  return (await LocalNotifications.changeExactNotificationSetting()).exact_alarm;
};
/** Given with the installation, or asked for by the plug-in that needs it, when it does. */
const unasked = null;

/** What the app needs on Android, in the order in which the driver is asked. */
const permissions: Record<string, Ask | null> = {
  ACCESS_COARSE_LOCATION: askForLocation,
  ACCESS_FINE_LOCATION: askForLocation,
  ACCESS_NETWORK_STATE: unasked,
  ACCESS_WIFI_STATE: unasked,
  INTERNET: unasked,
  GET_ACCOUNTS: unasked,
  WAKE_LOCK: unasked,
  ACCESS_LOCATION_EXTRA_COMMANDS: unasked,
  RECEIVE_BOOT_COMPLETED: unasked,
  WRITE_EXTERNAL_STORAGE: unasked,
  BLUETOOTH: unasked,
  BLUETOOTH_ADMIN: unasked,
  'com.google.android.gms.permission.ACTIVITY_RECOGNITION': unasked,
  'com.google.android.c2dm.permission.RECEIVE': notifications,
  'com.google.android.c2dm.permission.SEND': unasked,
  SCHEDULE_EXACT_ALARM: exactAlarms,
};

/**
 * With the phone's location off, the request for it fails: the driver is asked for the others all the same. A phone that
 * lacks the plug-in has nothing to allow.
 */
async function isDenied(ask: Ask): Promise<boolean> {
  try {
    return (await ask()) !== 'granted';
  } catch (error) {
    console.error('Failed to ask for a permission.', error);
    return (error as { code?: unknown }).code !== ExceptionCode.Unimplemented;
  }
}

export class DevicePermissions {
  constructor(private readonly alert: (text: string) => void) {}

  /** Asks once per start of the app, on Android only; elsewhere each plug-in asks at its first use. */
  async check(): Promise<void> {
    if (platformName() !== 'android') return;
    let isAnyDenied = false;
    for (const ask of new Set(Object.values(permissions))) {
      if (ask && (await isDenied(ask))) isAnyDenied = true;
    }
    if (isAnyDenied) this.alert('You must allow these permissions for kovrelin to work properly.');
  }
}
