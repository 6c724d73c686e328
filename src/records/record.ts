import type { Constraint, ConstraintTrait } from './constraints.ts';
import type { Enumeration } from './enumeration.ts';

/** A 64-bit id: a number while that is exact, a bigint beyond. */
export type Long = number | bigint;

/** The number that a text of decimal digits names; null when it names none of 64 bits. */
export function parseLong(digits: string): Long | null {
  if (!/^[+-]?\d+$/.test(digits)) return null;
  const number = Number(digits);
  if (Number.isSafeInteger(number)) return number;
  const exact = BigInt(digits);
  return BigInt.asIntN(64, exact) === exact ? exact : null;
}

/** Without its fraction, and no further out than 64 bits reach. */
export function toInt64(value: number): bigint {
  const whole = BigInt(Math.trunc(Math.min(Math.max(value, -(2 ** 63)), 2 ** 63)));
  return whole < 2n ** 63n ? whole : 2n ** 63n - 1n;
}

/** Without its fraction, and no further out than 32 bits reach. */
export const toInt32 = (value: number) => Math.trunc(Math.min(Math.max(value, -(2 ** 31)), 2 ** 31 - 1));

/** How a value looks in the store and on the wire. */
export type Kind =
  | 'text'
  | 'long' // a 64-bit id, see Long
  | 'instant' // milliseconds since 1970; any other 64-bit integer too
  | 'int'
  | 'double'
  | 'boolean'
  | 'date' // milliseconds here, a date object on the wire
  | 'enumeration'
  | 'record'
  | 'list'
  | 'set'
  | 'bytes'
  | 'map' // texts to anything
  | 'any'; // a value whose own type says what it is

/** What may be irregular about a field. */
interface Traits {
  /** Another member name in stored entries. */
  readonly storedAs: string;
  /** Another key in messages to and from the server. */
  readonly sentAs: string;
  /** A second key under which the value may arrive. */
  readonly alsoReceivedAs: string;
  /** Without a value the message can't be read. */
  readonly required: true;
  readonly notStored: true;
  readonly notSent: true;
  /** A credential: encrypted at rest, never logged or shown. */
  readonly secret: true;
  /** Unknown to forms and validation. */
  readonly hidden: true;
  /** `copyTo` leaves it as the target has it; `copy` carries it. */
  readonly notCopied: true;
  /** The key under which the record is stored, where that isn't `id`. */
  readonly identifier: true;
  /** 0 or false where other fields would be null. */
  readonly neverNull: true;
  /** Null or missing in a message clears the value instead of keeping the default. */
  readonly clearedWhenMissing: true;
  /** Told from the record's other values; what is written to it is ignored. */
  readonly computed: (record: Readonly<Record<string, unknown>>) => unknown;
  readonly initial: unknown;
  readonly makeInitial: () => unknown;
  /** Says something only together with all other fields that name the same whole. */
  readonly partOf: string;
  /** So does this one, and it says how they are meant. Where it was missing, forms fill it in, which changes nothing. */
  readonly goesWith: string;
}
/** One trait at a time, so that the type of a field can tell which it was given. */
type Trait = { [K in keyof Traits]: Pick<Traits, K> }[keyof Traits] | ConstraintTrait;

export const storedAs = (name: string) => ({ storedAs: name });
export const sentAs = (name: string) => ({ sentAs: name });
export const alsoReceivedAs = (name: string) => ({ alsoReceivedAs: name });
export const required = { required: true } as const;
export const notStored = { notStored: true } as const;
export const notSent = { notSent: true } as const;
export const secret = { secret: true } as const;
export const hidden = { hidden: true } as const;
export const notCopied = { notCopied: true } as const;
export const identifier = { identifier: true } as const;
export const neverNull = { neverNull: true } as const;
export const clearedWhenMissing = { clearedWhenMissing: true } as const;
export const computed = (computed: Traits['computed']) => ({ computed });
export const partOf = (whole: string) => ({ partOf: whole });
export const goesWith = (whole: string) => ({ goesWith: whole });
/** For everything that says where something is or was. */
export const place = partOf('place');
/** The value in a new record; a function makes one for each. */
export const initially = (initial: unknown) =>
  typeof initial === 'function' ? { makeInitial: initial as () => unknown } : { initial };

export interface FieldDefinition<Value = unknown> extends Partial<Omit<Traits, 'initial'>> {
  readonly kind: Kind;
  readonly initial: Value;
  readonly constraints: readonly Constraint[];
  /** The constants of an enumeration field. */
  readonly enumeration?: Enumeration;
  /** What a record, list or set field holds; a function, because records may refer to each other. */
  readonly of?: () => ElementType;
}
export type ElementType = RecordClass | Enumeration | 'text' | 'double' | 'any';

/** One field of one record type, with everything that is derived from its definition. */
export interface Field extends FieldDefinition {
  readonly name: string;
  /** Its member in stored entries, or null where it is not stored. */
  readonly storeName: string | null;
  /** Its key in messages, or null where it is not sent. */
  readonly wireName: string | null;
}

