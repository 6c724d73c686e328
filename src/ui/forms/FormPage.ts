import type { RecordBase } from '../../records/record.ts';
import { Field } from '../fields/Field.ts';
import type { LoadingMessage } from '../fields/LoadingMessage.ts';
import type { ValidationPanel } from '../fields/ValidationPanel.ts';
import { Page } from '../Page.ts';
import { scrollTop } from '../shell/PageShell.ts';
import { toastErrorTitled } from '../shell/toasts.ts';

// biome-ignore lint/suspicious/noConfusingVoidType: most forms store all or throw, and answer nothing.
type StoreResult = void | false;

/** What every form has besides its own fields. */
export interface FormView {
  readonly element: HTMLElement;
  /** A form without it tells of a failure by toast alone. */
  readonly savingMessage?: LoadingMessage;
  readonly validationPanel: ValidationPanel;
}

/**
 * A form: "Done" checks it, stores it and leaves it, once. What is wrong stands below the form, which keeps the
 * driver's entries until they are stored.
 */
export abstract class FormPage extends Page {
  protected abstract override readonly view: FormView;
  #isBusy = false;
  #isStored = false;

  /** Whether the entries can be stored, with a message for each that can't. May ask the driver, too. */
  protected abstract check(): boolean | Promise<boolean>;
  /**
   * Puts the entries into the cache. Only a failure in here reads as "not saved". The answer `false` keeps the form
   * open, because the driver has to see to the rest of them.
   */
  protected abstract store(): StoreResult | Promise<StoreResult>;
  /** What follows once the entries are stored: as a rule, the way back. */
  protected leave(): void {
    this.app.history.back();
  }

  override shown(): void {
    scrollTop();
  }

  /**
   * Holds the record against its constraints, field by field in this order, and every number against being one. What is
   * none is missing in the record, but the driver did enter something.
   */
  protected checkFields(record: RecordBase, fields: readonly Field<unknown>[]): boolean {
    const { validationPanel } = this.view;
    const problems = new Map<Field<unknown>, string>();
    for (const field of this.#fields) {
      if (!field.hidden && field.problem !== null) problems.set(field, field.problem);
    }
    const read = fields.filter((field) => !problems.has(field));
    validationPanel.validate(record, read);
    for (const [field, problem] of problems) validationPanel.addMessage(problem, field);
    return validationPanel.isEmpty;
  }

  get #fields(): Field<unknown>[] {
    return Object.values(this.view).filter((widget) => widget instanceof Field);
  }

  protected override async onDone(): Promise<void> {
    // Another "Done" would store the entries twice, whatever becomes of the way back.
    if (this.#isBusy || this.#isStored) return;
    this.#isBusy = true;
    this.#isStored = await this.#save();
    this.#isBusy = false;
    if (this.#isStored && !this.owner.gone) this.leave();
  }

  async #save(): Promise<boolean> {
    const { savingMessage, validationPanel } = this.view;
    validationPanel.clear();
    savingMessage?.hide();
    try {
      await Promise.all(this.#fields.map(({ arrival }) => arrival));
      if (!(await this.check()) || this.owner.gone) return false;
      savingMessage?.show('Saving...');
      // Lets the driver see it before the store is at work.
      await new Promise((painted) => setTimeout(painted));
      if ((await this.store()) === false) {
        savingMessage?.hide();
        return false;
      }
    } catch (error) {
      this.reportFailure(error);
      return false;
    }
    savingMessage?.show('Finished!');
    return true;
  }

  /** What the log calls the entries. */
  protected get subject(): string {
    return 'form';
  }

  /** Tells the driver that the entries are not stored. */
  protected reportFailure(error: unknown): void {
    console.error(`Failed to save [${this.subject}]`, error);
    this.view.savingMessage?.showError('Error: data not saved.');
    const reason = error instanceof Error ? error.message : String(error);
    toastErrorTitled('Save error!', `Error while saving record [${reason}].`);
  }
}
