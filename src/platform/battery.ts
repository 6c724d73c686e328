import { type Clock, systemClock } from './clock.ts';

const everyMinute = 60_000;

/**
 * Reports the charge in percent and whether the phone is plugged in, at once and then every minute. Where the battery
 * cannot be read nothing is reported. Returns its end.
 */
export function watchBattery(
  report: (percent: number, pluggedIn: boolean) => void,
  clock: Clock = systemClock,
): () => void {
  let stop = () => {};
  const read = async () => {
    stop = clock.after(everyMinute, read);
    try {
      const { Device } = await import('@capacitor/device');
      const { batteryLevel, isCharging } = await Device.getBatteryInfo();
      if (batteryLevel !== undefined) report(batteryLevel * 100, isCharging ?? true);
    } catch (error) {
      stop();
      console.info('The battery cannot be read here.', error);
    }
  };
  read();
  return () => stop();
}
