import type { Enumeration } from '../records/enumeration.ts';
import { enumerations, type Field, type RecordClass, sentTypes } from '../records/index.ts';
import { payloadTypes, SyncOperationType } from './payloads.ts';
import { StackTraceElement } from './ServerError.ts';

/** A field as it travels. */
export interface WireField extends Pick<Field, 'name' | 'kind' | 'enumeration' | 'of'> {
  readonly wireName: string;
  readonly alsoReceivedAs: string | null;
  readonly whenMissing: 'keepDefault' | 'clear' | 'fail';
  /** What stands before its value in a message, and the whole member where there is none. */
  readonly key: string;
  readonly emptyMember: string;
}

export interface WireType {
  readonly name: string;
  readonly recordClass: RecordClass;
  readonly fields: readonly WireField[];
}

// Every field gets the same members in the same order: engines read objects of one shape several times faster.
function toWireField(field: Field): WireField[] {
  const { name, kind, enumeration, of, wireName, alsoReceivedAs = null } = field;
  if (wireName === null) return [];
  const whenMissing = field.required ? 'fail' : field.clearedWhenMissing ? 'clear' : 'keepDefault';
  const key = `,"${wireName}":`;
  return [
    { name, kind, enumeration, of, wireName, alsoReceivedAs, whenMissing, key, emptyMember: `${key}null` },
  ];
}

/** Every record and payload that travels, by its name. */
export const wireTypes: ReadonlyMap<string, WireType> = new Map(
  [...sentTypes, ...payloadTypes, StackTraceElement].map((recordClass: RecordClass) => {
    const name = recordClass.type;
    return [name, { name, recordClass, fields: recordClass.fields.flatMap(toWireField) }];
  }),
);
export const wireTypeOf = (recordClass: RecordClass) => wireTypes.get(recordClass.type) as WireType;

export const wireEnumerations: ReadonlyMap<string, Enumeration> = new Map([
  ...enumerations,
  [SyncOperationType.type, SyncOperationType],
]);

/** Before the key of a map entry that is no text but a value of its own. */
export const jsonKeyPrefix = `^\${$JSON$}$::`;
