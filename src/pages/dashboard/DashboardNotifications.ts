import arrowRight from '@tabler/icons/outline/arrow-right.svg?raw';
import navigation from '@tabler/icons/outline/navigation.svg?raw';
import { messagesInRange } from '../../hos/messages.ts';
import { canNavigate, navigate } from '../../location/Navigation.ts';
import {
  Address,
  CargoManifest,
  type DefaultViolationMessage,
  DriverCargoManifest,
  DriverLog,
  type DutyStatus,
  placeText,
  type RecordClass,
  statusIcon,
  statusTitle,
} from '../../records/index.ts';
import { durationText } from '../../time/durations.ts';
import { truncateToMinute } from '../../time/zones.ts';
import type { AppServices } from '../../ui/AppServices.ts';
import { onTap, plain, show, Template, tag } from '../../ui/binder.ts';
import { presentState } from '../../ui/forms/hereAndNow.ts';
import { refreshOnChange } from '../../ui/forms/refreshOnChange.ts';
import { registerIcons } from '../../ui/icons.ts';
import { Owner } from '../../ui/owner.ts';
import { openDestinationForm, setDestination } from '../../ui/records/destination.ts';
import { showActionSheet } from '../../ui/shell/sheets.ts';
import { attempt } from '../../ui/shell/toasts.ts';
import './DashboardNotifications.css';
import html from './DashboardNotifications.html?raw';
import { drivingTimeText } from './hoursLeft.ts';

registerIcons({ 'arrow-right': arrowRight, navigation });

const template = new Template('DashboardNotifications', html);

const slideTime = 10_000;
const refreshDelay = 50;
const counted = (count: number, what: string) => `${count} ${what}${count === 1 ? '' : 's'}`;

