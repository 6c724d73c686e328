import { DriverLog, signedAt } from './DriverLog.ts';
import { classOf, type Field, type RecordBase, type RecordClass, valuesOf } from './record.ts';

/** Fields that mean something only together: the first pattern that fits a name says of what it is a part. */
const wholes: readonly [pattern: RegExp, whole: string][] = [
  [/^(driver|mechanic|driverApproval)Signature/, '$1'],
  [
    /^(pickup|delivery)(AddressId|LineOne|LineTwo|City|State|PostalCode|Country|Name|PhoneNumber|Latitude|Longitude|Notes)$/,
    '$1',
  ],
  [
    /^(city|state|country|latitude|longitude|position|address1|address2|postalCode|location|fuelFacility)$/,
    'place',
  ],
  [/^(loaded|delivered|status)$/, 'status'],
  [/^(deliveryT(ime|imezone|ype))$/, 'delivery'],
  [/^(total)?distance(Units)?$/i, 'distance'],
  [/^(axle.*|units)$/, 'weights'],
  [/^(.+)(Units|Uuid|Name|zone)$/, '$1'],
];

function wholeOf({ name }: Field, type: RecordClass): string {
  // A signature vouches for the figures above it.
  if (type === DriverLog && name !== 'comments') return 'head';
  const found = wholes.find(([pattern]) => pattern.test(name));
  return found ? name.replace(...found) : name;
}

const known = new WeakMap<RecordClass, readonly (readonly string[])[]>();

/** The names of a record's fields, those together that mean something only together. */
function wholesOf(type: RecordClass): readonly (readonly string[])[] {
  let all = known.get(type);
  if (!all) {
    const names = new Map<string, string[]>();
    for (const field of type.fields) {
      if (field.storeName === null || field.computed || field.name === 'id') continue;
      const whole = wholeOf(field, type);
      names.set(whole, [...(names.get(whole) ?? []), field.name]);
    }
    all = [...names.values()];
    known.set(type, all);
  }
  return all;
}

const differ = (names: readonly string[], a: object, b: object) =>
  names.some((name) => Reflect.get(a, name) !== Reflect.get(b, name));

/** Forms fill in an empty one as soon as they are opened. */
const isFilledIn = (name: string, from: object) =>
  /(units|country)$/i.test(name) && Reflect.get(from, name) === null;

/**
 * Gives `mine` what others have made of a record since both were as `from`. What the driver has changed himself stays,
 * unless `isTheirs` says that others were first.
 */
export function takeChanges<R extends RecordBase>(
  mine: R,
  from: object,
  theirs: R,
  isTheirs: (names: readonly string[]) => boolean = () => false,
): R {
  const isMine = (names: readonly string[]) =>
    differ(
      names.filter((name) => !isFilledIn(name, from)),
      mine,
      from,
    );
  const taken = wholesOf(classOf(mine)).filter((names) => !isMine(names) || isTheirs(names));
  return Object.assign(mine, Object.fromEntries(taken.flat().map((name) => [name, valuesOf(theirs)[name]])));
}

/**
 * Settles a record that driver and others have changed since they agreed on it: where both have, the others hold. What the
 * driver has sent without an answer is none of their changes.
 */
export function settled<R extends RecordBase>(
  mine: R,
  agreed: RecordBase,
  sent: RecordBase | null,
  theirs: R,
): R {
  // A signature that both knew may have been ended since.
  const signedSince = (head: RecordBase) =>
    head instanceof DriverLog && agreed instanceof DriverLog && signedAt(head) > signedAt(agreed)
      ? signedAt(head)
      : -1;
  const isSignedLater = signedSince(mine) > signedSince(theirs);
  const areOthers = (names: readonly string[]) =>
    !(isSignedLater && names.length > 1) &&
    differ(names, theirs, agreed) &&
    (sent === null || differ(names, theirs, sent));
  return takeChanges(mine.copy(), agreed, theirs, areOthers);
}
