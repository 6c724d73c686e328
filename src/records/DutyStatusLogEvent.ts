import { notNull } from './constraints.ts';
import { DutyStatus, longStatus, shortStatus } from './DutyStatus.ts';
import { LogEvent } from './LogEvent.ts';
import {
  bool,
  constant,
  double,
  goesWith,
  hidden,
  initially,
  int,
  notCopied,
  place,
  record,
  text,
} from './record.ts';

/** A change of duty status: what the rules judge, the graph draws and an officer reads. */
export class DutyStatusLogEvent extends record(
  'com.kovrelin.transportation.assets.data.log.DutyStatusLogEvent',
  {
    status: constant(DutyStatus, notNull('Duty status is required.'), initially('OffDuty')),
    city: text(place, notNull('City is required.')),
    state: text(place, notNull('State is required.')),
    odometer: double(),
    country: text(goesWith('place')),
    latitude: double(place),
    longitude: double(place),
    odometerUnits: text(goesWith('odometer'), notNull('Odometer units are required.')),
    resetBreak: bool(),
    atHome: bool(),
    personalConveyance: bool(),
    position: text(place),
    distance: double(place),
    distanceUnits: text(place),
    direction: text(place),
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
