import scissors from '@tabler/icons/outline/scissors.svg?raw';
import { onTap, Template } from '../../ui/binder.ts';
import { dateBox } from '../../ui/fields/datePickers.ts';
import { validationPanel } from '../../ui/fields/ValidationPanel.ts';
import { registerIcons } from '../../ui/icons.ts';
import { DayForm } from './DayForm.ts';
import html from './TerminateDriverTerminalPage.html?raw';

registerIcons({ scissors });

const template = new Template('TerminateDriverTerminalPage', html);

/** Ends the driver's work for a carrier. */
export class TerminateDriverTerminalPage extends DayForm {
  protected readonly view = template.bind(this.owner, {
    date: dateBox,
    validationPanel,
    terminateButton: onTap(() => this.onDone()),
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
