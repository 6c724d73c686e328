import { enumeration } from './enumeration.ts';
import {
  computed,
  constant,
  date,
  goesWith,
  identifier,
  initially,
  instant,
  int,
  notSent,
  record,
  sentAs,
  text,
} from './record.ts';

/** How the exchange of one record type with the server went; it stays on the phone. */
export class SyncLog extends record('com.kovrelin.transportation.driver.client.sync.SyncLog', {
  failureCount: int(notSent, initially(0)),
  entityType: text(identifier, notSent),
  lastSyncAttempt: instant(notSent, initially(0)),
  lastSyncSuccess: instant(notSent, initially(0)),
}) {}

const ChangeType = enumeration('com.corvalt.persistence.ChangeType', 'Insert', 'Update', 'Delete');

/** Who changed which record on the server, to which version and why. */
export class AuditLogEntryStringId extends record('com.corvalt.persistence.jpa.AuditLogEntryStringId', {
  id: text(
    notSent,
    computed((entry) => `${entry.persistableType}${entry.persistableUuid}${entry.newVersion}`),
  ),
  persistableUuid: text(sentAs('persistableId')),
  persistableType: text(),
  newVersion: int(),
  changedBy: text(),
  reasonCode: text(),
  comments: text(),
  changeDate: date(),
  changeTimezone: text(goesWith('changeDate')),
  changeType: constant(ChangeType),
}) {}
