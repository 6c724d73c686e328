import { DutyStatusLogEvent, type RecordBase, type StoredRecord, simpleName } from '../../records/index.ts';
import type { Field } from '../fields/Field.ts';
import { noteForCamera } from '../records/photographed.ts';
import { type Binding, bind } from './binding.ts';
import { FormPage, type FormView } from './FormPage.ts';
import { refreshOnChange } from './refreshOnChange.ts';

/** A form whose rows show a record of that type by themselves. */
export type RecordView<T extends RecordBase> = FormView & {
  readonly show: (form: Binding<T>) => void;
  readonly time?: Field<unknown>;
};

const namesOf = <T extends object>(values: Partial<T>) => Object.keys(values) as Extract<keyof T, string>[];

/**
 * The form of one record. It edits a copy, and what the driver leaves alone stays as it was stored. A page says which
 * record that is, which fields show it and which are checked.
 */
export abstract class RecordPage<T extends StoredRecord> extends FormPage {
  protected abstract override readonly view: RecordView<T>;
  /** Checked on "Done", in the order of their messages. */
  protected readonly checked: readonly Field<unknown>[] = [];
  /** The record under edit, and the fields that show it. */
  protected form!: Binding<T>;

  /** A copy of the record that the opener selected, or a new one. */
  protected abstract open(): T;

  /** What can be guessed of a new record that is of this time. */
  protected propose(_record: T): Partial<T> {
    return {};
  }

  /** What the form needs besides its fields, which show the record by then. */
  protected fill(_record: T): void {}

  override shown(): void {
    super.shown();
    const record = this.open();
    const isNew = record.id === null;
    const proposed = isNew ? this.propose(record) : {};
    for (const name of namesOf(proposed)) record[name] ??= proposed[name] as T[typeof name];
    this.form = bind(record);
    this.view.show(this.form);
    this.fill(record);
    noteForCamera(this.app, this.owner, record, this.view);
    if (!isNew) return;
    this.form.readFields();
    const proposeAnew = () => this.#proposeAnew(proposed);
    this.view.time?.onChange(proposeAnew);
    // A phone that was just taken out hears of the last drive a moment later.
    refreshOnChange(this.app.events, this.owner, { types: [DutyStatusLogEvent], delay: 100 }, proposeAnew);
  }

  /** What was proposed goes with the time that the driver changes, and with his log. What he has entered stays. */
  #proposeAnew(proposed: Partial<T>): void {
    const { record } = this.form;
    // Once it is stored, it stays as the driver has left it.
    if (record.id !== null) return;
    const next = this.propose(record);
    for (const name of namesOf(next)) {
      if (record[name] === proposed[name]) this.form.set(name, next[name] as T[typeof name]);
    }
    Object.assign(proposed, next);
  }

  protected check(): boolean | Promise<boolean> {
    return this.checkFields(this.form.record, this.checked);
  }

  protected override get subject(): string {
    return simpleName(this.form.record);
  }

  protected store(): void | Promise<void> {
    // A new record has its id once it is stored: whatever fails afterwards, the next "Done" adds no second one.
    this.app.cache.save(this.form.record);
  }
}
