import { classOf, type RecordBase } from '../../records/record.ts';
import type { Field } from '../fields/Field.ts';

/** What a binding uses of a field. */
type Shown<T> = Pick<Field<T>, 'value' | 'onChange'>;
type Name<T> = Extract<keyof T, string>;
type Listener<T> = (name: Name<T>, value: unknown, old: unknown) => void;

/** The form of whatever record: for fields that are told the name of what they show. */
export interface AnyForm {
  readonly record: RecordBase;
  get(name: string): unknown;
  attach(view: Readonly<Record<string, Shown<unknown>>>): unknown;
  refresh(): void;
}

/** Keeps a record and the form that shows it the same. The record is the page's own: a copy, or a new one. */
export class Binding<T extends RecordBase> {
  readonly #fields = new Map<Name<T>, Shown<unknown>>();
  readonly #listeners: Listener<T>[] = [];
  /** What was last shown and told of each property. */
  readonly #known = new Map<Name<T>, unknown>();

  constructor(readonly record: T) {
    for (const name of this.#properties) this.#known.set(name, record[name]);
  }

  /**
   * Shows these properties, or all that the view has, in its fields of the same name, and takes over what the driver
   * changes there.
   */
  attach<K extends Name<T>>(view: { readonly [P in K]: Shown<T[P]> }, ...names: K[]): this {
    for (const name of names.length > 0 ? names : (Object.keys(view) as K[])) {
      const field = view[name] as Shown<unknown>;
      field.value = this.get(name);
      this.#fields.set(name, field);
      field.onChange(() => this.#change(name, field.value as T[K]));
    }
    return this;
  }

  /** Any property that forms know, the computed ones included. */
  get<K extends Name<T>>(name: K): T[K] {
    if (!this.#isProperty(name) && !this.#isComputed(name)) throw noSuchProperty(name);
    return this.record[name];
  }

  set<K extends Name<T>>(name: K, value: T[K]): void {
    if (!this.#isProperty(name)) throw noSuchProperty(name);
    const field = this.#fields.get(name);
    if (field) field.value = value;
    this.#change(name, value);
  }

  /** Hears of every change, whoever makes it. */
  onChange(listener: Listener<T>): void {
    this.#listeners.push(listener);
  }

  /** Shows and tells what others changed in the record, and what is computed from it. */
  refresh(): void {
    for (const [name, field] of this.#fields) {
      if (this.#isComputed(name)) field.value = this.record[name];
    }
    for (const name of this.#properties) {
      const value = this.record[name];
      if (value === this.#known.get(name)) continue;
      const field = this.#fields.get(name);
      if (field) field.value = value;
      this.#tell(name, value);
    }
  }

  /** Takes over what the fields show: a new record has an empty text or a "no" where it had nothing. */
  readFields(): void {
    for (const [name, field] of this.#fields) {
      if (!this.#isComputed(name)) this.#change(name, field.value as T[Name<T>]);
    }
  }

  #change<K extends Name<T>>(name: K, value: T[K]): void {
    this.record[name] = value;
    this.#tell(name, value);
  }

  /** The new value is the known one before the first listener hears of it: he may set the property again. */
  #tell(name: Name<T>, value: unknown): void {
    const old = this.#known.get(name);
    this.#known.set(name, value);
    if (old !== value) for (const listener of this.#listeners) listener(name, value, old);
  }

  get #properties(): Name<T>[] {
    return classOf(this.record).fields.flatMap(({ name, hidden }) => (hidden ? [] : [name as Name<T>]));
  }
  #isProperty(name: Name<T>): boolean {
    return this.#known.has(name);
  }
  /** Getters of the record's class: they can be shown, not set. */
  #isComputed(name: Name<T>): boolean {
    return (
      !Object.hasOwn(this.record, name) && name in this.record && typeof this.record[name] !== 'function'
    );
  }
}

const noSuchProperty = (name: string) => new Error(`No such property: ${name}`);

export const bind = <T extends RecordBase>(record: T) => new Binding(record);
