import { min, notNull } from './constraints.ts';
import { DutyStatus, shortStatus } from './DutyStatus.ts';
import { bool, constant, double, goesWith, initially, instant, long, place, record, text } from './record.ts';

/** A message between a driver and a manager or contact; `pending` until the server has it. */
export class MessagePost extends record('com.kovrelin.transportation.assets.data.MessagePost', {
  id: long(),
  assetUuid: text(notNull()),
  recipientUuid: text(notNull()),
  senderDisplayName: text(notNull()),
  time: instant(notNull()),
  timeViewed: instant(),
  timezone: text(goesWith('time')),
  message: text(notNull()),
  messageReplyId: long(),
  pending: bool(initially(false)),
}) {}

/** An entry of a driver's contact list; `requested` says which of the two asked for it. */
export class DriverContact extends record('com.kovrelin.transportation.assets.data.DriverContact', {
  id: long(),
  driverUuid: text(notNull()),
  accountId: text(notNull()),
  contactUuid: text(notNull()),
  contactAccountId: text(notNull()),
  contactName: text(notNull()),
  dateAdded: instant(),
  requested: bool(initially(false)),
  accepted: bool(initially(false)),
}) {}

/** Something the server noticed and offers to the driver's log. */
export class Notification extends record('com.kovrelin.transportation.assets.data.Notification', {
  id: long(),
  timezone: text(goesWith('time'), notNull('Timezone is required.')),
  time: instant(notNull('Time is required.')),
}) {}

export class DutyStatusNotification extends record(
  'com.kovrelin.transportation.assets.data.DutyStatusNotification',
  {
    status: constant(DutyStatus, notNull('Duty status is required.'), initially('OffDuty')),
    city: text(notNull('City is required.')),
    state: text(notNull('State is required.')),
    odometer: double(notNull('Odometer is required.')),
    latitude: double(place),
    longitude: double(place),
    odometerUnits: text(goesWith('odometer')),
    resetBreak: bool(),
    position: text(),
  },
  Notification,
) {
  get shortStatus() {
    return shortStatus(this.status);
  }
}

export class StateLineNotification extends record(
  'com.kovrelin.transportation.assets.data.StateLineNotification',
  {
    odometer: double(min(0, 'A valid number must be entered'), notNull('Odometer is required.')),
    stateEntering: text(notNull('State entering is required.')),
    stateExiting: text(notNull('State exiting is required.')),
    odometerUnits: text(goesWith('odometer')),
    latitude: double(place),
    longitude: double(place),
  },
  Notification,
) {
  override toString() {
    return `STATE LINE ${this.stateExiting} into ${this.stateEntering}`;
  }
}
