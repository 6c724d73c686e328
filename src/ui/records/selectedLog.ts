import type { DriverLog } from '../../records/index.ts';
import type { AppServices } from '../AppServices.ts';

/** The log of the selected day. A signed one keeps the clock on which it was signed, and all that is shown goes by that. */
export const selectedLog = ({ dates, driverLogs }: Pick<AppServices, 'dates' | 'driverLogs'>): DriverLog =>
  driverLogs.getOrCreateLog(dates.selectedDayStart(), dates.getTerminalTimeZone());
