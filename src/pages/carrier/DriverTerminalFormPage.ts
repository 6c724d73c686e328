import { DriverTerminal } from '../../records/index.ts';
import { formatInZone } from '../../time/formats.ts';
import { dateBox } from '../../ui/fields/datePickers.ts';
import { textBox } from '../../ui/fields/textBoxes.ts';
import { FormPage } from '../../ui/forms/FormPage.ts';
import { formOf, row } from '../../ui/forms/formOf.ts';
import { alert } from '../../ui/shell/popups.ts';

/** Assigns the driver to a known terminal of the selected carrier. */
export class DriverTerminalFormPage extends FormPage {
  override readonly header = { title: 'Assign Carrier' };
  protected readonly view = formOf(this.owner, 'driverTerminalFormContent', {
    driverId: row('Driver Id:', textBox),
    dateHired: row('Date Hired:', dateBox),
  });

  /** A driver comes back to a carrier only after he has left it. */
  protected check(): boolean {
    const { account, daos, dates, selectedCarrier } = this.app;
    const { dateHired, savingMessage, validationPanel } = this.view;
    const hired = this.#hired;
    if (hired === null) {
      validationPanel.addMessage('Date hired is required.', dateHired);
      return false;
    }
    const earlier = daos.DriverTerminal.findByDriverUuidAndCarrierUuid(
      account.driverUuid(),
      selectedCarrier.carrier?.uuid ?? null,
    );
    if (!earlier) return true;
    const { dateCreated, dateTerminated } = earlier;
    if (dateTerminated === null) {
      savingMessage.showError('Error! data was not saved.');
      return false;
    }
    if (dateTerminated < hired) return true;
    const day = (instant: number | null) =>
      instant === null ? '' : formatInZone('MM/DD/YYYY', instant, dates.getTerminalTimeZone());
    const text = `This terminal was previously assigned to you between ${day(dateCreated)} and ${day(dateTerminated)}. Please pick a new hire date after ${day(dateTerminated)}`;
    alert(this.owner, 'Terminal previously assigned', text);
    return false;
  }

  protected store(): void {
    const { account, cache, selected, selectedCarrier } = this.app;
    const terminal = selected.get('Terminal');
    cache.add(
      new DriverTerminal({
        driverUuid: account.driverUuid(),
        terminalUuid: terminal?.uuid ?? null,
        carrierUuid: selectedCarrier.carrier?.uuid ?? null,
        accountId: terminal?.accountId ?? null,
        driverCarrierId: this.view.driverId.entered,
        dateCreated: this.#hired,
      }),
    );
  }

  /** The page where the choice of a carrier began. */
  protected override leave(): void {
    this.app.history.back(3);
  }

  protected override reportFailure(error: unknown): void {
    console.error('Failed to save a terminal assignment.', error);
    this.view.savingMessage.showError('Error! data was not saved.');
  }

  get #hired(): number | null {
    return this.view.dateHired.getDate(this.app.dates.getTerminalTimeZone());
  }
}
