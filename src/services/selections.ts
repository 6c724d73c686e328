import type { DayEdits } from '../graph/DayEdits.ts';
import type {
  Address,
  CargoManifest,
  Carrier,
  Driver,
  DriverCargoManifest,
  DriverContact,
  DriverRegistration,
  DriverTerminal,
  DriverTrip,
  DriverVehicle,
  RecordClass,
  Terminal,
  Vehicle,
  VehicleEventType,
  VehicleType,
} from '../records/index.ts';
import {
  type DutyStatusLogEvent,
  type LogEvent,
  latestFirst,
  Manager,
  periodOfRecord,
} from '../records/index.ts';
import type { LogCache } from './cache/LogCache.ts';
import type { DateManager } from './hours/DateManager.ts';

// What a page leaves for the next one: pages are made anew at each visit and take nothing else along. A record is the
// cache's own, so that whoever comes back to it finds it as it is by then; forms edit a copy.

/** Why a form or sheet was opened; it decides what is offered there. */
export type ActionType = 'WhatsNext' | 'History' | 'All';

interface Selection {
  ActionType: ActionType;
  CargoManifest: CargoManifest;
  Driver: Driver;
  DriverCargoManifest: DriverCargoManifest;
  DriverTerminal: DriverTerminal;
  DriverRegistration: DriverRegistration;
  DriverTrip: DriverTrip;
  DriverVehicle: DriverVehicle;
  Terminal: Terminal;
  Vehicle: Vehicle;
  VehicleEventType: VehicleEventType;
  VehicleType: VehicleType;
  // The three places for which the address form is opened.
  PickupAddress: Address;
  DeliveryAddress: Address;
  DestinationAddress: Address;
}

export class Selected {
  #selection: Partial<Selection> = {};

  get<Name extends keyof Selection>(name: Name): Selection[Name] | null {
    return this.#selection[name] ?? null;
  }
  put<Name extends keyof Selection>(name: Name, value: Selection[Name] | null): void {
    this.#selection = { ...this.#selection, [name]: value };
  }
  clear(): void {
    this.#selection = {};
  }
}

/** The log event that a form is to edit, for each kind; none for a new one. */
export class SelectedLogEvents {
  readonly #events = new Map<RecordClass<LogEvent>, LogEvent | null>();
  /** Who signs the inspection. */
  signatureType: 'DriverSignature' | 'MechanicSignature' | 'DriverApprovalSignature' | null = null;

  get<E extends LogEvent>(type: RecordClass<E>): E | null {
    return (this.#events.get(type) as E | null | undefined) ?? null;
  }
  put<E extends LogEvent>(type: RecordClass<E>, event: E | null): void {
    this.#events.set(type, event);
  }
  clear(): void {
    this.#events.clear();
    this.signatureType = null;
  }
}

/** The changes of duty status of the range that was shown last, in time order. */
export class SelectedDutyStatusEvents {
  #events: readonly DutyStatusLogEvent[] | null = null;
  /** The corrections on their graph that wait while the driver is at the records of one of them. */
  edits: DayEdits | null = null;

  get events(): readonly DutyStatusLogEvent[] | null {
    return this.#events;
  }
  setEvents(events: readonly DutyStatusLogEvent[]): void {
    this.#events = events.toSorted((a, b) => latestFirst(b, a));
    this.edits = null;
  }
  clear(): void {
    this.#events = null;
    this.edits = null;
  }
}

/** The change of duty status to show or edit; none for a new one. */
export class SelectedDutyStatusEvent {
  #selected: DutyStatusLogEvent | null = null;

  constructor(
    private readonly shown: SelectedDutyStatusEvents,
    private readonly cache: Pick<LogCache, 'nonDutyEventsInRange'>,
    private readonly dates: Pick<DateManager, 'selectedDayEnd'>,
  ) {}

  getSelected(): DutyStatusLogEvent | null {
    return this.#selected;
  }
  setSelected(event: DutyStatusLogEvent | null): void {
    this.#selected = event;
  }
  clear(): void {
    this.#selected = null;
  }

  /** The event as it was shown last. */
  findInEvents(event: DutyStatusLogEvent): DutyStatusLogEvent | null {
    return this.shown.events?.find(({ id }) => id !== null && id === event.id) ?? null;
  }

  /** What stands under the selected status as it is in the form; null when that isn't known. */
  recordsOfSelected(): LogEvent[] | null {
    const { events } = this.shown;
    if (!events) return null;
    const selected = this.#selected;
    const found = selected && this.findInEvents(selected);
    if (!found) {
      console.error('Could not find selected duty status event, child events will not be shown!');
      return null;
    }
    const changes = events.map((event) => (event === found ? selected : event));
    changes.sort((a, b) => latestFirst(b, a));
    const records = this.cache.nonDutyEventsInRange(0, this.dates.selectedDayEnd());
    return records.filter((record) => periodOfRecord(record, changes) === selected);
  }
}

/** The carrier that is being chosen or entered. */
export class SelectedCarrier {
  carrier: Carrier | null = null;
  /** The account page asks for a carrier as soon as it opens. */
  openCarrierChoice = false;
  /** The terminal has the carrier's own address. */
  useCarrierAddress = false;

  clear(): void {
    Object.assign(this, new SelectedCarrier());
  }
}

/** Whom the driver writes to. */
export class SelectedContact {
  contact: Manager | DriverContact | null = null;
  /** As the server last told them: the phone stores none. */
  managers: readonly Manager[] = [];

  get uuid(): string | null {
    return this.contact instanceof Manager ? this.contact.uuid : (this.contact?.contactUuid ?? null);
  }
  clear(): void {
    this.contact = null;
    this.managers = [];
  }
}

/** Which logs are to be sent, and how. */
export class SendLogParameters {
  /** Null: for all carriers. */
  terminal: DriverTerminal | null = null;
  startDate: Temporal.PlainDate | null = null;
  endDate: Temporal.PlainDate | null = null;
  /** The driver can't choose other days. */
  rangeLocked = false;
  /** Of the sheets. */
  format: string | null = null;

  clear(): void {
    Object.assign(this, new SendLogParameters());
  }
}
