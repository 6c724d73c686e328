import scissors from '@tabler/icons/outline/scissors.svg?raw';
import { dateBox } from '../../ui/fields/datePickers.ts';
import { formOf, heading, row, validation, wideButton } from '../../ui/forms/formOf.ts';
import { registerIcons } from '../../ui/icons.ts';
import { DayForm } from './DayForm.ts';

registerIcons({ scissors });

/** Ends the driver's work for a carrier. */
export class TerminateDriverTerminalPage extends DayForm {
  protected readonly view = formOf(this.owner, 'content', {
    title: heading('Terminate Carrier Association'),
    date: row('Termination Date:', dateBox),
    ...validation,
    terminateButton: wideButton('Terminate Association', 'scissors', () => this.onDone()),
  });
  protected readonly texts = {
    noDate: 'Termination date is required',
    failed: 'Failed to terminate carrier',
  };

  protected override get known(): number | null {
    return this.app.selected.get('DriverTerminal')?.dateTerminated ?? null;
  }

  protected storeDay(dateTerminated: number): void {
    const { cache, selected } = this.app;
    const selectedLink = selected.get('DriverTerminal');
    const link = selectedLink && cache.findCached(selectedLink);
    if (link) cache.update(Object.assign(link.copy(), { dateTerminated }));
  }
}
