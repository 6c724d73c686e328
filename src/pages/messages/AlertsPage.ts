import { statusBadge } from '../../graph/statusBadge.ts';
import {
  countText,
  DutyStatusLogEvent,
  DutyStatusNotification,
  latestFirst,
  Notification,
  placeText,
  StateLineLogEvent,
  StateLineNotification,
  shownNumber,
} from '../../records/index.ts';
import { toLogEvent } from '../../sync/notificationEvents.ts';
import { formatInZone, zoneAbbreviation } from '../../time/formats.ts';
import { sameDayInZone } from '../../time/zones.ts';
import { onTap, Template, text, type Widgets } from '../../ui/binder.ts';
import { rowsFrom } from '../../ui/fields/RenderedList.ts';
import { LivePage } from '../../ui/forms/LivePage.ts';
import '../../ui/records/logRows.css';
import { alert } from '../../ui/shell/popups.ts';
import { attempt } from '../../ui/shell/toasts.ts';
import html from './AlertsPage.html?raw';

const template = new Template('AlertsPage', html);
const rowTemplate = template.row('notificationListItem');

/** What was noticed, in the fields of its row. */
function contentOf(notification: Notification): Widgets {
  if (notification instanceof DutyStatusNotification) {
    const { odometer, odometerUnits, status } = notification;
    return {
      row: (row) => status && row.prepend(statusBadge(status)),
      title: text(`${shownNumber(odometer)} ${odometerUnits ?? ''}`),
      description: text(placeText(notification)),
    };
  }
  if (!(notification instanceof StateLineNotification)) return {};
  const { odometer, stateEntering, stateExiting } = notification;
  return {
    title: text('State Line'),
    description: text(`${stateExiting} to ${stateEntering} - ${shownNumber(odometer)}`),
  };
}

/** What the server has noticed and the log lacks. The driver accepts it, rejects it or looks at it first. */
export class AlertsPage extends LivePage {
  override readonly header = { title: 'Loading...', done: null };
  protected readonly changes = { types: [Notification], delay: 10, onLoad: true };
  protected readonly view = template.bind(this.owner, {
    alertsList: rowsFrom(rowTemplate, (notification: Notification) => this.#row(notification)),
  });

  override shown(): void {
    super.shown();
    this.app.notificationManager.fetchNotifications();
  }

  protected refresh(): void {
    const notifications = this.app.cache.list(Notification).toSorted(latestFirst);
    this.view.alertsList.items = notifications;
    this.setHeader({ title: countText(notifications.length, 'No events', '1 event', 'events') });
  }

  #row(notification: Notification): Widgets {
    const { timezone } = notification;
    const time = notification.time ?? 0;
    const isToday = sameDayInZone(time, this.app.clock.now(), timezone);
    return {
      'notification-item': onTap(() => this.#open(notification)),
      ...contentOf(notification),
      duration: text(`${formatInZone('hh:mm A', time, timezone)} ${zoneAbbreviation(time, timezone)}`),
      day: text(isToday ? 'Today' : formatInZone('MMM Do', time, timezone)),
      acceptButton: onTap(() => this.#accept(notification)),
      rejectButton: onTap(() => this.#remove(notification)),
    };
  }

  /** Shows the record in its form. Until the driver has saved it there, the notification stays. */
  #open(notification: Notification): void {
    const { dates, history, notificationManager, selected, selectedDutyStatusEvent, selectedLogEvents } =
      this.app;
    const event = notificationManager.propose(notification);
    if (event === null) return;
    // The form takes times of the day that is shown.
    dates.showDay(event.time ?? 0);
    selected.put('ActionType', null);
    if (event instanceof DutyStatusLogEvent) {
      selectedDutyStatusEvent.setSelected(event);
      history.goTo('DutyStatusFormPage');
    } else {
      selectedLogEvents.put(StateLineLogEvent, event);
      history.goTo('StateLineFormPage');
    }
  }

  #accept(notification: Notification): void {
    const { account, cache } = this.app;
    // A second tap comes before the row has gone.
    const event = cache.findCached(notification) && toLogEvent(notification, account.driverUuid());
    if (!event) return;
    if (cache.isDuplicateLogEvent(event)) {
      alert(
        this.owner,
        'Duplicate event',
        'A duplicate event already exists for this date and time, please change the time, or delete the duplicate.',
      );
      return;
    }
    const isSaved = attempt(
      'Failed to save log event and delete notification',
      'Error: data not saved.',
      () => cache.add(event),
    );
    if (isSaved) this.#remove(notification);
  }

  #remove(notification: Notification): void {
    const { cache } = this.app;
    attempt('Failed to find and delete selected notification.', 'Delete failed.', () => {
      if (cache.findCached(notification)) cache.remove(notification);
    });
  }
}
