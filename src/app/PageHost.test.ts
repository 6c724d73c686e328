import { beforeEach, expect, test, vi } from 'vitest';
import { AppEvents } from '../services/events.ts';
import type { PageName } from '../services/PageName.ts';
import type { AppServices } from '../ui/AppServices.ts';
import { Page } from '../ui/Page.ts';
import { PageHost } from './PageHost.ts';
import type { PageTable } from './pages.ts';

vi.mock('../ui/shell/PageShell.ts', () => ({ raiseShield: () => () => {} }));
vi.mock('../ui/shell/toasts.ts', () => ({ toastError: (text: string) => life.push(text) }));

let life: string[];
let next: Partial<Record<PageName, () => void>>;
let signedIn: boolean;
let note: string;

function page(name: PageName) {
  return class extends Page {
    override readonly header = { title: name };
    protected readonly view = { element: { name } as unknown as HTMLElement };
    constructor(app: AppServices) {
      super(app);
      life.push(`${name} made`);
      this.owner.own(() => life.push(`${name} gone`));
    }
    override shown() {
      life.push(`${name} shown`);
      next[name]?.();
    }
    override leaving() {
      life.push(`${name} leaving`);
    }
    override hidden() {
      life.push(`${name} hidden`);
    }
  };
}

const ofWholeLog = ['SignatureEdit', 'DriverLogFormPage'] as const;
const names = ['FuelFormPage', 'LogsPage', 'SigninPage', 'LicensePage', ...ofWholeLog] as const;
const table: PageTable = {
  ...Object.fromEntries(names.map((name) => [name, async () => ({ [name]: page(name) })])),
  HelpPage: () => Promise.reject(new Error('no such file')),
};

function host() {
  const events = new AppEvents();
  events.on('SetHeaderTitle', ({ title }) => life.push(`title ${title}`));
  const app = {
    events,
    history: { follow() {} },
    toCome: { noteOn: () => note },
  } as unknown as AppServices;
  const area = {
    replaceChildren: (child?: { name: string }) => life.push(child ? `place ${child.name}` : 'clear'),
    closest: () => null,
    focus() {},
  };
  const log = (_state: unknown, _title: string, hash?: string | URL | null) => life.push(`address ${hash}`);
  const pageHost = new PageHost(table, area as unknown as HTMLElement, app, () => signedIn, {
    pushState: log,
    replaceState: log,
  });
  pageHost.keep('DashboardPage', new (page('DashboardPage'))(app));
  life = [];
  return pageHost;
}

beforeEach(() => {
  life = [];
  next = {};
  signedIn = true;
  note = '';
});

test('a page is made before the old one is left, and shown below its own header', async () => {
  const pages = host();
  await pages.show('DashboardPage');
  await pages.show('LogsPage');
  life = [];
  await pages.show('FuelFormPage');
  expect(life).toEqual([
    'FuelFormPage made',
    'LogsPage leaving',
    'clear',
    'LogsPage hidden',
    'LogsPage gone',
    'place FuelFormPage',
    'title FuelFormPage',
    'FuelFormPage shown',
    'address #FuelFormPage',
  ]);
});

test('the dashboard stays, every other page is new at each visit', async () => {
  const pages = host();
  for (const name of ['DashboardPage', 'LogsPage', 'DashboardPage', 'LogsPage'] as const)
    await pages.show(name);
  expect(life.filter((line) => /made|gone/.test(line))).toEqual([
    'LogsPage made',
    'LogsPage gone',
    'LogsPage made',
  ]);
});

test('a page that leads on at once enters no address', async () => {
  const pages = host();
  let second: Promise<void> | null = null;
  next = {
    LogsPage: () => {
      second = pages.show('FuelFormPage');
    },
  };
  await pages.show('LogsPage');
  await second;
  expect(life.filter((line) => line.startsWith('address'))).toEqual(['address #FuelFormPage']);
  expect(pages.current).toBe('FuelFormPage');
});

test('pages that send the driver round in circles are stopped', async () => {
  const pages = host();
  const failures: Error[] = [];
  const goOn = (name: PageName) => () => void pages.show(name).catch((error) => failures.push(error));
  next = { LogsPage: goOn('FuelFormPage'), FuelFormPage: goOn('LogsPage') };
  await pages.show('LogsPage');
  await vi.waitFor(() => expect(failures).toHaveLength(1));
  expect(failures[0]?.message).toBe('Maximum redirect limit of 99 reached. Do you have a redirect loop?');
  expect(life.filter((line) => line.endsWith('shown'))).toHaveLength(98);
});

const withoutUser: [asked: PageName, shown: PageName][] = [
  ['LogsPage', 'SigninPage'],
  ['DashboardPage', 'SigninPage'],
  ['LicensePage', 'LicensePage'],
];
test.each(withoutUser)('without a user, %s leads to %s, also by address', async (asked, shown) => {
  signedIn = false;
  const pages = host();
  await pages.show(asked);
  expect(pages.current).toBe(shown);
  await pages.followAddress(`#${asked}`);
  expect(pages.current).toBe(shown);
});

test('a page that cannot be made leads to the dashboard, which says so', async () => {
  const pages = host();
  await pages.show('LogsPage');
  await pages.show('HelpPage');
  expect(pages.current).toBe('DashboardPage');
  expect(life.slice(-2)).toEqual(['The page could not be opened.', 'address #DashboardPage']);
});

test.each(ofWholeLog)('half a log can be looked at, but leads to no %s', async (name) => {
  const pages = host();
  note = 'The log is still to come.';
  await pages.show('LogsPage');
  await expect(pages.show(name)).rejects.toThrow();
  expect([pages.current, life.at(-1)]).toEqual(['LogsPage', note]);
  await pages.followAddress(`#${name}`);
  expect(pages.current).toBe('DashboardPage');
  note = '';
  await pages.show(name);
  expect(pages.current).toBe(name);
});

test('a name without a page leaves the present page alone', async () => {
  const pages = host();
  await pages.show('LogsPage');
  await expect(pages.show('ScaleFormPage')).rejects.toThrow('There is no page "ScaleFormPage".');
  expect(pages.current).toBe('LogsPage');
  await pages.followAddress('#logspage');
  expect(pages.current).toBe('DashboardPage');
});
