import { DriverApp } from '../../src/app/DriverApp.ts';
import { PageHost } from '../../src/app/PageHost.ts';
import { HOSSummary } from '../../src/hos/HOSSummary.ts';
import { systemClock } from '../../src/platform/clock.ts';
import { DutyStatusLogEvent } from '../../src/records/index.ts';
import { AppEvents } from '../../src/services/events.ts';
import type { PageName } from '../../src/services/PageName.ts';
import { dateInZone } from '../../src/time/zones.ts';
import type { AppServices } from '../../src/ui/AppServices.ts';
import { AppHeader } from '../../src/ui/frame/AppHeader.ts';
import { LogsNavigationPanel } from '../../src/ui/frame/LogsNavigationPanel.ts';
import { NavigationPanel } from '../../src/ui/frame/NavigationPanel.ts';
import '../../src/ui/ionicLater.ts';
import { Page } from '../../src/ui/Page.ts';
import { showSkeleton } from './skeleton.ts';

const dayMs = 86_400_000;
const today = Date.parse('2026-10-13T05:00Z');
const now = today + 1.75 * 3_600_000;

/** The skeleton page with services that only note in `calls` what they were asked for. */
async function openSkeleton() {
  const calls: string[] = [];
  const note =
    (name: string) =>
    (...args: unknown[]) =>
      void calls.push([name, ...args].join(' ').trim());
  const area = await showSkeleton();
  const events = new AppEvents();
  events.on('DoneButtonClicked', note('done'));
  events.on('NextButtonClicked', note('next'));
  events.on('LocalUserAvailable', note('driver available'));
  const app = {
    events,
    clock: systemClock,
    keys: { getInteger: () => 3, putInteger: note('keep') },
    tasks: { held: true, start: note('start tasks'), stop: note('stop tasks') },
    history: { goTo: async (page: string): Promise<void> => void calls.push(page), back: note('back') },
    support: {
      setCountReceiver: (show: (count: number) => void) => show(2),
      showFaqs: note('answers'),
      install() {},
      login: note('support for'),
    },
    account: {
      getLocalUser: (): object | null => ({ firstName: 'Maria', lastName: 'Ortega', email: 'm@nff.example' }),
    },
    cache: { loadAll: note('load records') },
    recap: { recompute: note('recap') },
    sync: { isSyncInProgress: () => false, syncAll: note('synchronise') },
    location: { init: note('watch position') },
    dates: {
      getSelectedDay: () => dateInZone(today, 'America/Chicago'),
      selectedDayStart: () => today,
      selectDay: (day: number) => note('select')(new Date(day).toISOString()),
      nextDay: note('next day'),
      dayStartDaysAgo: (days: number) => today - days * dayMs,
      validationEndInTerminalZone: (day: number) => Math.min(day + dayMs - 1, now),
      getTerminalTimeZone: () => 'America/Chicago',
      firstAllowedDay: () => Temporal.PlainDate.from('2026-09-29'),
      lastAllowedDay: () => Temporal.PlainDate.from('2026-10-14'),
    },
    hos: { violationsOfDay: (day: number) => (day === today - dayMs ? [1, 2, 3] : []) },
    messages: { isOnline: () => true },
    toCome: { noteOn: () => '' },
  };
  return { app, area, services: app as unknown as AppServices, calls, events };
}

/** Starts the app for a stored driver or none, with a store that can be read or not. */
export async function startApp({ hasDriver = true, isReadable = true }) {
  const { app, area, calls, services } = await openSkeleton();
  if (!hasDriver) app.account.getLocalUser = () => null;
  if (!isReadable) {
    app.cache.loadAll = () => {
      throw new Error('unreadable');
    };
  }
  class SigninPage extends Page {
    protected readonly view = { element: document.createElement('p') };
    override shown(): void {
      calls.push('SigninPage');
    }
  }
  const host = new PageHost({ SigninPage: async () => ({ SigninPage }) }, area, services, () => hasDriver);
  class DashboardPage extends Page {
    override readonly header = { menus: true };
    protected readonly view = { element: document.createElement('p') };
    override shown(): void {
      calls.push('DashboardPage');
    }
  }
  host.keep('DashboardPage', new DashboardPage(services));
  app.history.goTo = (page) => host.show(page as PageName);
  await new DriverApp(services, host).start();
  return calls;
}

/** The frame around no page, with a log book of two working days, the second of which goes on. */
export async function openFrame() {
  const { calls, events, services: app } = await openSkeleton();
  document.getElementById('loading')?.remove();
  let pageShowsDays = false;
  document.getElementById('headerRoot')?.replaceChildren(new AppHeader(app, () => pageShowsDays).element);
  const navigation = new NavigationPanel(app);
  document.getElementById('navigationRoot')?.replaceChildren(navigation.element);
  document.getElementById('navigationRightRoot')?.replaceChildren(new LogsNavigationPanel(app).element);

  const dutyStatusEvents = (
    [
      [today - dayMs, 'OffDuty'],
      [today - dayMs + 6 * 3_600_000, 'Driving'],
      [today - dayMs + 17.5 * 3_600_000, 'SleeperBerth'],
      [today + 3_600_000, 'OnDutyNotDriving'],
      [today + dayMs - 1, 'OnDutyNotDriving'],
    ] as const
  ).map(([time, status]) => Object.assign(new DutyStatusLogEvent(), { time, status }));
  const summary = new HOSSummary(today, 'America/Chicago', dutyStatusEvents, 'OffDuty', 8, 70, false);
  const recap = { dayStart: today, validationEnd: now, dutyStatusEvents, summary, violations: [] };
  events.fire('RecapUpdateEvent', recap);
  return {
    calls,
    events,
    navigation,
    showDays(shown: boolean) {
      pageShowsDays = shown;
      events.fire('DateSelectionEnabled', { showDate: shown, previousEnabled: shown, nextEnabled: shown });
    },
  };
}
