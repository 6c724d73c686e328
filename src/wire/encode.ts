/*
 * Turns messages and single values into JSON text in which objects carry a type name and an id.
 * `encodeMessage` and `encodeValue` work through an Encoder, whose `any` picks the form by the
 * value itself, while `#member` picks it by the kind of a field; the two call each other through
 * records and collections. The map of ids is the state they share, so text has to be built in the
 * order in which it will be read.
 */
import type { Enumeration } from '../records/enumeration.ts';
import { RecordBase, type RecordClass, toInt64, typeOf } from '../records/record.ts';
import type { Message } from './protocol.ts';
import { type ErrorType, errorTypes, ServerError } from './ServerError.ts';
import { Typed } from './Typed.ts';
import { jsonKeyPrefix, type WireField, type WireType, wireTypeOf, wireTypes } from './types.ts';

// What travels as it is: everything but control characters, quotation marks, solidi and what lies beyond U+1FFF.
const escaped = /[^ !#-.0-[\]-~\u00a0-\u1fff]/;
/**
 * Kept apart from `escaped` because a global expression remembers where it stopped, and `test`
 * would start from there in the next text.
 */
const allEscaped = new RegExp(escaped, 'g');
const shortEscapes = new Map([
  ['"', '\\"'],
  ['\\', '\\\\'],
  ['/', '\\/'],
  ['\b', '\\b'],
  ['\f', '\\f'],
  ['\n', '\\n'],
  ['\r', '\\r'],
  ['\t', '\\t'],
]);
const escapeUnit = (unit: string) =>
  shortEscapes.get(unit) ?? `\\u${unit.charCodeAt(0).toString(16).toUpperCase().padStart(4, '0')}`;

const text = (value: string) =>
  escaped.test(value) ? `"${value.replace(allEscaped, escapeUnit)}"` : `"${value}"`;

/**
 * JSON has no NaN or Infinity, so these go as quoted words.
 */
const double = (value: number) => (Number.isFinite(value) ? `${value}` : `"${value}"`);
/**
 * The fixed id -1 never enters `#ids`: a number that occurs twice is written out twice.
 */
const number = (type: string, value: string) =>
  `{"^EncodedType":"${type}", "^ObjectID": "-1","^NumVal":${value}}`;
function long(value: number | bigint): string {
  if (typeof value === 'number' && !Number.isFinite(value)) return 'null';
  // A large number such as 1e300 would print with an exponent instead of plain digits. The quotes
  // below keep all 64 bits from a reader that parses numbers as doubles.
  const digits = typeof value === 'bigint' || Number.isSafeInteger(value) ? value : toInt64(value);
  return `{"^EncodedType":"java.lang.Long", "^ObjectID": "-1","^NumVal":"${digits}"}`;
}

function date(milliseconds: number): string {
  if (!Number.isFinite(milliseconds)) return 'null';
  const value = toInt64(milliseconds);
  // The id of a date is no count but a hash: its upper 32 bits XOR its lower ones, as a signed
  // number. 1750000000000 has the halves 407 and 1948310528, which gives 1948310935.
  const hash = BigInt.asIntN(32, value ^ (BigInt.asUintN(64, value) >> 32n));
  return `{"^EncodedType":"java.util.Date","^ObjectID":"${hash}","^Value":"${value}"}`;
}

const constant = (enumeration: Enumeration, name: string) =>
  `{"^EncodedType":"${enumeration.type}","^EnumStringValue":"${name}"}`;

/** Writes one message: an object that it meets again becomes a reference. */
class Encoder {
  /**
   * Keys are compared by identity, so an equal copy gets an id of its own. Ids count from 1.
   */
  readonly #ids = new Map<object, number>();

  /** `members` is asked only the first time that the message meets the object, after the object has got its id. */
  #object(type: string, object: object, members: () => string): string {
    const opening = `{"^EncodedType":"${type}","^ObjectID":"`;
    const known = this.#ids.get(object);
    if (known !== undefined) return `${opening}${known}"}`;
    // Has to happen before `members` runs, or an object that holds itself would be written without
    // end.
    this.#ids.set(object, this.#ids.size + 1);
    // The size is read before `members()` adds nested objects; read afterwards, it would be the id
    // of the last of them.
    return `${opening}${this.#ids.size}"${members()}}`;
  }

  #record(type: WireType, record: object): string {
    return this.#object(type.name, record, () => {
      let members = '';
      for (const field of type.fields) {
        const value = (record as Record<string, unknown>)[field.name];
        // Both forms begin with a comma because the id stands before them. A null field is written
        // as null, not left out.
        members += value === null ? field.emptyMember : field.key + this.#member(field, value);
      }
      return members;
    });
  }

  /**
   * Callers deal with null first. As the field tells the kind, int and double go bare here,
   * whereas `any` wraps a number in its type.
   */
  #member(field: Pick<WireField, 'kind' | 'enumeration' | 'of'>, value: unknown): string {
    switch (field.kind) {
      case 'text':
        return text(value as string);
      case 'long':
      case 'instant':
        return long(value as number | bigint);
      case 'int':
      case 'double':
        return double(value as number);
      case 'boolean':
        return value ? 'true' : 'false';
      case 'date':
        return date(value as number);
      case 'enumeration':
        return constant(field.enumeration as Enumeration, value as string);
      case 'record':
        // The declared type decides which name and fields are written, not the class of the
        // object.
        return this.#record(wireTypeOf(field.of?.() as RecordClass), value as object);
      case 'list':
      case 'set': {
        // Only an enumeration is an object here; elements of other types go through `any` and name
        // their own type.
        const of = field.of?.();
        return this.#collection(value as Iterable<unknown>, typeof of === 'object' ? of : null);
      }
      default:
        return this.any(value);
    }
  }

  #collection(values: Iterable<unknown>, of: Enumeration | null): string {
    const type = values instanceof Set ? 'java.util.HashSet' : 'java.util.ArrayList';
    const element = of
      ? (value: unknown) => (value === null ? 'null' : constant(of, value as string))
      : (value: unknown) => this.any(value);
    return this.#object(type, values, () => `,"^Value":[${Array.from(values, element).join()}]`);
  }

  #map(map: ReadonlyMap<unknown, unknown>): string {
    const key = (value: unknown) => {
      if (value === null) return '"^NullVal"';
      // A JSON key can only be text, so any other value is encoded, prefixed and then escaped as a
      // string.
      return text(typeof value === 'string' ? value : `${jsonKeyPrefix}${this.any(value)}`);
    };
    return this.#object(
      'java.util.HashMap',
      map,
      () => `,"^Value":{${Array.from(map, ([name, value]) => `${key(name)}:${this.any(value)}`).join()}}`,
    );
  }

  #bytes(bytes: Uint8Array): string {
    // Int8Array turns 128 into -128 and 255 into -1, the range of a signed byte in Java.
    const values = Array.from(new Int8Array(bytes), (byte) => number('java.lang.Byte', `${byte}`));
    return this.#object('[B', bytes, () => `,"^Value":[${values.join()}]`);
  }

  #error(type: ErrorType, error: ServerError): string {
    return this.#object(type.name, error, () => {
      const message = this.any(error.detailMessage);
      // Built before the cause, as it stands in the text below: an object that both hold must be
      // written in full where it is read first.
      const trace = this.#object('[Ljava.lang.StackTraceElement;', error.stackTrace, () => {
        const elements = error.stackTrace.map((element) => this.any(element));
        return `,"^Value":[${elements.join()}]`;
      });
      // Whatever caused it travels as a plain error.
      const cause = error.cause ? this.#error(errorTypes.Throwable, error.cause) : 'null';
      const detail = type.detailed ? `,"detailMessage":${message}` : '';
      return `${detail},"stackTrace":${trace},"message":${message},"cause":${cause}`;
    });
  }

  /** An error that only this side knows: its name and message, as those of an error that every side knows. */
  #foreignError(error: Error): string {
    let innermost = error;
    while (innermost.cause instanceof Error) innermost = innermost.cause;
    const { name, message } = innermost;
    const { name: type } = errorTypes.RuntimeException;
    return `{"^EncodedType":"${type}","^ObjectID":"-1","message":${text(message ? `${name}:${message}` : name)}}`;
  }

  /** A value whose own type decides about its form. */
  any(value: unknown): string {
    switch (typeof value) {
      case 'string':
        return text(value);
      case 'number':
        return number('java.lang.Double', double(value));
      case 'bigint':
        return long(value);
      case 'boolean':
        return number('java.lang.Boolean', `${value}`);
    }
    if (value === null) return 'null';
    if (value instanceof RecordBase) {
      const type = wireTypes.get(typeOf(value));
      if (type) return this.#record(type, value);
      throw new Error(`no marshalling definition available for type:${typeOf(value)}`);
    }
    if (Array.isArray(value) || value instanceof Set) return this.#collection(value, null);
    if (value instanceof Map) return this.#map(value);
    if (value instanceof Typed) return this.#typed(value);
    if (value instanceof Uint8Array) return this.#bytes(value);
    if (value instanceof ServerError) return this.#error(value.type, value);
    if (value instanceof Error) return this.#foreignError(value);
    throw new Error(
      `no marshalling definition available for type:${value?.constructor?.name ?? typeof value}`,
    );
  }

  #typed({ definition, value }: Typed): string {
    if (value === null) return 'null';
    switch (definition.kind) {
      case 'int':
        // Left to `any`, the number 20 would go as a Double.
        return number('java.lang.Integer', `${value}`);
      case 'double':
      case 'boolean':
        return this.any(value);
      default:
        return this.#member(definition, value);
    }
  }
}

/** One message for the bus. The session it belongs to is known to both sides and never told. */
export function encodeMessage(message: Message): string {
  const encoder = new Encoder();
  const parts = Array.from(message).filter(([name]) => name !== 'SessionID');
  return `{${parts.map(([name, value]) => `${text(name)}:${encoder.any(value)}`).join()}}`;
}

/** A single value outside any message. */
export function encodeValue(value: unknown): string {
  return value === null ? '{"^EncodedType":"java.lang.Object","^Value":null}' : new Encoder().any(value);
}
