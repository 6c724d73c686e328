import { statusBadge } from '../../graph/statusBadge.ts';
import { latestChangeTime } from '../../hos/duty.ts';
import { isReported } from '../../hos/reports.ts';
import { offsetFrom } from '../../location/distance.ts';
import {
  type Address,
  DriverCargoManifest,
  DriverTrip,
  DriverVehicle,
  DutyStatus,
  DutyStatusLogEvent,
  IdGenerator,
  isBlank,
  LogEvent,
  RegionTables,
  statusTitle,
} from '../../records/index.ts';
import { addProposed, timeOfNewStatus } from '../../services/hours/changeTimes.ts';
import { endOfDayInZone, quarterHour, shownBetween, startOfDayInZone } from '../../time/zones.ts';
import type { AppServices } from '../../ui/AppServices.ts';
import { show } from '../../ui/binder.ts';
import { addressBox } from '../../ui/fields/AddressTextBox.ts';
import { checkBox } from '../../ui/fields/CheckBox.ts';
import { listSelect, stateSelect } from '../../ui/fields/ListSelect.ts';
import { textBox } from '../../ui/fields/textBoxes.ts';
import { block, formOf, messages, result, row, wideButton } from '../../ui/forms/formOf.ts';
import { latestReading, momentOf, presentPlace } from '../../ui/forms/hereAndNow.ts';
import { RecordPage } from '../../ui/forms/RecordPage.ts';
import { refreshOnChange } from '../../ui/forms/refreshOnChange.ts';
import { timeRow } from '../../ui/forms/times.ts';
import { readingRow } from '../../ui/forms/units.ts';
import { Owner } from '../../ui/owner.ts';
import { openDestinationForm } from '../../ui/records/destination.ts';
import { nonDutyStatusComponent } from '../../ui/records/NonDutyStatusComponent.ts';
import { confirm } from '../../ui/shell/popups.ts';
import { alertOfDuplicate } from './alertOfDuplicate.ts';
import { LocationRefresh } from './LocationRefresh.ts';
import { neighbours, odometerQuestion } from './neighbours.ts';
import { PlaceEntry } from './PlaceEntry.ts';

