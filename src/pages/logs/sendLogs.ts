import type { DriverTerminal } from '../../records/index.ts';
import { endOfDate, startOfDate } from '../../time/zones.ts';
import type { AppServices } from '../../ui/AppServices.ts';

/** The driver's carriers during any of the days that are to be sent. */
export function terminalsOfRange({ cache, dates, sendLogParameters }: AppServices): DriverTerminal[] {
  const { startDate, endDate } = sendLogParameters;
  if (startDate === null || endDate === null) return [];
  const zone = dates.getTerminalTimeZone();
  return cache.driverTerminalsInRange(startOfDate(startDate, zone), endOfDate(endDate, zone));
}

/** Prepares the selected day and the week before it to be sent, and lets the driver of several carriers choose one. */
export function sendLogs(app: AppServices): void {
  const { dates, history, sendLogParameters } = app;
  const endDate = dates.getSelectedDay();
  const aWeekBefore = endDate.subtract({ days: 7 });
  const firstDay = dates.firstAllowedDay();
  const startDate = Temporal.PlainDate.compare(aWeekBefore, firstDay) < 0 ? firstDay : aWeekBefore;
  Object.assign(sendLogParameters, { startDate, endDate, rangeLocked: false, format: null });
  const terminals = terminalsOfRange(app);
  sendLogParameters.terminal = terminals.at(-1) ?? null;
  history.goTo(terminals.length < 2 ? 'EmailFaxPage' : 'DriverTerminalsPage');
}
