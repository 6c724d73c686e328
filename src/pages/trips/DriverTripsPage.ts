import { formatInZone } from '../../time/formats.ts';
import { ListPage } from '../../ui/forms/ListPage.ts';

/** Which of the trips under way has ended. */
export class DriverTripsPage extends ListPage {
  override readonly header = { title: 'Select Trip', done: null };

  protected rows() {
    const { cache, dates, history, selected } = this.app;
    const driverTrips = cache.activeDriverTrips().map((trip) => {
      const { startTime, tripNumber } = trip;
      const day = startTime && formatInZone('MMM Do', startTime, dates.getTerminalTimeZone());
      return {
        title: tripNumber,
        note: day ? `Started ${day}` : null,
        open() {
          selected.put('DriverTrip', trip);
          history.goTo('TripEndFormPage');
        },
      };
    });
    return { driverTrips };
  }
}
