import type { DriverTrip } from '../../records/index.ts';
import { formatInZone } from '../../time/formats.ts';
import type { AppServices } from '../../ui/AppServices.ts';
import type { DateTimePickerTextBox } from '../../ui/fields/datePickers.ts';
import type { ValidationPanel } from '../../ui/fields/ValidationPanel.ts';

/** Tells the driver of a trip that would end before it starts. One that is under way has no end yet. */
export function refuseTimes(
  { endTime, startTime }: DriverTrip,
  dates: AppServices['dates'],
  field: DateTimePickerTextBox,
  panel: ValidationPanel,
): void {
  if (startTime === null || endTime === null || startTime < endTime) return;
  const start = formatInZone('MMM Do, HH:mm a', startTime, dates.getTerminalTimeZone());
  panel.addMessage(`End date must be after ${start}`, field);
}
