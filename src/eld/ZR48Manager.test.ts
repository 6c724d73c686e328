import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { ZR48Plugin } from '../platform/shellPlugins.ts';
import { FakeClock } from '../platform/testing/FakeClock.ts';
import { AppEvents } from '../services/events.ts';
import { readRecord } from './ZR48DataReader.ts';
import { lineReader, ZR48Manager } from './ZR48Manager.ts';

const bytesOf = (text: string) => Uint8Array.from(text, (character) => character.charCodeAt(0)).buffer;

const position = 'G=1,9,43.7,-79.4,88,270,1.9';
const sent = [
  `$REV&N=7&E=IG1&D=20160229&T=134501&${position}&O=1.5&V=88&H=4.25&R=1450&l=1&S=0\r`,
  `\n$SGD&N=8&E=PER&D=20160229&T=134601&${position}&O=1.5&V=88&H=4.25&R=1450\r`,
  '$SIF&S=1&P=ZR48&M=1.2&B=3&v=1XKAD49X&L=0042\r\n',
  'noise \xff\0&=,\r',
  '$SSV&S=0\r',
  '$SGV&S=1&X=rate&Y=60\r\n',
  '$RSD&n=3&d=84,0,55\r',
  '$SIF&S=1&P=cut',
].join('');

function read(chunks: string[]) {
  const records: unknown[] = [];
  const receive = lineReader((line) => records.push(readRecord(line)));
  for (const chunk of chunks) receive(bytesOf(chunk));
  return records;
}

test('records read the same however the device cuts its text', () => {
  const whole = read([sent]);
  expect(whole).toMatchObject([
    { eventType: 'IG1', rpm: 1450, response: false },
    { eventType: 'PER', rpm: 1450 },
    { vin: '1XKAD49X', serialNumber: '0042' },
    null,
    { status: false },
    { name: 'rate', value: '60' },
    { spn: 84, value: '55' },
  ]);
  for (let cut = 0; cut <= sent.length; cut++) {
    expect(read([sent.slice(0, cut), sent.slice(cut)])).toEqual(whole);
  }
  expect(read([...sent])).toEqual(whole);
});

const clock = new FakeClock('2026-03-01T12:00Z');

function setUp() {
  const events = new AppEvents();
  const heard: string[] = [];
  for (const type of ['ELDScanStarted', 'ELDScanCompleted', 'ELDConnecting', 'ELDConnected'] as const) {
    events.on(type, () => heard.push(type));
  }
  const device = {
    scan: vi.fn<ZR48Plugin['scan']>(),
    stopScan: vi.fn(),
    connect: vi.fn<ZR48Plugin['connect']>(),
    determineWriteType: vi.fn(),
    registerRxCallback: vi.fn<ZR48Plugin['registerRxCallback']>(),
    requestDeviceInfo: vi.fn(),
    enable: vi.fn(),
  };
  vi.stubGlobal('zr48', device);
  return { manager: new ZR48Manager(events, clock), heard, device };
}

beforeEach(() => {
  vi.spyOn(console, 'info').mockImplementation(() => {});
});
afterEach(() => {
  vi.unstubAllGlobals();
  vi.restoreAllMocks();
});

test('a scan lists the devices of this make and ends after ten seconds', () => {
  const { manager, heard, device } = setUp();
  manager.startScan();
  const found = device.scan.mock.calls[0]?.[1];
  for (const name of ['zr48-17', 'Headset ZR48', null]) found?.({ name, rssi: -60, id: `id of ${name}` });
  expect(manager.devices).toEqual([{ name: 'zr48-17', id: 'id of zr48-17' }]);
  clock.advance(9_999);
  expect([manager.isScanning, heard]).toEqual([true, ['ELDScanStarted']]);
  clock.advance(1);
  expect([manager.isScanning, heard]).toEqual([false, ['ELDScanStarted', 'ELDScanCompleted']]);

  manager.startScan();
  manager.stopScan();
  expect([manager.isScanning, manager.devices]).toEqual([false, []]);
  clock.advance(10_000);
  expect(heard).toHaveLength(3);
});

test('half a record of one device never joins the text of the next', async () => {
  const { manager, heard, device } = setUp();
  device.connect.mockImplementation((id, connected) => connected({ id }));
  await manager.connect('first');
  await manager.connect('second');
  const [first, second] = device.registerRxCallback.mock.calls.map(([, received]) => received);
  first?.(bytesOf('$SGV&X=a'));
  second?.(bytesOf('$SGV&X=b\r'));
  expect(console.info).toHaveBeenLastCalledWith('Received message from ZR48 : $SGV&X=b');
  expect(heard).toEqual(['ELDConnecting', 'ELDConnected', 'ELDConnecting', 'ELDConnected']);
});

test('a failed connection and a phone without the plug-in are told to who asked', async () => {
  const { manager, device } = setUp();
  device.connect.mockImplementation((_id, _connected, ended) => ended());
  await expect(manager.connect('gone')).rejects.toThrow('gone');
  vi.unstubAllGlobals();
  await expect(manager.connect('gone')).rejects.toThrow();
  expect(() => manager.startScan()).toThrow();
  expect(manager.isScanning).toBe(false);
});
