import { DayEdits } from '../../graph/DayEdits.ts';
import { EditLogGraph } from '../../graph/EditLogGraph.ts';
import { type DutyEvent, latestChangeTime } from '../../hos/duty.ts';
import { type Address, isBlank } from '../../records/index.ts';
import { formatInZone } from '../../time/formats.ts';
import { dayMs } from '../../time/zones.ts';
import type { AppServices } from '../../ui/AppServices.ts';
import { onTap, plain, show, Template } from '../../ui/binder.ts';
import { addressBox } from '../../ui/fields/AddressTextBox.ts';
import { FocusManager } from '../../ui/fields/FocusManager.ts';
import { stateSelect } from '../../ui/fields/ListSelect.ts';
import { numberBox, textBox } from '../../ui/fields/textBoxes.ts';
import { validationPanel } from '../../ui/fields/ValidationPanel.ts';
import { FormPage } from '../../ui/forms/FormPage.ts';
import { followToday } from '../../ui/forms/followToday.ts';
import { unitOfTyped } from '../../ui/forms/units.ts';
import { selectedLog } from '../../ui/records/selectedLog.ts';
import { alert } from '../../ui/shell/popups.ts';
import { toastError } from '../../ui/shell/toasts.ts';
import { alertOfDuplicate } from './alertOfDuplicate.ts';
import './EditLogsPage.css';
import html from './EditLogsPage.html?raw';
import { forgetPosition, PlaceEntry } from './PlaceEntry.ts';
import { findDuplicate, findIncomplete, forgetStored, storeEdits } from './storeEdits.ts';

const template = new Template('EditLogsPage', html);

