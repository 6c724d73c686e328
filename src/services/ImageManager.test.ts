import { beforeEach, expect, test, vi } from 'vitest';
import { MemoryStorage } from '../platform/storage.ts';
import { FakeClock } from '../platform/testing/FakeClock.ts';
import { FuelLogEvent, LocalImage, LocalUser, RecordImage } from '../records/index.ts';
import type { Remote } from '../remote/Remote.ts';
import { EntityDao } from '../store/EntityDao.ts';
import { openStores } from '../store/EntityStore.ts';
import { createCipher } from '../store/secrets.ts';
import { dayMs } from '../time/zones.ts';
import { UserImpl } from '../wire/index.ts';
import { AppEvents } from './events.ts';
import { ImageManager } from './ImageManager.ts';
import { TaskManager } from './TaskManager.ts';

const photo = 'data:image/jpeg;base64,AAAA';

let clock: FakeClock;
let events: AppEvents;
let tasks: TaskManager;
let images: ImageManager;
let online: boolean;
let fullStorage: boolean;
let camera: () => Promise<string | null>;
let onPhone: Map<string, string>;
let rows: EntityDao<LocalImage>;
let onServer: Map<string, string>;
let records: FuelLogEvent[];
let toasts: string[];
let asked: string[];
let sent: string[];
let user: UserImpl;
let upload: (name: string) => Promise<void>;

const view = { shown: null as string | null };
const target = {
  showLoading: () => {},
  showPicture(data: string) {
    view.shown = data;
  },
  clearPicture() {
    view.shown = null;
  },
};

beforeEach(() => {
  clock = new FakeClock('2024-05-01T12:00:55Z');
  events = new AppEvents();
  tasks = new TaskManager(clock);
  tasks.held = false;
  [onPhone, onServer, records, toasts, asked] = [new Map(), new Map(), [], [], []];
  rows = new EntityDao(openStores(new MemoryStorage(), createCipher(new Uint8Array(32))).live, LocalImage);
  [online, fullStorage, view.shown] = [true, false, null];
  [sent, user, upload] = [[], new UserImpl({ name: 'ann' }), async () => {}];
  camera = async () => photo;
  images = new ImageManager({
    clock,
    events,
    tasks,
    files: {
      read: async (name) => onPhone.get(name) ?? null,
      async write(name, text) {
        if (fullStorage) throw new Error('no space left');
        onPhone.set(name, text);
      },
      remove: async (name) => void onPhone.delete(name),
      removeAll: async () => onPhone.clear(),
    },
    takePhoto: () => camera(),
    account: { getLocalUser: () => new LocalUser({ accountId: 'ann' }) },
    localImages: rows,
    cache: { list: () => records as never[] },
    remote: {
      ask: ((name: keyof typeof server, ...values: string[]) => server[name](...values)) as Remote['ask'],
      isOnline: () => online,
    },
    toastError: (message) => toasts.push(message),
  });
  images.init();
});

/** What the server answers; `upload` decides about each picture. */
const server = {
  getUncachedUser: async () => user,
  async addOrUpdate(name = '', image = '') {
    sent.push(name);
    await upload(name);
    onServer.set(name, image);
  },
  async getRecordImageByRecordId(recordId = '') {
    asked.push(recordId);
    const image = onServer.get(recordId);
    return image === undefined ? null : new RecordImage({ recordId, image });
  },
};

const settled = () => vi.waitFor(() => expect(images.hasUnsentImages()).toBe(false));

async function take(): Promise<string | null> {
  let name: string | null = null;
  await images.takePicture(target, {
    onImageSaved: (saved) => {
      name = saved;
    },
    onImageFailed: () => {
      name = 'failed';
    },
  });
  return name;
}

test('a picture taken without a connection is shown at once and reaches the server when there is one', async () => {
  online = false;
  const name = `${clock.now()}-ann`;
  expect(await take()).toBe(name);
  expect(view.shown).toBe(photo);
  expect(images.hasUnsentImages()).toBe(true);

  tasks.start();
  clock.advance(60_000);
  expect(onServer.size).toBe(0);
  online = true;
  clock.advance(60_000);
  await settled();
  expect(onServer).toEqual(new Map([[name, photo]]));
  expect(asked).toEqual([]);
});

/** Lets the repeating tasks run once a minute. */
async function pass(minutes: number): Promise<void> {
  for (let minute = 0; minute < minutes; minute++) {
    clock.advance(60_000);
    await new Promise((resolve) => setImmediate(resolve));
  }
}

