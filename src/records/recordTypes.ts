import * as classes from './classes.ts';
import type { Enumeration } from './enumeration.ts';
import { RecordBase, type RecordClass } from './record.ts';

export const recordTypes: readonly RecordClass[] = Object.values<unknown>(classes).filter(
  (value): value is RecordClass => typeof value === 'function' && value.prototype instanceof RecordBase,
);

/** The types of which the store keeps records; the others only travel or are derived. */
export const storedTypes = recordTypes.filter((type) => type.identifier !== null);
/** The types that may stand in a message. */
export const sentTypes = recordTypes.filter((type) => type.fields.some((field) => field.wireName !== null));

const kinds = new Map(
  recordTypes.map((base) => [base, [base, ...storedTypes.filter((type) => type.prototype instanceof base)]]),
);
/** The stored types whose records count as records of this one, itself first. */
export const storedKindsOf = (base: RecordClass): readonly RecordClass[] => kinds.get(base) ?? [base];

/** The types that share their ids with this one: all kinds of `LogEvent`, all of `Notification`. */
export const typesSharingIds = (type: RecordClass): readonly RecordClass[] =>
  type.base ? typesSharingIds(type.base) : storedKindsOf(type);

/** Every enumeration that a record carries. */
export const enumerations: ReadonlyMap<string, Enumeration> = new Map(
  recordTypes
    .flatMap((type) => type.fields)
    .flatMap((field) => {
      const constants = field.enumeration ?? field.of?.();
      return typeof constants === 'object' ? [[constants.type, constants]] : [];
    }),
);
