import '@ionic/core/css/core.css';
import '@ionic/core/css/normalize.css';
import '@ionic/core/css/typography.css';
import '../../src/ui/theme.css';
import '../../src/ui/icons.ts';
import '../../src/ui/ionic.ts';
import { CircleChart } from '../../src/graph/CircleChart.ts';
import { DailySummary } from '../../src/graph/DailySummary.ts';
import { DayEdits } from '../../src/graph/DayEdits.ts';
import { EditLogGraph } from '../../src/graph/EditLogGraph.ts';
import { LogGraph } from '../../src/graph/LogGraph.ts';
import { PrintableLog000 } from '../../src/graph/PrintableLog000.ts';
import { type DutyEvent, inTimeOrder } from '../../src/hos/duty.ts';
import { chosenRuleSet } from '../../src/hos/ruleSets.ts';
import { changes, storedSettings } from '../../src/hos/testing/logDays.ts';
import { validate } from '../../src/hos/validate.ts';
import { periodOf, TimelineRow } from '../../src/pages/dashboard/DashboardTimeline.ts';
import {
  Carrier,
  DriverLog,
  DriverTrip,
  FuelLogEvent,
  type LogEvent,
  LogEventItem,
  ScaleLogEvent,
  StateLineLogEvent,
  shortStatus,
  simpleName,
} from '../../src/records/index.ts';
import { formatInZone } from '../../src/time/formats.ts';
import { endOfDayInZone, hourMs, startOfDayInZone } from '../../src/time/zones.ts';

document.body.style.margin = '0';

const zone = 'America/Chicago';
const start = startOfDayInZone(Date.UTC(2026, 9, 12, 18), zone);
const endOfDay = endOfDayInZone(start, zone);
const statusAtStart = 'SleeperBerth';
const [nightBefore] = inTimeOrder(changes('SB 12:00', start - 12 * hourMs, zone)) as [DutyEvent];
const rules = chosenRuleSet(storedSettings({}));

/** "SB 5:30 ON 0:30 …" after a night in the berth. */
function logDay(text: string, end = endOfDay) {
  const events = inTimeOrder(changes(text, start, zone));
  const places = [
    ['Weatherford', 'OK'],
    ['Amarillo', 'TX'],
    ['Santa Rosa', 'NM'],
  ] as const;
  events.forEach((event, index) => {
    [event.city, event.state] = places[index % 3] ?? ['', ''];
  });
  return { start, zone, end, statusAtStart, events } as const;
}

function judge(events: readonly DutyEvent[], now = endOfDay) {
  if (rules === null) throw new Error('There are no rules.');
  return validate(rules, start, zone, [nightBefore, ...events], statusAtStart, now);
}

function panel(height: string): HTMLElement {
  const element = document.createElement('div');
  element.style.height = height;
  document.body.append(element);
  return element;
}

const longDay = 'SB 5:30 ON 0:30 DR 4:30 OF 0:30 DR 5:00 ON 0:30 DR 2:00 SB 5:30';

/** Returns what the page does at each change of the day. */
export function showLogDay(): () => void {
  const day = logDay(longDay);
  const { summary, messages } = judge(day.events);
  const graph = new LogGraph(panel('198px'));
  const totals = new DailySummary(panel('auto'));
  const draw = () => {
    graph.setDay(day);
    graph.drawTotals(summary);
    graph.drawViolations(messages);
    totals.update(summary, day.start, day.end);
  };
  draw();
  return draw;
}

/** A day without a break, at half past four. The rules judge it after each change, as on the page. */
export function showEditor() {
  const now = start + 16.5 * hourMs;
  const edits = new DayEdits(logDay('SB 5:00 ON 0:30 DR 4:00 ON 0:30 DR 6:30', now), () => null, 15);
  const graph = new EditLogGraph(panel('225px'), edits);
  const violations = () => judge(edits.editedEvents, now).messages;
  edits.onSelection(() => {
    if (!graph.isDragging) graph.drawViolations(violations());
  });
  edits.selectEvent(edits.editedEvents[3] ?? null);
  const text = ({ status, time }: DutyEvent) => `${shortStatus(status)} ${formatInZone('HH:mm', time, zone)}`;
  return {
    day: () => edits.editedEvents.map(text).join(', '),
    selected: () => edits.selected && text(edits.selected),
    hasViolation: () =>
      violations().some((one) => one.violation_type !== 'Info' && (one.violation_start_time ?? now) < now),
  };
}

const header = {
  time: start,
  timezone: zone,
  driverName: 'Marisol Ortega',
  tractorNumbers: '418',
  trailerNumbers: '53-207, 53-311',
  driverDistance: 551,
  driverDistanceUnits: 'MILE',
  vehicleDistance: 551.5,
  vehicleDistanceUnits: 'MILE',
  manifestNumbers: 'NF-88214',
  shipperAndProducts: 'Paper rolls - Harlan Mills, Cardboard and other packaging - Harlan Mills West',
  certificationRules: 'USA 2014',
  certificationHoursOfService: '70 Hrs / 8 Days',
};
const carriers = [
  new Carrier({ name: 'Northfork Freight', address1: '2200 Terminal Rd', city: 'Springfield', state: 'IL' }),
  new Carrier({ name: 'Lakeside Lines', address1: '9 Harbor St', city: 'Duluth', state: 'MN' }),
];

function signature(): string {
  const canvas = document.createElement('canvas');
  [canvas.width, canvas.height] = [300, 80];
  const context = canvas.getContext('2d');
  context?.moveTo(0, 79);
  context?.bezierCurveTo(60, -60, 90, 140, 299, 1);
  context?.stroke();
  return canvas.toDataURL();
}

export async function showLogSheet(text = longDay, carrierCount = 1): Promise<void> {
  const day = logDay(text);
  const [first] = day.events;
  if (first) first.comments = 'Waited for the dock, then for the papers of the second load';
  const log = new DriverLog({ ...header, driverSignature: signature() });
  const sheet = new PrintableLog000(log, day, judge(day.events).summary, carriers.slice(0, carrierCount));
  document.body.replaceChildren(await sheet.draw());
}

export function showDashboard(): { readonly tapped: string[] } {
  const rings = panel('auto');
  rings.style.cssText = 'display: grid; grid-template-columns: 1fr 1fr; gap: 16px; padding: 24px';
  for (const [status, maximum, value] of [
    ['Driving', 11, 13 / 6],
    ['OnDutyNotDriving', 14, 10.5],
    ['Driving', 11, 0],
    ['OnDutyNotDriving', -1.5, 0],
    ['Driving', 11, null],
  ] as const) {
    const ring = new CircleChart(rings.appendChild(document.createElement('div')), status);
    ring.setMaxValue(maximum);
    if (value !== null) ring.setCurrentValue(value);
  }

  const tapped: string[] = [];
  const records = [
    [new StateLineLogEvent(), new DriverTrip().toEndEvent()],
    [new ScaleLogEvent(), new FuelLogEvent(), new FuelLogEvent()],
  ];
  const list = document.createElement('ion-list');
  list.inset = true;
  list.append(
    ...logDay('SB 5:00 DR 5:00 ON 5:00 OF 5:00').events.map((event, index) => {
      const { time, timezone, status, state } = event;
      const city = index === 2 ? '<b>Nowhere</b>' : index === 3 ? null : event.city;
      const item = new LogEventItem({ time, timezone, status, city, state, remarkEvents: records[index] });
      const open = (record: LogEvent | null) => tapped.push(record ? simpleName(record) : `${city}`);
      return new TimelineRow(periodOf(item, open)).element;
    }),
  );
  document.body.append(list);
  return { tapped };
}
