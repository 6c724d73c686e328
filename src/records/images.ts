import { notNull } from './constraints.ts';
import { bool, identifier, initially, instant, long, record, text } from './record.ts';

/** A record's photo as the server keeps it; the record holds its `recordId`. */
export class RecordImage extends record('com.kovrelin.transportation.assets.data.RecordImage', {
  id: long(),
  recordId: text(notNull()),
  time: instant(notNull()),
  accountId: text(notNull()),
  image: text(notNull()),
}) {}

/** A photo taken on this phone, and whether the server has it. */
export class LocalImage extends record('com.kovrelin.transportation.driver.client.LocalImage', {
  recordId: text(identifier),
  savedRemote: bool(initially(false)),
  dateStored: instant(),
}) {}
