import { fromBase64 } from '../records/base64.ts';
import type { Enumeration } from '../records/enumeration.ts';
import {
  type ElementType,
  type Long,
  parseLong,
  type RecordClass,
  toInt32,
  toInt64,
} from '../records/record.ts';
import { fits } from './fits.ts';
import type { Message } from './protocol.ts';
import { type ErrorType, errorTypes, ServerError, StackTraceElement } from './ServerError.ts';
import {
  jsonKeyPrefix,
  type WireField,
  type WireType,
  wireEnumerations,
  wireTypeOf,
  wireTypes,
} from './types.ts';

type Json = null | boolean | number | string | Json[] | JsonObject;
type JsonObject = { [key: string]: Json | undefined };

const isObject = (json: Json | undefined): json is JsonObject =>
  typeof json === 'object' && json !== null && !Array.isArray(json);

/** Numbers may come alone or with their type. */
const unwrapped = (json: Json) => (isObject(json) ? json['^NumVal'] : json);

function toLong(json: Json): Long | undefined {
  const value = unwrapped(json);
  if (typeof value === 'string') return parseLong(value) ?? undefined;
  if (typeof value !== 'number') return undefined;
  const whole = Math.trunc(value);
  return Number.isSafeInteger(whole) ? whole : toInt64(value);
}

function toInstant(json: Json): number | undefined {
  const value = toLong(json);
  return value === undefined ? undefined : Number(value);
}

function toInt(json: Json): number | undefined {
  const value = unwrapped(json);
  return typeof value === 'number' ? toInt32(value) : undefined;
}

function toDouble(json: Json): number | undefined {
  const value = unwrapped(json);
  if (typeof value === 'number') return value;
  if (typeof value !== 'string' || value.trim() === '') return undefined;
  const double = Number(value);
  return Number.isNaN(double) && value !== 'NaN' ? undefined : double;
}

function toBoolean(json: Json): boolean | undefined {
  const value = unwrapped(json);
  return typeof value === 'boolean' ? value : undefined;
}

const toText = (json: Json) => (typeof json === 'string' ? json : undefined);

function toDate(json: Json): number | null | undefined {
  if (!isObject(json)) return null;
  const value = json['^Value'];
  if (typeof value === 'string') return toInstant(value);
  const number = json['^NumVal'];
  return typeof number === 'string' || typeof number === 'number' ? toInstant(number) : null;
}

function toBytes(elements: readonly unknown[]): Uint8Array {
  return Uint8Array.from(elements, (byte) => {
    if (typeof byte !== 'number') throw new Error('An array of bytes holds something else.');
    return byte;
  });
}

/** What becomes of a value of one kind; undefined where it has another form than any that is accepted. */
const scalars = {
  text: toText,
  long: toLong,
  instant: toInstant,
  int: toInt,
  double: toDouble,
  boolean: toBoolean,
  date: toDate,
};

function constant(enumeration: Enumeration, json: Json): string | null {
  const name = isObject(json) ? json['^EnumStringValue'] : json;
  if (typeof name === 'string') return enumeration.of(name);
  if (isObject(json)) throw new Error(`A constant of ${enumeration.type} has no name.`);
  return null;
}

/** Reads one message. Objects are known by their ids, so that a reference gives the object itself. */
class Decoder {
  readonly #objects = new Map<string, object>();

