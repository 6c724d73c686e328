import type { Clock } from '../platform/clock.ts';
import { shellPlugin, type ZR48Plugin } from '../platform/shellPlugins.ts';
import { ZR48Event } from '../records/ZR48.ts';
import type { AppEvents } from '../services/events.ts';
import { readRecord } from './ZR48DataReader.ts';

export interface ZR48Device {
  readonly name: string;
  /** What the plug-in connects it by. */
  readonly id: string;
}

const scanSeconds = 10;

/** The link to the device at the engine: finds it, connects it and reads what it sends. */
export class ZR48Manager {
  /** Found by the present or latest scan, in the order reported. */
  devices: readonly ZR48Device[] = [];
  #cancelScanEnd: (() => void) | null = null;

  constructor(
    private readonly events: AppEvents,
    private readonly clock: Clock,
  ) {}

  get isScanning(): boolean {
    return this.#cancelScanEnd !== null;
  }

  /** Fails where the phone has no link to engine devices. */
  startScan(): void {
    this.#forgetScanEnd();
    this.devices = [];
    plugin().scan(
      scanSeconds,
      ({ name, rssi, id }) => {
        console.info(`Device found [${name}] [${rssi}] [${id}].`);
        if (name?.toUpperCase().startsWith('ZR48')) this.devices = [...this.devices, { name, id }];
      },
      (error) => console.error('Scan error', error),
    );
    this.#cancelScanEnd = this.clock.after(scanSeconds * 1000, () => {
      this.#cancelScanEnd = null;
      this.events.fire('ELDScanCompleted');
    });
    this.events.fire('ELDScanStarted');
  }

  /** Tells nobody: only who stops a scan needs to know. */
  stopScan(): void {
    this.#forgetScanEnd();
    plugin().stopScan();
  }

  /** Ends when the device sends its records; fails when no connection comes about. */
  connect(deviceId: string): Promise<void> {
    console.info(`Attempting to connect device [${deviceId}].`);
    this.events.fire('ELDConnecting', { deviceId });
    return new Promise((resolve, reject) => {
      plugin().connect(
        deviceId,
        (peripheral) => {
          try {
            this.#onConnected(peripheral);
            resolve();
          } catch (error) {
            reject(error);
          }
        },
        () => {
          console.info('ZR48 disconnected.');
          reject(new Error(`The device ${deviceId} could not be connected.`));
        },
      );
    });
  }

  #onConnected(peripheral: { readonly id: string }): void {
    const device = plugin();
    device.determineWriteType(peripheral);
    console.info(`Device connected [${peripheral.id}].`);
    const receive = lineReader(logRecord);
    device.registerRxCallback(peripheral.id, receive, (error) => console.error('ZR48 data error', error));
    device.requestDeviceInfo(
      peripheral.id,
      () => console.info('Successfully requested device info.'),
      (error) => console.error('Failed to request device info.', error),
    );
    device.enable();
    this.events.fire('ELDConnected');
  }

  #forgetScanEnd(): void {
    this.#cancelScanEnd?.();
    this.#cancelScanEnd = null;
  }
}

function plugin(): ZR48Plugin {
  const device = shellPlugin('zr48');
  if (device === null) throw new Error('This phone has no link to engine devices.');
  return device;
}

/**
 * Puts lines together from what one connection delivers: its chunks end anywhere. A line ends with a carriage return,
 * after which some devices send a line feed.
 */
export function lineReader(heard: (line: string) => void): (bytes: ArrayBuffer) => void {
  let unfinished = '';
  return (bytes) => {
    const text = Array.from(new Uint8Array(bytes), (byte) => String.fromCharCode(byte)).join('');
    const lines = (unfinished + text).split('\r');
    unfinished = lines.pop() ?? '';
    for (const line of lines) heard(line.replace(/^\n/, ''));
  };
}

function logRecord(line: string): void {
  try {
    const record = readRecord(line);
    if (record === null) console.info(`Unknown data : ${line}`);
    if (record instanceof ZR48Event) {
      const time = record.dateTime === null ? null : new Date(record.dateTime).toISOString();
      console.info(`Received ZR48 event  [${record.eventType}] [${time}].`);
    }
  } catch (error) {
    console.error(`Failed to construct message [${error instanceof Error ? error.message : error}].`);
  }
  console.info(`Received message from ZR48 : ${line}`);
}
