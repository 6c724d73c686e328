import { notNull } from './constraints.ts';
import { DutyStatus, longStatus, shortStatus } from './DutyStatus.ts';
import { LogEvent } from './LogEvent.ts';
import { bool, constant, double, hidden, initially, int, notCopied, record, text } from './record.ts';

/** A change of duty status: what the rules judge, the graph draws and an officer reads. */
export class DutyStatusLogEvent extends record(
  'com.kovrelin.transportation.assets.data.log.DutyStatusLogEvent',
  {
    status: constant(DutyStatus, notNull('Duty status is required.'), initially('OffDuty')),
    city: text(notNull('City is required.')),
    state: text(notNull('State is required.')),
    odometer: double(),
    country: text(),
    latitude: double(),
    longitude: double(),
    odometerUnits: text(notNull('Odometer units are required.')),
    resetBreak: bool(),
    atHome: bool(),
    personalConveyance: bool(),
    position: text(),
    distance: double(),
    distanceUnits: text(),
    direction: text(),
    // The elements of an engine device's own record: carried as they are.
    sequenceNumber: int(),
    recordStatus: int(),
    origin: int(),
    type: int(),
    code: int(),
    engineHours: int(hidden, notCopied),
    distanceSinceLast: int(),
    malfunction: bool(),
    dataDiagnosticEvent: bool(),
  },
  LogEvent,
) {
  get shortStatus() {
    return shortStatus(this.status);
  }
  get longStatus() {
    return longStatus(this.status);
  }
}