type Valued<Value, T extends readonly Trait[]> = FieldDefinition<
  typeof neverNull extends T[number] ? Value : Value | null
> &
  ([Extract<T[number], Belonging>] extends [never] ? unknown : Belonging);
/** Of a field that belongs to others. */
type Belonging = Pick<Traits, 'partOf'> | Pick<Traits, 'goesWith'>;

function define<Value, T extends readonly Trait[]>(
  kind: Kind,
  traits: T,
  more: Partial<FieldDefinition> = {},
): Valued<Value, T> {
  const constraints = traits.flatMap((trait) => ('constraint' in trait ? [trait.constraint] : []));
  const merged = Object.assign({}, ...traits) as Partial<Traits>;
  const empty = merged.neverNull ? (kind === 'boolean' ? false : 0) : null;
  return { initial: empty, ...more, ...merged, kind, constraints } as Valued<Value, T>;
}

export const text = <const T extends readonly Trait[]>(...traits: T) => define<string, T>('text', traits);
export const long = <const T extends readonly Trait[]>(...traits: T) => define<Long, T>('long', traits);
export const instant = <const T extends readonly Trait[]>(...traits: T) =>
  define<number, T>('instant', traits);
export const date = <const T extends readonly Trait[]>(...traits: T) => define<number, T>('date', traits);
export const int = <const T extends readonly Trait[]>(...traits: T) => define<number, T>('int', traits);
export const double = <const T extends readonly Trait[]>(...traits: T) => define<number, T>('double', traits);
export const bool = <const T extends readonly Trait[]>(...traits: T) => define<boolean, T>('boolean', traits);
export const bytes = <const T extends readonly Trait[]>(...traits: T) =>
  define<Uint8Array, T>('bytes', traits);
export const constant = <Name extends string, const T extends readonly Trait[]>(
  enumeration: Enumeration<Name>,
  ...traits: T
) => define<Name, T>('enumeration', traits, { enumeration });
export const one = <R extends RecordBase, const T extends readonly Trait[]>(
  of: () => RecordClass<R>,
  ...traits: T
) => define<R, T>('record', traits, { of });
export const list = <R extends RecordBase, const T extends readonly Trait[]>(
  of: () => RecordClass<R>,
  ...traits: T
) => define<R[], T>('list', traits, { of });
export const set = <R extends RecordBase, const T extends readonly Trait[]>(
  of: () => RecordClass<R>,
  ...traits: T
) => define<Set<R>, T>('set', traits, { of });
export const texts = <const T extends readonly Trait[]>(...traits: T) =>
  define<(string | null)[], T>('list', traits, { of: () => 'text' });
export const doubles = <const T extends readonly Trait[]>(...traits: T) =>
  define<(number | null)[], T>('list', traits, { of: () => 'double' });
/** A set of an enumeration's constants. */
export const constants = <Name extends string, const T extends readonly Trait[]>(
  of: Enumeration<Name>,
  ...traits: T
) => define<Set<Name>, T>('set', traits, { of: () => of });

// The type of their values has to be named, so the traits can't be told from the arguments.
export const any = <Value>(...traits: Trait[]): FieldDefinition<Value | null> =>
  define<Value, Trait[]>('any', traits);
export const map = <Value>(...traits: Trait[]): FieldDefinition<Map<string, Value> | null> =>
  define<Map<string, Value>, Trait[]>('map', traits);
export const setOfAny = <Value>(...traits: Trait[]): FieldDefinition<Set<Value> | null> =>
  define<Set<Value>, Trait[]>('set', traits, { of: () => 'any' });

/** Fields that say something only together, but for those that say otherwise. */
export const together = <D extends Record<string, FieldDefinition>>(whole: string, fields: D) =>
  Object.fromEntries(Object.entries(fields).map(([name, field]) => [name, { partOf: whole, ...field }])) as {
    [K in keyof D]: D[K] & Belonging;
  };

interface Definitions {
  readonly [name: string]: FieldDefinition;
  /** A unit, a zone, a country or half a position says nothing by itself. */
  readonly [name: `${string}${'nits' | 'zone' | 'ountry' | 'atitude' | 'ongitude'}`]: FieldDefinition &
    Belonging;
}
type Values<D extends Definitions> = { -readonly [K in keyof D]: D[K]['initial'] };

/** What every record can do; what it holds comes from its field list. */
export class RecordBase {
  /** The name by which store and server know the type. */
  static readonly type: string = '';
  /** The record that it derives from. */
  static readonly base: RecordClass | null = null;
  /** Own fields in the order in which they travel, then those of the base record. */
  static readonly fields: readonly Field[] = [];
  static readonly ownFields: readonly Field[] = [];
  /** The field under which the store keeps the record; a type without one only travels. */
  static readonly identifier: Field | null = null;
  /** What a new record holds, and the fields whose value is made for each. */
  static readonly blank: Readonly<Record<string, unknown>> = {};
  static readonly madeForEach: readonly Field[] = [];

