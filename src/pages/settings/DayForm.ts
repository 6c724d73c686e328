import { dateInZone } from '../../time/zones.ts';
import type { DatePickerTextBox } from '../../ui/fields/datePickers.ts';
import { FormPage, type FormView } from '../../ui/forms/FormPage.ts';

/** Asks for the day on which something begins or ends. A day stands for its start at the home terminal. */
export abstract class DayForm extends FormPage {
  override readonly header = { title: 'Account', done: null };
  protected abstract override readonly view: FormView & { readonly date: DatePickerTextBox };
  protected abstract readonly texts: { readonly noDate: string; readonly failed: string };

  protected abstract storeDay(start: number, zone: string): void;

  /** Today, unless a day is known already. */
  protected get known(): number | null {
    return null;
  }

  override shown(): void {
    super.shown();
    const { clock, dates } = this.app;
    this.view.date.value = dateInZone(this.known ?? clock.now(), dates.getTerminalTimeZone());
  }

  protected check(): boolean {
    const { date, validationPanel } = this.view;
    if (date.value !== null) return true;
    validationPanel.addMessage(this.texts.noDate, date);
    return false;
  }

  protected store(): void {
    const zone = this.app.dates.getTerminalTimeZone();
    const start = this.view.date.getDate(zone);
    if (start !== null) this.storeDay(start, zone);
  }

  protected override reportFailure(error: unknown): void {
    const { failed } = this.texts;
    const { message } = error as Error;
    console.error(`${failed} [${message}]`, error);
    this.view.validationPanel.addMessage(`${failed}: ${message}`);
  }
}
