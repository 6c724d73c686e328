import {
  classOf,
  type Enumeration,
  type Field,
  fromBase64,
  type Kind,
  parseLong,
  type RecordBase,
  type RecordClass,
  storedTypes,
  toBase64,
  toInt32,
  toInt64,
  valuesOf,
} from '../records/index.ts';
import type { Values } from './NamedQuery.ts';
import type { Cipher } from './secrets.ts';

// Entries are looked up by the bytes of their keys, so all versions of the app must write the same text. That is why
// JSON.stringify, with other blanks and escapes, cannot do it.
const escaped = new RegExp(
  '["\\\\\\u0000-\\u001f\\u00ad\\u0600-\\u0603\\u06dd\\u070f\\u17b4\\u17b5\\u200b-\\u200f' +
    '\\u2028-\\u202e\\u2060-\\u2064\\u206a-\\u206f\\ufeff\\ufff9-\\ufffb]',
  'g',
);
const shortEscapes = new Map(
  Object.entries({ '"': '"', '\\': '\\', '\b': 'b', '\t': 't', '\n': 'n', '\f': 'f', '\r': 'r' }),
);

function escapeCharacter(character: string): string {
  const short = shortEscapes.get(character);
  if (short) return `\\${short}`;
  const code = character.charCodeAt(0).toString(16).padStart(4, '0');
  return `\\u${character < ' ' ? code.toUpperCase() : code}`;
}

type Json = string | number | boolean | null;

const jsonText = (json: Json) =>
  typeof json === 'string' ? `"${json.replace(escaped, escapeCharacter)}"` : JSON.stringify(json);

const objectText = (members: readonly (readonly [name: string, json: Json])[]) =>
  `{${members.map(([name, json]) => `${jsonText(name)}:${jsonText(json)}`).join(', ')}}`;

type Plain = 'string' | 'number' | 'boolean';

/** How the values of one kind are stored. For a value or member of another kind it gives null. */
interface Codec {
  /** The type of those values that are stored as they are. */
  readonly plain: Plain | null;
  readonly write: (value: unknown) => Json;
  readonly read: (json: unknown) => unknown;
}

const only = (type: Plain) => (value: unknown) => (typeof value === type ? (value as Json) : null);
const same = (plain: Plain): Codec => ({ plain, write: only(plain), read: only(plain) });
const converted = (write: Codec['write'], read: Codec['read']): Codec => ({ plain: null, write, read });

function writeLong(value: unknown) {
  if (typeof value === 'bigint') return `${value}`;
  return typeof value === 'number' ? `${toInt64(value)}` : null;
}
function readLong(digits: unknown) {
  if (typeof digits !== 'string') return null;
  const long = parseLong(digits);
  if (long === null) throw new Error(`For input string: "${digits}"`);
  return long;
}
const instant = converted(writeLong, (json) => (typeof json === 'string' ? Number(readLong(json)) : null));

const codecs: Partial<Record<Kind, Codec>> = {
  text: same('string'),
  double: same('number'),
  boolean: same('boolean'),
  long: converted(writeLong, readLong),
  instant,
  date: instant,
  int: converted(only('number'), (json) => (typeof json === 'number' ? toInt32(json) : null)),
  bytes: converted(
    (value) => (value instanceof Uint8Array ? toBase64(value) : null),
    (json) => (typeof json === 'string' ? fromBase64(json) : null),
  ),
};

function constantOf(enumeration: Enumeration): Codec {
  const read = (name: unknown) => (typeof name === 'string' ? enumeration.of(name) : null);
  return converted(read, read);
}

interface StoredField extends Codec {
  readonly name: string;
  readonly storeName: string;
  readonly secret: boolean;
  /** What null stands for. */
  readonly none: unknown;
}

function storedField({ name, storeName, kind, enumeration, initial, ...field }: Field): StoredField[] {
  const codec = enumeration ? constantOf(enumeration) : codecs[kind];
  if (storeName === null || !codec) return [];
  const { neverNull = false, secret = false } = field;
  const none = neverNull ? initial : null;
  return [{ name, storeName, secret, none, ...codec, plain: secret ? null : codec.plain }];
}

const layouts = new Map(
  storedTypes.map((type) => {
    const fields = type.fields.flatMap(storedField);
    const members = new Map(fields.map((field) => [field.storeName, field]));
    return [type, { fields, members, renamed: fields.filter(({ name, storeName }) => name !== storeName) }];
  }),
);
function layoutOf(type: RecordClass) {
  const layout = layouts.get(type);
  if (!layout) throw new Error(`${type.type} is not a known entity type`);
  return layout;
}
export const storedFieldsOf = (type: RecordClass): readonly StoredField[] => layoutOf(type).fields;

const typesByName = new Map(storedTypes.map((type) => [type.type, type]));

export const entryKey = (recordClass: RecordClass, id: unknown) =>
  `{"entityType":"${recordClass.type}", "id":${jsonText(`${id}`)}}`;

/** The type whose records have such keys; null for a key under which the app keeps something else. */
export const typeOfKey = (key: string) =>
  typesByName.get(/^\{"entityType":"([^"]*)", "id":".*"\}$/s.exec(key)?.[1] ?? '') ?? null;

function toJson(value: unknown, { write, secret, none }: StoredField): Json {
  // A number that isn't finite has no form in JSON.
  const storable = value === null || (typeof value === 'number' && !Number.isFinite(value)) ? none : value;
  if (storable === null) return null;
  const json = write(storable);
  if (json !== null) return json;
  throw new Error(`I don't know how JSONify ${secret ? 'a credential' : value} (${typeof value})`);
}

/** `replaced`: the entry as it was. A credential that can't be decrypted stays there until there is a new one. */
export function writeEntry(record: RecordBase, cipher: Cipher, replaced: string | null): string {
  const seal = (secret: Json, storeName: string): Json => {
    if (typeof secret === 'string') return cipher.encrypt(secret);
    const old: unknown = replaced === null ? null : JSON.parse(replaced)[storeName];
    return typeof old === 'string' && cipher.decrypt(old) === null ? old : null;
  };
  return objectText(
    storedFieldsOf(classOf(record)).map((field) => {
      const json = toJson(valuesOf(record)[field.name], field);
      return [field.storeName, field.secret ? seal(json, field.storeName) : json];
    }),
  );
}

function fromJson(json: unknown, { secret, none, read }: StoredField, cipher: Cipher): unknown {
  if (json === null) return none;
  const value = read(json);
  if (value === null) throw new Error('A member is of another kind than its field.');
  return secret && typeof value === 'string' ? cipher.decrypt(value) : value;
}

/**
 * The stored fields by name. One that the entry lacks is missing here too: a record then keeps its default, while a
 * query sees null. Members that the type does not know are dropped.
 */
export function readEntry(text: string, type: RecordClass, cipher: Cipher): Values {
  const { fields, members, renamed } = layoutOf(type);
  // Thousands of entries are read at the start, so the parsed object itself becomes the result.
  const values = JSON.parse(text);
  let position = 0;
  for (const member in values) {
    // Nearly every entry has the fields in their order, which saves the look-up.
    const next = fields[position++];
    const field = next?.storeName === member ? next : members.get(member);
    const json = values[member];
    if (!field) delete values[member];
    else if (json !== field.none && typeof json !== field.plain) {
      values[member] = fromJson(json, field, cipher);
    }
  }
  for (const { name, storeName } of renamed) {
    if (storeName in values) values[name] = values[storeName];
    delete values[storeName];
  }
  return values;
}