  constructor(values?: object) {
    const { blank, madeForEach } = new.target as typeof RecordBase;
    const record = Object.setPrototypeOf({ ...blank }, new.target.prototype);
    for (const { name, makeInitial } of madeForEach) record[name] = makeInitial?.();
    // biome-ignore lint/correctness/noConstructorReturn: phones copy one object several times faster than they fill a new one field by field
    return values ? Object.assign(record, values) : record;
  }

  /** A full copy; its collections are new, their elements shared. */
  copy(): this {
    const copy = new (classOf(this))(this) as this & Record<string, unknown>;
    for (const { name, kind } of classOf(this).fields) {
      if (kind === 'list' || kind === 'set') Object.assign(copy, { [name]: copyCollection(copy[name]) });
    }
    const origin = originOf(this);
    if (origin) setOrigin(copy, origin);
    return copy;
  }

  /** Gives another record of the type all that this one holds, except what is `notCopied`. */
  copyTo(target: this): this {
    const copy = this.copy() as this & Record<string, unknown>;
    const fields = classOf(this).fields.filter((field) => !field.notCopied);
    return Object.assign(target, Object.fromEntries(fields.map(({ name }) => [name, copy[name]])));
  }

  /** What messages and logs call the record: its display text or, without one, type and key. */
  toString(): string {
    const { identifier } = classOf(this);
    const name = simpleName(this);
    return identifier ? `${name} ${Reflect.get(this, identifier.name)}` : name;
  }
}

const origins = new WeakMap<RecordBase, object>();
/** What the store held of a record when this copy of it was made, directly or by way of other copies. A new one has none. */
export const originOf = (record: RecordBase) => origins.get(record) ?? null;
export const setOrigin = (record: RecordBase, stored: object) => void origins.set(record, stored);

function copyCollection(value: unknown): unknown {
  if (Array.isArray(value)) return [...value];
  return value instanceof Set ? new Set(value) : value;
}

/** What the class of a record says of its type: the static members of `RecordBase`. */
type RecordType = Pick<typeof RecordBase, Exclude<keyof typeof RecordBase, 'prototype'>>;
/** The class of one type of record. */
export interface RecordClass<R extends RecordBase = RecordBase> extends RecordType {
  new (values?: object): R;
  readonly prototype: R;
}
/** What `record` makes: a base that knows the names and types of the values. */
interface MadeClass<V, Base> extends RecordType {
  new (values?: Partial<V>): V & Base;
}
/** A record that store and server tell from others of its type by a number. */
export type StoredRecord = RecordBase & { id: Long | null };

type ValuesOf<C> = C extends new (values?: infer V) => unknown ? NonNullable<V> : never;

/** The base class of a record type, made from its one list of fields. */
export function record<D extends Definitions>(type: string, definitions: D): MadeClass<Values<D>, RecordBase>;
export function record<D extends Definitions, Base extends RecordClass>(
  type: string,
  definitions: D,
  base: Base,
): MadeClass<Values<D> & ValuesOf<Base>, InstanceType<Base>>;
export function record(type: string, definitions: Definitions, base: RecordClass = RecordBase) {
  const ownFields = Object.entries(definitions).map(([name, definition]): Field => {
    const { storedAs, sentAs, notStored, notSent } = definition;
    return {
      ...definition,
      name,
      storeName: notStored ? null : (storedAs ?? name),
      wireName: notSent ? null : (sentAs ?? storedAs ?? name),
    };
  });
  const fields = [...ownFields, ...base.fields];
  const held = fields.filter((field) => !field.computed);
  const recordClass = class extends base {
    static override readonly type = type;
    static override readonly base = base === RecordBase ? null : base;
    static override readonly ownFields = ownFields;
    static override readonly fields = fields;
    static override readonly identifier =
      fields.find((field) => field.identifier) ?? fields.find((field) => field.name === 'id') ?? null;
    static override readonly blank = Object.fromEntries(held.map(({ name, initial }) => [name, initial]));
    static override readonly madeForEach = fields.filter((field) => field.makeInitial);
  };
  for (const { name, computed } of ownFields) {
    if (!computed) continue;
    Object.defineProperty(recordClass.prototype, name, {
      get() {
        return computed(this);
      },
      set() {},
    });
  }
  return recordClass;
}

/** "DriverLog" for a type or record of "com.kovrelin.transportation.assets.data.log.DriverLog". */
export function simpleName(of: string | RecordClass | RecordBase): string {
  const type = typeof of === 'string' ? of : typeof of === 'function' ? of.type : typeOf(of);
  return type.slice(type.lastIndexOf('.') + 1);
}

export const classOf = <R extends RecordBase>(record: R) => record.constructor as RecordClass<R>;
export const typeOf = (record: RecordBase) => classOf(record).type;
/** What a record holds, by the names of its fields. */
export const valuesOf = (record: RecordBase) => record as RecordBase & Record<string, unknown>;
