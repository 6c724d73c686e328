import { classOf, RecordBase, type RecordClass, valuesOf } from './record.ts';
import { recordTypes } from './recordTypes.ts';

/** Why a value was refused. It leaves the value out: a password could end up in a log. */
interface ConstraintViolation {
  readonly property: string;
  /** What the form shows beside the field. */
  readonly message: string;
}

/** What one property of a record violates; forms test the properties that they show one by one. */
export function validateProperty(record: RecordBase, property: string): ConstraintViolation[] {
  const type = validatedAs(classOf(record));
  if (type === null) {
    const known = recordTypes.filter(isConstrained).map((known) => known.type);
    throw new Error(`${classOf(record).type} is none of the types to validate: ${known.join(', ')}`);
  }
  const field = type.fields.find((field) => field.name === property && !field.hidden);
  if (!field && property !== 'class' && !hasAccessor(type, property)) {
    throw new Error(`${property} is not a valid property of ${type.type}`);
  }
  const value = valuesOf(record)[property];
  return (field?.constraints ?? [])
    .filter((constraint) => !constraint.accepts(value))
    .map(({ message }) => ({ property, message }));
}

const isConstrained = (type: RecordClass) => type.ownFields.some((field) => field.constraints.length > 0);

/** A kind without constraints of its own is judged as its base; without any it isn't judged at all. */
const validatedAs = (type: RecordClass | null): RecordClass | null =>
  type === null || isConstrained(type) ? type : validatedAs(type.base);

function hasAccessor(type: RecordClass, name: string): boolean {
  for (let prototype = type.prototype; prototype !== RecordBase.prototype; ) {
    const property = Object.getOwnPropertyDescriptor(prototype, name);
    if (property?.get || property?.set) return true;
    prototype = Object.getPrototypeOf(prototype);
  }
  return false;
}