/** The cards below the dashboard: the present status, and what needs the driver next, one thing at a time. */
export class DashboardNotifications {
  readonly #owner = new Owner();
  readonly #view = template.bind(this.#owner, {
    statusCard: plain,
    statusIcon: tag('ion-icon'),
    currentDutyStatus: plain,
    currentLocation: plain,
    slides: plain,
    timeRemaining: plain,
    openLog: tag('button', () => this.#openLog()),
    violations: plain,
    scheduledLoads: plain,
    loadPickupDelivery: onTap(() => this.#openLoad()),
    destination: onTap(() => this.#chooseDestination()),
    navigation: onTap(() => this.#navigate()),
  });
  readonly element = this.#view.element;
  #violations: readonly DefaultViolationMessage[] | null = null;
  /** What the card about violations leads to. */
  #dayToOpen: number | null = null;

  constructor(private readonly app: AppServices) {
    const { events } = app;
    const refresh = (types: readonly RecordClass[], draw: () => void) =>
      refreshOnChange(events, this.#owner, { types, delay: refreshDelay }, draw);
    refresh([Address], () => this.#showDestination());
    refresh([CargoManifest, DriverCargoManifest], () => this.showNextLoad());
    refresh([DriverLog], () => this.showViolations(this.#violations));

    this.clear();
  }

  /** Slides from card to card, until the visit ends. Whoever slides by hand has time to read. */
  slide(visit: Owner): void {
    if (matchMedia('(prefers-reduced-motion: reduce)').matches) return;
    const { slides } = this.#view;
    const next = visit.debounce(slideTime, () => {
      const shown = Math.round(slides.scrollLeft / slides.clientWidth);
      const following = (shown + 1) % slides.childElementCount;
      const behavior = following === 0 ? 'instant' : 'smooth';
      slides.scrollTo({ left: following * slides.clientWidth, behavior });
    });
    visit.listen(slides, 'scroll', next);
    next();
  }

  /** Nothing of the driver who signed out stays. */
  clear(): void {
    const { currentLocation, timeRemaining } = this.#view;
    this.showDutyStatus(null);
    currentLocation.textContent = '';
    timeRemaining.textContent = '';
    warn(timeRemaining, false);
    this.showViolations(null);
    this.showNextLoad();
    this.#showDestination();
  }

  showDutyStatus(status: DutyStatus | null): void {
    const { currentDutyStatus, statusCard, statusIcon: icon } = this.#view;
    currentDutyStatus.textContent = statusTitle(status);
    statusCard.dataset.status = status ?? 'OffDuty';
    if (status) icon.icon = statusIcon(status);
  }

  /** It stays while the phone finds out where it is by now. */
  showLocation(): void {
    const city = this.app.location.currentAddress?.city ?? null;
    const state = presentState(this.app);
    if (city && state) this.#view.currentLocation.textContent = placeText({ city, state });
  }

  showTimeRemaining(minutes: number): void {
    const { timeRemaining } = this.#view;
    timeRemaining.textContent = drivingTimeText(minutes);
    warn(timeRemaining, minutes === 0);
  }

  /** Null: today has not been judged yet. */
  showViolations(found: readonly DefaultViolationMessage[] | null): void {
    const { clock, dates, driverLogs, toCome } = this.app;
    const { openLog, violations } = this.#view;
    this.#violations = found;
    this.#dayToOpen = null;
    let text = toCome.noteOn('log') || 'No Violations!';
    if (found) {
      const today = dates.dayStartDaysAgo(0);
      const ofToday = messagesInRange(found, today, clock.now());
      const unsigned = toCome.isAnything ? [] : driverLogs.daysToSign();
      if (ofToday.length > 0) {
        text = `${counted(ofToday.length, 'violation')} today!`;
        this.#dayToOpen = today;
      } else if (unsigned.length > 0) {
        text = `${counted(unsigned.length, 'unsigned log')}.`;
        this.#dayToOpen = unsigned[0] ?? null;
      } else {
        text = 'No violations today!';
      }
    }
    violations.textContent = text;
    openLog.disabled = this.#dayToOpen === null;
    warn(violations, this.#dayToOpen !== null);
  }

  #openLog(): void {
    if (this.#dayToOpen === null) return;
    this.app.dates.selectDay(this.#dayToOpen);
    this.app.history.goTo('LogsPage');
  }

  // Loads

  showNextLoad(): void {
    const { cache, clock, toCome } = this.app;
    const { scheduledLoads } = this.#view;
    const load = cache.nextCargoManifest(false);
    if (!load) {
      scheduledLoads.textContent = toCome.isAnything ? 'Still to come' : 'None scheduled';
      warn(scheduledLoads, false);
      return;
    }
    const isHauled = cache.loadProgress(load) === 'hauling';
    const time = isHauled ? load.scheduledDeliveryTime : load.scheduledPickupTime;
    const isOverdue = time !== null && time < clock.now();
    let text = isHauled ? 'Next delivery' : 'Next pickup';
    if (time !== null) {
      const distance = durationText(truncateToMinute(Math.abs(time - clock.now())));
      text += isOverdue ? ` ${distance} ago.` : ` in ${distance}.`;
    }
    scheduledLoads.textContent = text;
    warn(scheduledLoads, isOverdue);
  }

  #openLoad(): void {
    const { cache, history, selected, selectedDutyStatusEvent } = this.app;
    const load = cache.nextCargoManifest(false);
    if (!load) {
      history.goTo('CargoManifestsPage');
      return;
    }
    const link = cache.driverCargoManifestOfManifest(load.uuid);
    selectedDutyStatusEvent.clear();
    selected.put('ActionType', null);
    selected.put('CargoManifest', load);
    selected.put('DriverCargoManifest', link);
    history.goTo(link ? 'CargoDeliveryFormPage' : 'CargoPickupFormPage');
  }

  // The destination

  #showDestination(): void {
    const { destination, navigation } = this.#view;
    const address = this.app.cache.currentAddress();
    destination.textContent = address ? placeText(address) : 'Not set';
    show(navigation, canNavigate());
  }

  #navigate(): void {
    const address = this.app.cache.currentAddress();
    if (address) navigate(address.toString());
    else openDestinationForm(this.app);
  }

  async #chooseDestination(): Promise<void> {
    const { cache } = this.app;
    const load = cache.nextCargoManifest(false);
    const isLoadComplete =
      load?.pickupCity && load.pickupState && load.deliveryCity && load.deliveryState ? load : null;
    if (!isLoadComplete && !cache.currentAddress()) {
      openDestinationForm(this.app);
      return;
    }
    const choice = await showActionSheet(this.#owner, 'Select destination from', [
      ...(isLoadComplete
        ? [{ text: 'Next Load Location', choose: () => this.#goToLoad(isLoadComplete) }]
        : []),
      { text: 'New Location', choose: () => openDestinationForm(this.app) },
      { text: 'Clear Location', choose: () => this.#clearDestination() },
    ]);
    choice?.choose();
  }

  #goToLoad(load: CargoManifest): void {
    const isUnderWay = this.app.cache.loadProgress(load) === 'hauling';
    attempt('Failed to save new destination.', 'Failed to save destination.', () =>
      setDestination(this.app, isUnderWay ? load.deliveryAddress : load.pickupAddress),
    );
    this.#showDestination();
  }

  #clearDestination(): void {
    attempt('Failed to delete existing destination.', 'Failed to clear destination', () =>
      setDestination(this.app, null),
    );
    this.#showDestination();
  }
}

/** Gives the card around the text the colour of things that need the driver. */
const warn = (text: HTMLElement, isWarning: boolean) =>
  text.closest('.slides > *')?.classList.toggle('assertive', isWarning);
