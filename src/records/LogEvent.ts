import { notNull } from './constraints.ts';
import { bool, goesWith, initially, instant, int, long, record, text } from './record.ts';

/** Something that happened to one driver at one instant; the base of all a day's log is made of. */
export class LogEvent extends record('com.kovrelin.transportation.assets.data.log.LogEvent', {
  id: long(),
  uuid: text(),
  assetUuid: text(notNull()),
  timezone: text(goesWith('time'), notNull('Timezone is required.')),
  time: instant(notNull('Time is required.')),
  lastModified: instant(),
  comments: text(),
  version: int(initially(0)),
  deleted: bool(initially(false)),
}) {}