test('over a slow line every picture goes out once, one after the other', async () => {
  const arrivals: (() => void)[] = [];
  upload = () => new Promise((arrived) => arrivals.push(arrived));
  tasks.start();
  const [first] = [take(), await pass(3), take(), await pass(3)];
  expect(sent).toHaveLength(1);
  arrivals.shift()?.();
  await pass(3);
  expect(sent).toHaveLength(2);
  arrivals.shift()?.();
  await first;
  await settled();
  expect(new Set(sent).size).toBe(2);
});

test('no picture goes out or comes in before the records', async () => {
  onServer.set('1-ann', photo);
  events.fire('SyncStart');
  const taken = take();
  events.fire('CacheEntityAdded', { entity: new FuelLogEvent({ pictureBase64: '1-ann' }) });
  await pass(3);
  expect([sent, asked]).toEqual([[], []]);
  events.fire('SyncComplete');
  await taken;
  expect([sent.length, asked]).toEqual([1, ['1-ann']]);
});

test('nothing is uploaded while the server does not know the driver', async () => {
  user = UserImpl.anonymous();
  tasks.start();
  await take();
  await pass(60);
  expect(sent).toEqual([]);
  user = new UserImpl({ name: 'ann' });
  await pass(1);
  expect(sent).toHaveLength(1);
  await settled();
});

test('a picture that the server refuses waits longer each time, up to an hour, and keeps no other back', async () => {
  tasks.start();
  const refused = `${clock.now()}-ann`;
  upload = async (name) => {
    if (name === refused) throw new Error('This is too much to send.');
  };
  await take();
  const tries: number[] = [];
  for (let minute = 1; minute <= 250; minute++) {
    const before = sent.length;
    await pass(1);
    if (sent.length > before) tries.push(minute);
  }
  expect(tries).toEqual([1, 3, 7, 15, 31, 63, 123, 183, 243]);
  await take();
  expect([...onServer.keys()]).toHaveLength(1);
});

test('the driver is told when a picture could not be taken or kept, and nothing changes after a change of mind', async () => {
  fullStorage = true;
  expect(await take()).toBe('failed');
  camera = () => Promise.reject(new Error('no permission'));
  expect(await take()).toBe('failed');
  expect(toasts).toEqual(['Failed to save picture!', 'Failed to open camera!']);

  view.shown = 'the earlier picture';
  camera = async () => null;
  expect(await take()).toBeNull();
  expect(view.shown).toBe('the earlier picture');
});

test('a missing file is fetched from the server once and kept', async () => {
  onServer.set('1-ann', photo);
  await Promise.all([images.showImage(target, '1-ann'), images.showImage(target, '1-ann')]);
  expect(view.shown).toBe(photo);
  await images.showImage(target, '1-ann');
  expect(asked).toEqual(['1-ann']);
});

test('names and pictures from outside are not trusted', async () => {
  onServer.set('1-ann', 'data:text/html,<script>');
  onServer.set('secrets', photo);
  onServer.set('1-../../secrets', photo);
  for (const name of ['1-ann', 'secrets']) {
    await images.showImage(target, name);
    expect(view.shown).toBeNull();
  }
  await images.showImage(target, '1-../../secrets');
  expect([...onPhone.keys()]).toEqual(['1-.._.._secrets']);
});

test('an answer that comes late does not cover a newer picture', async () => {
  onServer.set('1-ann', 'data:image/png,old');
  const late = images.showImage(target, '1-ann');
  await take();
  await late;
  expect(view.shown).toBe(photo);
});

test('a deleted record takes its picture along, unless another one shows it too', async () => {
  const pictureBase64 = (await take()) as string;
  const deleted = new FuelLogEvent({ pictureBase64 });
  records = [new FuelLogEvent({ pictureBase64 })];
  events.fire('CacheEntityDeleted', { entity: deleted });
  await Promise.resolve();
  expect(onPhone.size).toBe(1);

  records = [];
  events.fire('CacheEntityDeleted', { entity: deleted });
  await vi.waitFor(() => expect([onPhone.size, rows.findAll().length]).toEqual([0, 0]));

  await images.showImage(target, pictureBase64);
  expect(rows.findAll()).toHaveLength(1);
});

test('after two weeks the phone drops pictures that the server has, and only those', async () => {
  await take();
  const [sent] = rows.findAll();
  clock.advance(1);
  online = false;
  await take();
  clock.advance(15 * dayMs);
  tasks.start();
  await vi.waitFor(() => expect(rows.findAll()).toHaveLength(1));
  expect(rows.findAll()).not.toContain(sent);
  expect(onPhone.size).toBe(1);
});