  /** The object that an id stands for; one of another type than expected is an error. */
  #known(json: JsonObject, expected: abstract new (...args: never[]) => object): object | undefined {
    const id = json['^ObjectID'];
    if (typeof id !== 'string') throw new Error('An object has no "^ObjectID".');
    const object = this.#objects.get(id);
    if (object !== undefined && !(object instanceof expected))
      throw new Error('A reference leads to an object of another type.');
    return object;
  }

  #register<T extends object>(json: JsonObject, object: T): T {
    const id = json['^ObjectID'] as string;
    if (id !== '-1') this.#objects.set(id, object);
    return object;
  }

  record({ name, recordClass, fields }: WireType, json: Json): object | null {
    if (!isObject(json)) return null;
    const known = this.#known(json, recordClass);
    if (known) return known;
    const record = this.#register(json, new recordClass()) as unknown as Record<string, unknown>;
    for (const field of fields) {
      const value =
        json[field.wireName] ?? (field.alsoReceivedAs === null ? null : json[field.alsoReceivedAs]);
      if (value !== null && value !== undefined) {
        const read = this.#member(field, value);
        // An element may name a type of its own, and a reference may lead to a collection of anything.
        if (!fits(field, read))
          throw new Error(`"${field.wireName}" of ${name} holds something else than it may.`);
        record[field.name] = read;
      } else if (field.whenMissing === 'fail') {
        throw new Error(`"${field.wireName}" of ${name} is missing.`);
      } else if (field.whenMissing === 'clear') {
        record[field.name] = null;
      }
    }
    return record;
  }

  #member(field: WireField, json: Json): unknown {
    switch (field.kind) {
      case 'enumeration':
        return constant(field.enumeration as Enumeration, json);
      case 'record':
        return this.record(wireTypeOf(field.of?.() as RecordClass), json);
      case 'list':
        return this.list(json, field.of?.());
      case 'set':
        return this.set(json, field.of?.());
      case 'bytes':
        return this.bytes(json);
      case 'map':
        return this.map(json);
      case 'any':
        return this.any(json);
      default:
        return scalars[field.kind](json);
    }
  }

  /** The elements of a collection that is new to the message, or the collection itself. */
  #collection<T extends object>(
    json: Json,
    expected: abstract new (...args: never[]) => T,
    build: (elements: unknown[]) => T,
    of: ElementType = 'any',
  ): T {
    if (!isObject(json)) throw new Error('A collection has another form than an object.');
    const known = this.#known(json, expected);
    if (known) return known as T;
    const elements = json['^Value'];
    if (!Array.isArray(elements)) throw new Error('A collection has no "^Value" array.');
    return this.#register(json, build(elements.map((element) => this.#element(element, of))));
  }

  list(json: Json, of?: ElementType): unknown[] {
    return this.#collection(json, Array, (elements) => elements, of);
  }

  set(json: Json, of?: ElementType): Set<unknown> {
    return this.#collection(json, Set, (elements) => new Set(elements), of);
  }

  bytes(json: Json): Uint8Array {
    if (typeof json === 'string') return fromBase64(json);
    return this.#collection(json, Uint8Array, toBytes);
  }

  #element(json: Json, of: ElementType): unknown {
    if (json === null) return null;
    if (of === 'any' || (isObject(json) && json['^EncodedType'] !== undefined)) return this.inferred(json);
    if (typeof of === 'object') return constant(of, json);
    if (typeof of === 'function') return this.record(wireTypeOf(of), json);
    return scalars[of](json);
  }

  map(json: Json): Map<unknown, unknown> {
    if (!isObject(json)) throw new Error('A map has another form than an object.');
    const known = this.#known(json, Map);
    if (known) return known as Map<unknown, unknown>;
    const body = json['^Value'] ?? json;
    const map = new Map<unknown, unknown>();
    for (const [name, value] of Object.entries(isObject(body) ? body : {})) {
      if (name === '^ObjectID') continue;
      map.set(this.#key(name), this.inferred(value as Json));
    }
    return this.#register(json, map);
  }

  #key(name: string): unknown {
    if (name.startsWith(jsonKeyPrefix)) return this.inferred(parse(name.slice(jsonKeyPrefix.length)));
    return name === '^NullVal' ? null : name;
  }

  error(type: ErrorType, json: Json): ServerError | null {
    if (!isObject(json)) return null;
    const known = this.#known(json, ServerError);
    if (known) return known as ServerError;
    const detail = type.detailed ? json.detailMessage : null;
    const message = type === errorTypes.EmptyStackException ? null : (detail ?? json.message ?? null);
    if (message !== null && typeof message !== 'string')
      throw new Error(`${type.name} has no text for a message.`);
    const error = this.#register(json, new ServerError(type, message));
    error.cause = this.error(errorTypes.Throwable, json.cause ?? null);
    if (error.cause === error) throw new Error('Self-causation not permitted');
    if (isObject(json.stackTrace)) {
      error.stackTrace = this.list(json.stackTrace, StackTraceElement) as StackTraceElement[];
      if (!error.stackTrace.every((element) => element instanceof StackTraceElement))
        throw new Error('A stack trace holds something else.');
    }
    return error;
  }

  /** A member that may hold anything. */
  any(json: Json): unknown {
    if (Array.isArray(json)) return json.map((element) => this.any(element));
    if (isObject(json)) {
      const type = json['^EncodedType'];
      if (type === undefined && json['^Value'] !== undefined) return this.any(json['^Value']);
      if (json['^NumVal'] !== undefined && !readerOf(type)) throw new Error('unknown type');
    }
    return this.inferred(json, 'marshalled type is unknown to the marshalling framework: ');
  }

  /** A value that tells by itself what it is. `complaint` stands before a type that nobody knows. */
  inferred(json: Json, complaint = 'no marshaller for type: '): unknown {
    if (Array.isArray(json)) return this.list(json);
    if (!isObject(json)) return json;
    const type = json['^EncodedType'];
    if (type === undefined) return this.map(json);
    const read = readerOf(type);
    if (!read) throw new Error(`${complaint}${type}`);
    return read(this, json);
  }
}

type Reader = (decoder: Decoder, json: JsonObject) => unknown;

const util = (types: string, read: Reader) =>
  types.split(' ').map((type) => [`java.util.${type}`, read] as const);

function scalar(read: (json: JsonObject) => unknown): Reader {
  return (_, json) => {
    const value = read(json);
    if (value === undefined) throw new Error(`A value is not what its type ${json['^EncodedType']} says.`);
    return value;
  };
}
const valueAs = (read: (json: Json) => unknown) => scalar((json) => read(json['^Value'] ?? null));
const list: Reader = (decoder, json) => decoder.list(json);
const set: Reader = (decoder, json) => decoder.set(json);
const map: Reader = (decoder, json) => decoder.map(json);

