import { DriverLog, signedAt } from './DriverLog.ts';
import { classOf, type Field, type RecordBase, type RecordClass, valuesOf } from './record.ts';

/** What is stored of a type, field by field; those together that say something only together. */
function wholesOf(type: RecordClass): Iterable<readonly Field[]> {
  const wholes = new Map<string, Field[]>();
  for (const field of type.fields) {
    if (field.storeName === null || field === type.identifier) continue;
    const whole = field.partOf ?? field.goesWith ?? field.name;
    wholes.set(whole, [...(wholes.get(whole) ?? []), field]);
  }
  return wholes.values();
}

/** When a head was signed since it was as before; -1: not at all. The signature that it had then may have been ended. */
const signedSince = (head: RecordBase, before: RecordBase) =>
  head instanceof DriverLog && before instanceof DriverLog && signedAt(head) > signedAt(before)
    ? signedAt(head)
    : -1;

/**
 * A record that two have changed since it was as `before`, as both want it. Where they have changed the same, the later
 * one has his way; of two signed heads, the one that was signed last holds. What `later` has of `sent` is the earlier
 * one's own.
 */
export function merged<R extends RecordBase>(
  earlier: R,
  later: R,
  before: RecordBase,
  sent: RecordBase | null = null,
): R {
  const both = earlier.copy();
  const isSignedLast = signedSince(earlier, before) > signedSince(later, before);
  for (const whole of wholesOf(classOf(earlier))) {
    const areSame = (a: RecordBase, b: RecordBase, fields = whole) =>
      fields.every(({ name }) => valuesOf(a)[name] === valuesOf(b)[name]);
    if (areSame(later, before) || (sent && areSame(later, sent))) continue;
    const entered = whole.filter(({ goesWith, name }) => !goesWith || valuesOf(before)[name] !== null);
    const isSigned = whole.some(({ name }) => name === 'driverSignature');
    const givesWay = areSame(later, before, entered) || (isSigned && isSignedLast);
    if (givesWay && !areSame(earlier, before)) continue;
    for (const { name } of whole) Object.assign(both, { [name]: valuesOf(later)[name] });
  }
  return both;
}
