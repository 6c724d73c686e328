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
const signedSince = (head: RecordBase, before: readonly RecordBase[]) =>
  head instanceof DriverLog &&
  before.every((one) => one instanceof DriverLog && signedAt(head) > signedAt(one))
    ? signedAt(head)
    : -1;

/**
 * A record that two have changed, as both want it. Where they have changed the same, the later one has his way; of two
 * signed heads, the one that was signed last holds. `before` is what the record said when both knew the same, and may be
 * several states.
 */
export function merged<R extends RecordBase>(earlier: R, later: R, before: readonly RecordBase[]): R {
  const both = earlier.copy();
  const isSignedLast = signedSince(earlier, before) > signedSince(later, before);
  for (const whole of wholesOf(classOf(earlier))) {
    const isAsBefore = (state: R, fields = whole) =>
      before.some((one) => fields.every(({ name }) => valuesOf(state)[name] === valuesOf(one)[name]));
    const isFilledIn = ({ goesWith, name }: Field) =>
      goesWith !== undefined && before.some((one) => valuesOf(one)[name] === null);
    const entered = whole.filter((field) => !isFilledIn(field));
    const isSigned = whole.some(({ name }) => name === 'driverSignature');
    const isOverruled = isAsBefore(later, entered) || (isSigned && isSignedLast);
    if (isAsBefore(later) || (isOverruled && !isAsBefore(earlier))) continue;
    for (const { name } of whole) Object.assign(both, { [name]: valuesOf(later)[name] });
  }
  return both;
}
