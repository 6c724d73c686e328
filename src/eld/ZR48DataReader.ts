import { ZR48Event, ZR48EventType, ZR48Information, ZR48SPN, ZR48Variable } from '../records/ZR48.ts';

/** The device's answer to a changed variable. */
interface ZR48SetVariableConfirm {
  status: boolean;
}

type Fields = ReadonlyMap<string, string>;

const readers: Readonly<Record<string, (fields: Fields) => object | null>> = {
  $REV: readEvent,
  $SGD: readEvent,
  $SIF: readInformation,
  $SSV: readSetVariableConfirm,
  $SGV: readVariable,
  $RSD: readSpn,
};

/**
 * What one line of the device says, by the tag that opens it; null when it says nothing known. A number that is
 * needed and missing, or malformed, is an error.
 */
export function readRecord(line: string) {
  return (readers[line.slice(0, 4)]?.(readFields(line)) ?? null) as
    | ZR48Event
    | ZR48Information
    | ZR48SPN
    | ZR48Variable
    | ZR48SetVariableConfirm
    | null;
}

function readEvent(fields: Fields): ZR48Event {
  const [locked, satellites, latitude, longitude, speed, heading, dilution] = cut(fields.get('G') ?? '', ',');
  return new ZR48Event({
    sequenceNumber: whole(fields.get('N'), 32),
    eventType: ZR48EventType.of(fields.get('E') ?? ''),
    dateTime: instant(fields.get('D'), fields.get('T')),
    GPSLocked: locked === '1',
    satCount: (whole(satellites, 32) << 24) >> 24, // the device's 8 bits: 200 reads -56
    latitude: decimal(latitude),
    longitude: decimal(longitude),
    speed: whole(speed, 16),
    heading: whole(heading, 16),
    dop: Math.max(-32768, Math.min(32767, Math.trunc(Math.fround(decimal(dilution))))) || 0,
    odometer: decimal(fields.get('O')),
    velocity: whole(fields.get('V'), 16),
    engineHours: decimal(fields.get('H')),
    rpm: whole(fields.get('R'), 16),
    live: flag(fields.get('l')),
    response: flag(fields.get('S')),
  });
}

function readInformation(fields: Fields): ZR48Information {
  return new ZR48Information({
    status: flag(fields.get('S')),
    product: fields.get('P') ?? null,
    version: fields.get('M') ?? null,
    bleVersion: fields.get('B') ?? null,
    vin: fields.get('v') ?? null,
    serialNumber: fields.get('L') ?? null,
  });
}

/** An engine parameter; null when the record does not hold its three values. */
function readSpn(fields: Fields): ZR48SPN | null {
  const data = fields.get('d');
  if (data === undefined) throw new Error('An engine parameter without data');
  const [spn, address, value, more] = cut(data, ',');
  if (value === undefined || more !== undefined) return null;
  return new ZR48SPN({
    eventNumber: whole(fields.get('n'), 32),
    spn: whole(spn, 32),
    address: whole(address, 32),
    value,
  });
}

function readSetVariableConfirm(fields: Fields): ZR48SetVariableConfirm {
  return { status: flag(fields.get('S')) };
}

function readVariable(fields: Fields): ZR48Variable {
  return new ZR48Variable({
    status: flag(fields.get('S')),
    name: fields.get('X') ?? null,
    value: fields.get('Y') ?? null,
  });
}

/** The tokens of the form key=value; the last of a key counts. */
function readFields(line: string): Fields {
  const fields = new Map<string, string>();
  for (const token of line.split('&')) {
    const [key, value, more] = cut(token, '=');
    if (key !== undefined && value !== undefined && more === undefined) fields.set(key, value);
  }
  return fields;
}

/** Empty pieces at the end do not count. */
function cut(text: string, separator: string): string[] {
  const pieces = text.split(separator);
  while (pieces.at(-1) === '') pieces.pop();
  return pieces;
}

const flag = (text: string | undefined): boolean => text !== undefined && text !== '0';

function whole(text: string | undefined, bits: 16 | 32): number {
  const value = Number(text);
  const limit = 2 ** (bits - 1);
  if (!/^[+-]?\d+$/.test(text ?? '') || value < -limit || value >= limit) {
    throw new Error(`Not a whole number of ${bits} bits: ${text}`);
  }
  return value;
}

function decimal(text: string | undefined): number {
  const number = /^\s*([+-]?(?:NaN|Infinity|(?:\d+\.?\d*|\.\d+)(?:[eE][+-]?\d+)?))[dDfF]?\s*$/.exec(
    text ?? '',
  )?.[1];
  if (number === undefined) throw new Error(`Not a number: ${text}`);
  return Number(number);
}

/** Date and time of the device are UTC; null when either is missing or malformed. */
function instant(date = '', time = ''): number | null {
  if (!/^\d{8}$/.test(date) || !/^\d{6}$/.test(time)) return null;
  try {
    return Temporal.Instant.from(`${date}T${time}Z`).epochMilliseconds;
  } catch {
    return null;
  }
}