/** The selected day's duty statuses, to be corrected on the graph. Nothing is stored before "Done". */
export class EditLogsPage extends FormPage {
  override readonly header = { title: 'Not selected' };
  protected readonly view = template.bind(this.owner, {
    canvasPanel: plain,
    selectedEvent: plain,
    city: addressBox(this.app.maps, '(cities)', () => this.app.location.lastLocation),
    state: stateSelect,
    odometer: numberBox,
    comments: textBox,
    showAllButton: onTap(() => this.#openSelected()),
    deleteButton: onTap(() => this.#edits.deleteSelected()),
    validationPanel,
  });
  #edits!: DayEdits;
  readonly #place = new PlaceEntry();
  /** The change that the fields show. */
  #inFields: DutyEvent | null = null;
  /** The readings as they were before the driver typed over them. */
  readonly #readings = new Map<DutyEvent, Pick<DutyEvent, 'odometer' | 'odometerUnits'>>();

  constructor(app: AppServices) {
    super(app);
    const { view } = this;
    this.hear('PreviousButtonClicked', () => this.#edits.selectPrevious());
    this.hear('NextButtonClicked', () => this.#edits.selectNext());
    new FocusManager(this.element).fields = [view.city, view.odometer, view.comments];
    view.city.onChange(() => this.#edit((event) => this.#place.enterCity(event, view.city.value)));
    view.city.onSelect((place) => (place ? this.#takePlace(place) : this.#forgetState()));
    view.state.onChange(() => this.#edit((event) => this.#place.enterState(event, view.state.value)));
    view.comments.onChange(() =>
      this.#edit((event) => {
        event.comments = view.comments.value;
      }),
    );
    view.odometer.onChange(() => {
      // What is no number changes nothing, and "Done" tells of it.
      if (view.odometer.problem !== null) {
        this.#markMissing();
        return;
      }
      this.#edit((event) => {
        const typed = view.odometer.value;
        const { odometer, odometerUnits } = this.#readings.get(event) ?? event;
        this.#readings.set(event, { odometer, odometerUnits });
        event.odometer = typed;
        event.odometerUnits = unitOfTyped(typed, odometer, odometerUnits, app.settings.distanceUnit());
      });
    });
  }

  override shown(): void {
    super.shown();
    this.#openDay();
    this.hear('DateChanged', () => this.#openDay());
    followToday(this.app, this.owner, () => this.#edits.hasChanges);
  }

  #openDay(): void {
    const { cache, dates, hos, location, selectedDutyStatusEvent, selectedDutyStatusEvents } = this.app;
    const { edits: begun } = selectedDutyStatusEvents;
    // An inspection that was recorded on the way may have been of another day.
    if (begun) dates.showDay(begun.day.start + dayMs / 2);
    const log = selectedLog(this.app);
    const day = hos.logDay(log.time ?? 0, log.timezone);
    selectedDutyStatusEvents.setEvents(day.history);
    const before = day.history.filter(({ time }) => time < day.start);
    const events = day.events.map((event) => event.copy() as DutyEvent);
    const edits = new DayEdits(
      { ...day, events },
      () => location.currentAddress,
      dates.timeResolutionMinutes(),
      () => latestChangeTime(this.app.clock.now()),
      cache.handovers(),
      before,
    );
    const opened = selectedDutyStatusEvent.getSelected();
    selectedDutyStatusEvent.clear();
    if (begun) {
      forgetStored(begun, opened);
      edits.goOnWith(begun);
    }
    const graph = new EditLogGraph(this.view.canvasPanel, edits);
    const judgeSoon = this.owner.debounce(100, () => {
      if (graph.isDragging) return;
      const result = hos.judgeDay({ ...day, history: [...before, ...edits.editedEvents] });
      graph.drawViolations(result?.messages ?? []);
    });
    edits.onSelection(() => {
      this.#showSelected();
      judgeSoon();
    });
    this.#edits = edits;

    const isOpened = ({ uuid }: DutyEvent) => uuid === opened?.uuid;
    edits.selectEvent(edits.editedEvents.find(isOpened) ?? edits.editedEvents[0] ?? null);
  }

  /** The form also has the records that were made meanwhile. What was corrected here waits. */
  #openSelected(): void {
    const { history, selectedDutyStatusEvent, selectedDutyStatusEvents } = this.app;
    selectedDutyStatusEvent.setSelected(this.#edits.selected);
    if (this.#edits.hasChanges) selectedDutyStatusEvents.edits = this.#edits;
    history.goTo('DutyStatusFormPage');
  }

  #showSelected(): void {
    const { day, selected, hasNext, hasPrevious } = this.#edits;
    const title = selected ? formatInZone('hh:mm A', selected.time, day.zone) : 'Not selected';
    this.setHeader({ title });
    if (selected === this.#inFields) return;
    this.#inFields = selected;
    this.setHeader({ dates: { previous: hasPrevious, next: hasNext } });
    show(this.view.selectedEvent, selected !== null);
    if (selected) this.#fillFields(selected);
  }

  #fillFields({ city, comments, id, odometer, state }: DutyEvent): void {
    const { view } = this;
    view.city.value = city;
    view.state.value = state;
    view.odometer.value = odometer;
    view.comments.value = comments;
    show(view.showAllButton, id !== null);
    this.#markMissing();
  }

  #markMissing(): void {
    const { city, odometer, state } = this.view;
    city.hasError = isBlank(city.value);
    state.hasError = isBlank(state.value);
    odometer.hasError = odometer.value === null;
  }

  #edit(change: (event: DutyEvent) => void): void {
    const { selected } = this.#edits;
    if (selected === null) return;
    change(selected);
    this.#edits.markChanged(selected);
    this.#markMissing();
  }

  /** The driver picked a city of which no more than the name is known yet. */
  #forgetState(): void {
    this.view.state.value = null;
    this.#edit((event) => this.#place.enterState(event, null));
  }

  /** What the maps service knows of that city. */
  #takePlace(place: Address): void {
    this.#edit((event) => {
      this.#place.enterPlace(forgetPosition(event), place);
      this.#fillFields(event);
    });
  }

  protected override async check(): Promise<boolean> {
    const edits = this.#edits;
    if (edits.selected && !this.checkFields(edits.selected, [])) return false;
    const duplicate = findDuplicate(edits);
    if (duplicate === null) return true;
    edits.selectEvent(duplicate);
    await alertOfDuplicate(this.owner);
    return false;
  }

  /** What is complete is stored, whatever the other changes lack. */
  protected override async store() {
    const edits = this.#edits;
    if (!storeEdits(this.app, edits)) toastError('This record has been deleted.');
    const incomplete = findIncomplete(edits);
    if (incomplete === null) return;
    edits.selectEvent(incomplete);
    await alert(
      this.owner,
      'Missing Data',
      'You must provide a city, state, and odometer for all duty status records.',
    );
    return false;
  }

  protected override reportFailure(error: unknown): void {
    console.error(`Failed to save/updated/delete duty status events [${(error as Error).message}]`, error);
    toastError('Error: data not saved.');
  }
}
