import '../../ui/records/logRows.css';
import { DriverTrip } from '../../records/index.ts';
import { formatInZone } from '../../time/formats.ts';
import { onTap, Template, text, type Widgets } from '../../ui/binder.ts';
import { rowsFrom } from '../../ui/fields/RenderedList.ts';
import { ListPage } from '../../ui/forms/ListPage.ts';
import html from './DriverTripsPage.html?raw';

const template = new Template('DriverTripsPage', html);
const rowTemplate = template.row('driver-trip-item');

/** Which of the trips under way has ended. */
export class DriverTripsPage extends ListPage {
  override readonly header = { title: 'Select Trip', done: null };
  protected readonly changes = { types: [DriverTrip], delay: 100 };
  protected readonly view = template.bind(this.owner, {
    driverTrips: rowsFrom(rowTemplate, (trip: DriverTrip) => this.#row(trip)),
  });

  protected refresh(): void {
    this.view.driverTrips.items = this.app.cache.activeDriverTrips();
  }

  #row(trip: DriverTrip): Widgets {
    const { dates, history, selected } = this.app;
    const { startTime, tripNumber } = trip;
    const day = startTime && formatInZone('MMM Do', startTime, dates.getTerminalTimeZone());
    return {
      'driver-trip-item': onTap(() => {
        selected.put('DriverTrip', trip);
        history.goTo('TripEndFormPage');
      }),
      tripNumber: text(tripNumber),
      startDate: text(day ? `Started ${day}` : ''),
    };
  }
}
