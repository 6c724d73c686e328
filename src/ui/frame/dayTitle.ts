import { formatInZone } from '../../time/formats.ts';
import type { AppServices } from '../AppServices.ts';

/** The selected log day: "Wed Jan 1". */
export const dayTitle = (dates: AppServices['dates']): string =>
  formatInZone('ddd MMM D', dates.selectedDayStart(), dates.getTerminalTimeZone());
