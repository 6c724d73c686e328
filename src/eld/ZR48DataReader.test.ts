import { expect, test } from 'vitest';
import { readRecord } from './ZR48DataReader.ts';

const event = (changed: Record<string, string> = {}) => {
  const fields = {
    N: '7',
    E: 'IG1',
    D: '20160229',
    T: '134501',
    G: '1,9,43.70011,-79.4163,88,270,1.9',
    O: '120345.6',
    V: '88',
    H: '4012.25',
    R: '1450',
    l: '1',
    S: '0',
    ...changed,
  };
  return ['$REV', ...Object.entries(fields).map(([key, value]) => `${key}=${value}`)].join('&');
};

test('an event is read with its position', () => {
  expect({ ...readRecord(event()) }).toEqual({
    sequenceNumber: 7,
    eventType: 'IG1',
    dateTime: Date.UTC(2016, 1, 29, 13, 45, 1),
    GPSLocked: true,
    satCount: 9,
    latitude: 43.70011,
    longitude: -79.4163,
    speed: 88,
    heading: 270,
    dop: 1,
    odometer: 120345.6,
    velocity: 88,
    engineHours: 4012.25,
    rpm: 1450,
    live: true,
    response: false,
  });
});

test.each([
  [
    'a locked fix is exactly 1',
    { G: '2,200,1,2,3,4,-2.7,more' },
    { GPSLocked: false, satCount: -56, dop: -2 },
  ],
  ['dilution is clamped', { G: '1,9,1,2,3,4,40000' }, { dop: 32767 }],
  ['no day of the calendar', { D: '20160230' }, { dateTime: null, rpm: 1450 }],
  ['no time of day', { T: '' }, { dateTime: null }],
  ['decimals as the device may write them', { O: ' .5e2d ', H: '7.' }, { odometer: 50, engineHours: 7 }],
  ['any flag but 0 is set', { l: 'yes', S: '2' }, { live: true, response: true }],
])('event: %s', (_, changed, expected) => {
  expect(readRecord(event(changed))).toMatchObject(expected);
});

test.each([
  ['six values of position', { G: '1,9,1,2,3,4' }],
  ['a speed beyond 16 bits', { V: '40000' }],
  ['a speed that is no number', { V: '12.5' }],
  ['an unknown type', { E: 'ig1' }],
  ['no sequence number', { N: '' }],
  ['an odometer in hexadecimal', { O: '0x10' }],
])('an event with %s fails', (_, changed) => {
  expect(() => readRecord(event(changed))).toThrow();
});

test('the last of a key counts; pieces that are no pair are ignored', () => {
  const line = '$SGV&S=1&X=a&X=b=&Y=1=2&Z';
  expect({ ...readRecord(line) }).toEqual({ status: true, name: 'b', value: null });
  expect(readRecord('$SSV')).toEqual({ status: false });
});

test('a device tells who it is', () => {
  const line = '$SIF&S=1&P=ZR48&M=1.2&B=3&v=1XKAD49X&L=0042';
  const identity = {
    product: 'ZR48',
    version: '1.2',
    bleVersion: '3',
    vin: '1XKAD49X',
    serialNumber: '0042',
  };
  expect({ ...readRecord(line) }).toEqual({ status: true, ...identity });
});

test('an engine parameter needs its three values', () => {
  expect({ ...readRecord('$RSD&n=3&d=84,0,55 mph') }).toEqual({
    eventNumber: 3,
    spn: 84,
    address: 0,
    value: '55 mph',
  });
  expect(readRecord('$RSD&n=3&d=84,0,')).toBeNull();
  expect(() => readRecord('$RSD&n=3')).toThrow();
});