/** One change of duty status: a new one, or a stored one with what was recorded while it lasted. */
export class DutyStatusFormPage extends RecordPage<DutyStatusLogEvent> {
  override readonly header = { title: 'Duty Status' };
  protected readonly view = formOf(this.owner, 'dutyStatusFormContent', {
    time: timeRow(this.app),
    status: row('Status', listSelect<DutyStatus>({ text: statusTitle, items: DutyStatus.names })),
    city: row(
      'City',
      addressBox(this.app.maps, '(cities)', () => this.app.location.lastLocation),
    ),
    state: row('State', stateSelect),
    odometer: readingRow('Odometer', this.app),
    comments: row('Comments', textBox),
    distanceDirection: result(),
    atHome: row('At Home?', checkBox),
    personalConveyance: row('Personal Conveyance?', checkBox),
    ...messages,
    refreshLocationButton: wideButton(''),
    nonDutyStatusContent: block(nonDutyStatusComponent(this.app)),
  });
  readonly #place = new PlaceEntry();
  readonly #badge = document.createElement('span');
  protected override readonly checked = [this.view.status, this.view.city, this.view.state];
  readonly #refresh = new LocationRefresh(this.app, this.view.refreshLocationButton, this.owner, () =>
    this.#takeLocation(),
  );
  /** Stays true when the change has been stored, a moment before the form is left. */
  #isNew = true;
  #asksForDestination = false;
  /** When a change begins that is entered now. */
  #presentTime: number | null = null;

  protected override open(): DutyStatusLogEvent {
    const { dates, selectedDutyStatusEvent } = this.app;
    const selected = selectedDutyStatusEvent.getSelected()?.copy();
    // Whoever records something from here comes back to what he has typed.
    if (selected && selected.id !== null) selectedDutyStatusEvent.setSelected(selected);
    const event = selected ?? new DutyStatusLogEvent({ timezone: dates.getTerminalTimeZone() });
    if (event.time !== null) return event;
    const dayStart = dates.selectedDayStart();
    const isPast = !selected && dayStart < dates.dayStartDaysAgo(0);
    this.#presentTime = timeOfNewStatus(this.app);
    event.time = isPast ? dayStart : Math.max(dayStart, this.#presentTime);
    return event;
  }

  /** "Add" leaves the reading to the driver, and a report has one of its own. */
  protected override propose(event: DutyStatusLogEvent): Partial<DutyStatusLogEvent> {
    if (!this.app.selectedDutyStatusEvent.getSelected() || isReported(event)) return {};
    return latestReading(this.app, momentOf(this.app, event.time ?? 0));
  }

  protected override fill(event: DutyStatusLogEvent): void {
    const { view } = this;
    this.#badge.slot = 'end';
    view.status.row.append(this.#badge);
    view.refreshLocationButton.fill = 'outline';
    view.time.limit = () => this.#limitTime(event);

    const stopWaiting = this.app.events.on(
      'AddressChanged',
      () => this.#lacksPlace() && this.#takeLocation(),
    );
    this.owner.own(stopWaiting);
    view.city.onChange(() => {
      stopWaiting();
      this.#refresh.stop();
      this.#place.enterCity(event, view.city.value);
      this.#showDistance();
    });
    view.city.onSelect((place) => (place ? this.#takePlace(place) : this.form.set('state', null)));
    view.state.onChange(() => {
      stopWaiting();
      this.#place.enterState(event, view.state.value);
    });
    view.status.onChange(() => this.#showStatus());
    this.#showDistance();

    this.#isNew = event.id === null;
    show(view.refreshLocationButton, this.#isNew);
    show(view.nonDutyStatusContent.element, !this.#isNew);
    this.#showStatus();
    const types = [LogEvent, DriverVehicle, DriverCargoManifest, DriverTrip];
    refreshOnChange(this.app.events, this.owner, { types, delay: 100 }, () => this.#showRecords());
    if (!this.#isNew) this.app.history.waitHere();
  }

  /** A stored change stays on its day, between the changes around it. */
  #limitTime(event: DutyStatusLogEvent): void {
    const { cache, clock, dates } = this.app;
    const zone = dates.getTerminalTimeZone();
    let earliest = dates.selectedDayStart();
    let latest = Math.min(dates.dayEndAfterSelected(1), latestChangeTime(clock.now()));
    if (event.id !== null && event.time !== null) {
      const { previous, next } = neighbours(cache, event);
      earliest = Math.max(startOfDayInZone(event.time, zone), previous?.time ?? 0);
      latest = Math.min(latest, endOfDayInZone(event.time, zone), next?.time ?? Number.POSITIVE_INFINITY);
    }
    // One that is stored for later can only come forward.
    Object.assign(this.view.time, shownBetween(Math.min(earliest, latest), latest, zone));
  }

  #showStatus(): void {
    const { atHome, personalConveyance, status } = this.view;
    this.#badge.replaceChildren(...(status.value ? [statusBadge(status.value)] : []));
    atHome.hidden = personalConveyance.hidden = status.value !== 'OffDuty';
    this.#showRecords();
  }

  #showRecords(): void {
    if (!this.#isNew) this.view.nonDutyStatusContent.setStatus(this.view.status.value);
  }

  #showDistance(): void {
    const { city, direction, distance, distanceUnits } = this.form.record;
    const isKnown = distance !== null && distanceUnits !== null && direction !== null;
    this.view.distanceDirection.show(
      isKnown
        ? `${Number(distance.toFixed(2))} ${distanceUnits === 'KM' ? 'km.' : 'mi.'} ${direction} of ${city ?? ''}`
        : '',
      'Dist/Direction',
    );
  }

  /** The driver picked a city of the maps service. */
  #takePlace(place: Address): void {
    const { location, settings } = this.app;
    const { record } = this.form;
    const { latitude, longitude } = place;
    this.#place.enterPlace(record, place);
    if (location.lastLocation && latitude !== null && longitude !== null) {
      Object.assign(
        record,
        offsetFrom({ latitude, longitude }, location.lastLocation, settings.distanceUnit()),
      );
    }
    this.form.refresh();
    this.#showDistance();
  }

  /** Whether the driver has said when it was. */
  #hasChosenTime(event: DutyStatusLogEvent): boolean {
    return !this.#isNew || (event.time !== this.#presentTime && !isReported(event));
  }

  /** Whether the change happens here and now. */
  #isPresent({ time }: DutyStatusLogEvent): boolean {
    return this.#isNew && Math.abs((time ?? 0) - this.app.clock.now()) <= quarterHour;
  }

  #lacksPlace(): boolean {
    const { record } = this.form;
    return this.#isPresent(record) && isBlank(record.city);
  }

  /** Nobody, and no device, has read the truck that was taken last: the first miles in it would be missing. */
  #lacksReading(event: DutyStatusLogEvent): boolean {
    const { cache } = this.app;
    const isAsked = event.status === 'Driving' && !isReported(event) && this.#isPresent(event);
    const hasReadings = cache.dutyStatusEvents().some(({ odometer }) => odometer !== null);
    const isUnread = (event.odometer ?? latestReading(this.app).odometer) === null;
    return isAsked && hasReadings && isUnread && !this.#hasEngineDevice();
  }

  /** Whether one has told of the present truck. That of another truck reads nothing here. */
  #hasEngineDevice(): boolean {
    const { cache, clock } = this.app;
    const truckAt = (time: number) => cache.powerUnitsInRange(time, time).at(-1)?.uuid;
    const present = truckAt(clock.now());
    return cache
      .dutyStatusEvents()
      .some((change) => isReported(change) && truckAt(change.time ?? 0) === present);
  }

  /** The phone knows anew where it is. */
  #takeLocation(): void {
    this.#place.enterPresent(this.form.record, presentPlace(this.app));
    this.form.refresh();
    this.#showDistance();
  }

  protected override async check(): Promise<boolean> {
    const { account, cache } = this.app;
    const { record } = this.form;
    if (isBlank(record.city)) record.city = null;
    record.country ??= RegionTables.countryOfState(record.state);
    const isComplete = this.checkFields(record, this.checked);
    const lacksReading = this.#lacksReading(record);
    if (lacksReading) this.view.validationPanel.addMessage('Odometer is required.', this.view.odometer);
    if (!isComplete || lacksReading) return false;

    const question = odometerQuestion(cache, record, account.driverUuid());
    if (question !== null && !(await confirm(this.owner, 'Odometer Error!', question))) return false;
    if (!this.#hasChosenTime(record) || !cache.isDuplicateLogEvent(record)) return true;
    await alertOfDuplicate(this.owner);
    return false;
  }

  protected override store(): void | Promise<void> {
    const { account, cache, selected } = this.app;
    const { record } = this.form;
    record.recordStatus = 1;
    record.assetUuid = account.driverUuid();
    if (record.id === null) {
      record.uuid ??= IdGenerator.newId(record.assetUuid);
      const isWork = record.status === 'Driving' || record.status === 'OnDutyNotDriving';
      const isNext = selected.get('ActionType') === 'WhatsNext';
      this.#asksForDestination = isWork && isNext && cache.currentAddress() === null;
    }
    if (this.#hasChosenTime(record)) return super.store();
    addProposed(cache, record);
  }

  protected override leave(): void {
    super.leave();
    if (this.#asksForDestination) askForDestination(this.app);
  }
}

/** Over the page to which the driver returns. */
async function askForDestination(app: AppServices): Promise<void> {
  const question = "We noticed that you don't have a destination set, would you like to set one now?";
  if (await confirm(new Owner(), 'Set Destination', question, 'OK', 'Not now')) openDestinationForm(app);
}
