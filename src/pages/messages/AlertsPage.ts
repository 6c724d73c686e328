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
import { addReported } from '../../services/hours/changeTimes.ts';
import { toLogEvent } from '../../services/hours/notificationEvents.ts';
import { formatInZone, zoneAbbreviation } from '../../time/formats.ts';
import { sameDayInZone } from '../../time/zones.ts';
import { ListPage } from '../../ui/forms/ListPage.ts';
import type { Row } from '../../ui/records/ListRow.ts';
import { alert } from '../../ui/shell/popups.ts';
import { attempt } from '../../ui/shell/toasts.ts';

/** What was noticed. */
function contentOf(notification: Notification): Pick<Row, 'status' | 'title' | 'description'> {
  if (notification instanceof DutyStatusNotification) {
    const { odometer, odometerUnits, status } = notification;
    return {
      status,
      title: `${shownNumber(odometer)} ${odometerUnits ?? ''}`,
      description: placeText(notification),
    };
  }
  if (!(notification instanceof StateLineNotification)) return { title: null };
  const { odometer, stateEntering, stateExiting } = notification;
  return {
    title: 'State Line',
    description: `${stateExiting} to ${stateEntering} - ${shownNumber(odometer)}`,
  };
}

/** What the server has noticed and the log lacks. The driver accepts it, rejects it or looks at it first. */
export class AlertsPage extends ListPage {
  override readonly header = { title: 'Loading...', done: null };
  protected override readonly order = 'as given';

  override shown(): void {
    super.shown();
    this.app.notificationManager.fetchNotifications();
  }

  protected rows() {
    const notifications = this.app.cache.list(Notification).toSorted(latestFirst);
    this.setHeader({ title: countText(notifications.length, 'No events', '1 event', 'events') });
    return { alertsList: notifications.map((notification) => this.#row(notification)) };
  }

  #row(notification: Notification): Row {
    const { timezone } = notification;
    const time = notification.time ?? 0;
    const isToday = sameDayInZone(time, this.app.clock.now(), timezone);
    return {
      ...contentOf(notification),
      figure: `${formatInZone('hh:mm A', time, timezone)} ${zoneAbbreviation(time, timezone)}`,
      note: isToday ? 'Today' : formatInZone('MMM Do', time, timezone),
      open: () => this.#open(notification),
      actions: { Accept: () => this.#accept(notification), Reject: () => this.#remove(notification) },
    };
  }

  /** Shows the record in its form. Until the driver has saved it there, the notification stays. */
  #open(notification: Notification): void {
    const { account, dates, history, selected, selectedDutyStatusEvent, selectedLogEvents } = this.app;
    const event = toLogEvent(notification, account.driverUuid());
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
    attempt('Failed to save log event and delete notification', 'Error: data not saved.', () => {
      if (addReported(cache, event)) return;
      alert(
        this.owner,
        'Duplicate event',
        'A duplicate event already exists for this date and time, please change the time, or delete the duplicate.',
      );
    });
  }

  #remove(notification: Notification): void {
    const { cache } = this.app;
    attempt('Failed to find and delete selected notification.', 'Delete failed.', () => {
      if (cache.findCached(notification)) cache.remove(notification);
    });
  }
}