const readers: ReadonlyMap<string, Reader> = new Map<string, Reader>([
  ['java.lang.Object', (decoder, json) => decoder.any(json['^Value'] ?? null)],
  ['java.lang.String', valueAs(toText)],
  ['java.lang.Long', scalar(toLong)],
  ['java.lang.Integer', scalar(toInt)],
  ['java.lang.Short', scalar(toInt)],
  ['java.lang.Byte', scalar(toInt)],
  ['java.lang.Double', scalar(toDouble)],
  ['java.lang.Float', scalar(toDouble)],
  ['java.lang.Boolean', scalar(toBoolean)],
  ['java.lang.Character', scalar((json) => toText(json['^NumVal'] ?? null)?.charAt(0))],
  ['java.math.BigDecimal', valueAs(toDouble)],
  ['java.math.BigInteger', valueAs(toLong)],
  ['java.util.Date', scalar(toDate)],
  ['java.sql.Date', scalar(toDate)],
  ['java.sql.Time', scalar(toDate)],
  ['java.sql.Timestamp', scalar(toDate)],
  ...util('List AbstractList ArrayList LinkedList Vector Stack Arrays$ArrayList', list),
  ...util('Queue AbstractQueue PriorityQueue', list),
  ...util('Collections$EmptyList Collections$SingletonList Collections$UnmodifiableList', list),
  ...util('Collections$UnmodifiableRandomAccessList Collections$SynchronizedList', list),
  ...util('Collections$SynchronizedRandomAccessList', list),
  ...util('Set AbstractSet HashSet LinkedHashSet SortedSet TreeSet', set),
  ...util('Collections$EmptySet Collections$SingletonSet Collections$UnmodifiableSet', set),
  ...util('Collections$SynchronizedSet Collections$UnmodifiableSortedSet', set),
  ...util('Collections$SynchronizedSortedSet', set),
  ...util('Map AbstractMap HashMap LinkedHashMap SortedMap TreeMap', map),
  ...util('Collections$EmptyMap Collections$SingletonMap Collections$UnmodifiableMap', map),
  ...util('Collections$SynchronizedMap Collections$UnmodifiableSortedMap', map),
  ...util('Collections$SynchronizedSortedMap', map),
  ['[B', (decoder, json) => decoder.bytes(json)],
  ...Array.from(wireTypes, ([name, type]): [string, Reader] => [
    name,
    (decoder, json) => decoder.record(type, json),
  ]),
  ...Array.from(wireEnumerations, ([name, type]): [string, Reader] => [
    name,
    (_, json) => constant(type, json),
  ]),
  ...Object.values(errorTypes).map((type): [string, Reader] => [
    type.name,
    (decoder, json) => decoder.error(type, json),
  ]),
]);

function readerOf(type: Json | undefined): Reader | undefined {
  if (typeof type !== 'string') return undefined;
  const reader = readers.get(type);
  if (reader || !type.startsWith('[')) return reader;
  return readers.has(type.replace(/^\[+L(.+);$/, '$1')) ? list : undefined;
}

/** A message as it came, or why it can't be read, which call it was meant for and where its sender hears of errors. */
export type Received =
  | { readonly message: Message }
  | { readonly error: unknown; readonly subject: string | null; readonly errorSubject: string | null };

function parse(text: string): Json {
  try {
    return JSON.parse(text);
  } catch {
    // The parser's own error would quote the text, passwords included.
    throw new Error('illegal payload: no JSON');
  }
}

function decodeMessage(json: Json): Message {
  if (!isObject(json)) throw new Error('illegal payload: a message must be an object');
  const decoder = new Decoder();
  const parts = new Map<string, unknown>();
  for (const [name, value] of Object.entries(json) as [string, Json][]) {
    if (name === 'SessionID') continue;
    const type = isObject(value) ? value['^EncodedType'] : undefined;
    if (name === 'Throwable' && isObject(value) && typeof type === 'string' && !readerOf(type)) {
      parts.set(
        name,
        new ServerError(errorTypes.Throwable, toText(value.message ?? null) ?? 'No details provided'),
      );
    } else {
      parts.set(name, decoder.inferred(value, 'no marshaller for: '));
    }
  }
  return parts;
}

/** What the bus received. Each message is read by itself, so that a damaged one holds up no other. */
export function decodeMessages(text: string): Received[] {
  if (text.trim() === '') return [];
  const payload = parse(text);
  if (!Array.isArray(payload)) throw new Error('illegal payload: must be JSONArray');
  return payload.map((json) => {
    try {
      return { message: decodeMessage(json) };
    } catch (error) {
      const textOf = (part: Json | undefined) => (typeof part === 'string' ? part : null);
      const { ToSubject, ErrorTo } = isObject(json) ? json : {};
      return { error, subject: textOf(ToSubject), errorSubject: textOf(ErrorTo) };
    }
  });
}

/** A single value from outside any message. */
export const decodeValue = (text: string) => new Decoder().inferred(parse(text), 'No marshaller for type: ');
