import { readFileSync } from 'node:fs';
import { setTimeout } from 'node:timers/promises';
import type { Page } from '@playwright/test';

interface Call {
  readonly callbackId: string;
  readonly pluginId: string;
  readonly methodName: string;
  readonly options: Readonly<Record<string, unknown>>;
}
type Methods = Readonly<Record<string, (options: Call['options']) => unknown>>;
interface Reminder {
  readonly id: number;
  readonly title: string;
  readonly sound?: string;
}

/** The shell of every phone runs it in the page before the app. */
const bridge = readFileSync(
  'node_modules/@capacitor/android/capacitor/src/main/assets/native-bridge.js',
  'utf8',
);
export const tulsa = { latitude: 36.15, longitude: -95.99 };

const failure = (code: string) => Object.assign(new Error('No.'), { code });

/**
 * What lies below the app on a phone. The bridge and the plug-ins' own JavaScript are the real ones; here is what their
 * native code answers. Plug-ins that are not here are missing on the phone.
 */
abstract class NativePhone {
  /** Null while it can't be found. */
  position: typeof tulsa | null = { latitude: 41.53, longitude: -88.09 };
  /** Those that are still to be shown. */
  reminders: Reminder[] = [];
  /** What the camera sees; null: the driver cancels it. */
  photo: string | null = null;
  /** The names of the pictures in it. */
  readonly gallery: unknown[] = [];
  protected abstract readonly plugins: Readonly<Record<string, Methods>>;
  /** Where the bridge posts its calls. */
  protected abstract readonly door: string;
  /** What the camera gave after the app had ended. */
  protected latePhoto: object | null = null;
  protected page: Page | null = null;
  /** What the app listens to, with the id under which it hears of it. */
  readonly #listeners = new Map<unknown, string>();
  readonly #files = new Map<unknown, unknown>();
  readonly #secrets = new Map<unknown, unknown>();

  /** What all phones answer alike. */
  protected readonly common = {
    App: { getState: () => ({ isActive: true }) },
    Filesystem: {
      writeFile: ({ path, data }) => void this.#files.set(path, data),
      readFile: ({ path }) => ({ data: this.#files.get(path) }),
    },
    LocalNotifications: {
      checkPermissions: () => ({ display: 'granted' }),
      schedule: ({ notifications }) => void this.reminders.push(...(notifications as Reminder[])),
      getPending: () => ({ notifications: this.reminders }),
      cancel: ({ notifications }) => {
        const ids = (notifications as Reminder[]).map(({ id }) => id);
        this.reminders = this.reminders.filter(({ id }) => !ids.includes(id));
      },
      removeAllDeliveredNotifications: () => {},
    },
    SecureStoragePlugin: {
      keys: () => ({ value: [...this.#secrets.keys()] }),
      get: ({ key }) => ({ value: this.#secrets.get(key) }),
      set: ({ key, value }) => void this.#secrets.set(key, value),
    },
  } satisfies Record<string, Methods>;

  protected takePhoto(): object {
    if (this.photo === null) throw new Error('User cancelled photos app');
    return { dataUrl: this.photo };
  }

  /** Makes the page its web view, from the next address on. */
  async show(page: Page): Promise<void> {
    this.page = page;
    const headers = Object.entries(this.plugins).map(([name, methods]) => ({
      name,
      methods: [{ name: 'addListener' }, ...Object.keys(methods).map((name) => ({ name, rtype: 'promise' }))],
    }));
    await page.exposeFunction('callPhone', (call: Call) => this.#answer(call));
    await page.addInitScript(`{
      const call = async (what) => Capacitor.fromNative(await callPhone(what));
      ${this.door};
      window.Capacitor = { Plugins: {}, PluginHeaders: ${JSON.stringify(headers)} };
      ${bridge}
    }`);
  }

  /** The driver takes up the app again. */
  async resume(): Promise<void> {
    const callbackId = this.#listeners.get('resume');
    await this.page?.evaluate(`Capacitor.fromNative({ callbackId: '${callbackId}', success: true })`);
  }

  async #answer({ callbackId, methodName, options, pluginId }: Call): Promise<object> {
    if (methodName === 'addListener') {
      this.#listeners.set(options.eventName, callbackId);
      const isLate = options.eventName === 'appRestoredResult' && this.latePhoto !== null;
      return isLate ? { callbackId, success: true, data: this.latePhoto } : {};
    }
    try {
      return { callbackId, success: true, data: await this.plugins[pluginId]?.[methodName]?.(options) };
    } catch (error) {
      const { code, message } = error as { code?: string; message: string };
      return { callbackId, success: false, error: { code, message } };
    }
  }
}

type Permission = 'coarse' | 'fine' | 'notifications';
const questions = { location: ['coarse', 'fine'], notifications: ['notifications'] } as const;
type Question = keyof typeof questions;

export class Android extends NativePhone {
  /** "rough": it is on, but Google may not help with the networks around, and offers that in a question of its own. */
  positioning: 'exact' | 'rough' | 'off' = 'exact';
  /** How often the driver has said no to that. */
  refusals = 0;
  /** Then it ends the app while the camera lies over it. */
  lacksMemory = false;
  /** The questions that the driver has read. */
  readonly asked: Question[] = [];
  private readonly states = { coarse: 'prompt', fine: 'prompt', notifications: 'prompt' };
  /** For each plug-in the calls that wait for an answer of the driver. */
  readonly #waiting = { location: [], notifications: [] } as Record<Question, ((answer: unknown) => void)[]>;
  #isAsking = false;
  readonly #albums: unknown[] = [];

  constructor(private readonly allowed: readonly Permission[]) {
    super();
  }

  protected readonly door = 'window.androidBridge = { postMessage: (text) => call(JSON.parse(text)) }';
  protected readonly plugins = {
    ...this.common,
    Camera: {
      // An app of its own, which lies over this one.
      getPhoto: () => {
        if (!this.lacksMemory) {
          setTimeout(200).then(() => this.resume());
          return this.takePhoto();
        }
        this.latePhoto = { pluginId: 'Camera', success: true, data: this.takePhoto() };
        setTimeout(200).then(() => this.page?.reload());
        return new Promise(() => {});
      },
    },
    Media: {
      getAlbums: () => ({ albums: this.#albums.map((name) => ({ name, identifier: `/media/${name}` })) }),
      createAlbum: ({ name }) => {
        if (this.#albums.includes(name)) throw new Error('Album already exists');
        this.#albums.push(name);
      },
      savePhoto: ({ albumIdentifier, fileName }) => {
        if (!albumIdentifier) throw new Error('Album identifier required');
        this.gallery.push(fileName);
      },
    },
    Geolocation: {
      checkPermissions: () => this.#locationStates(),
      requestPermissions: () => {
        const known = this.#locationStates();
        return known.location === 'granted' ? known : this.#ask('location', () => this.#locationStates());
      },
      getCurrentPosition: ({ enableHighAccuracy }) => {
        const isAllowed = this.states[enableHighAccuracy ? 'fine' : 'coarse'] === 'granted';
        return isAllowed ? this.#find() : this.#ask('location', () => this.#find());
      },
    },
    LocalNotifications: {
      ...this.common.LocalNotifications,
      checkPermissions: () => ({ display: this.states.notifications }),
      requestPermissions: () => {
        // Other than above, what is not allowed yet is "denied" here.
        const state = () => ({ display: this.states.notifications === 'granted' ? 'granted' : 'denied' });
        return state().display === 'granted' ? state() : this.#ask('notifications', state);
      },
    },
  } satisfies Record<string, Methods>;

  #locationStates() {
    if (this.positioning === 'off') throw failure('OS-PLUG-GLOC-0007');
    const { coarse, fine } = this.states;
    return { coarseLocation: coarse, location: coarse === 'granted' ? fine : coarse };
  }

  async #find() {
    if (this.states.coarse !== 'granted') throw failure('OS-PLUG-GLOC-0003');
    if (this.positioning === 'exact') return { timestamp: Date.now(), coords: this.position };
    this.refusals++;
    setTimeout(200).then(() => this.resume());
    throw failure('OS-PLUG-GLOC-0009');
  }

  /**
   * Only one question is shown at a time; another one is answered at once, with nothing. An answer goes to the plug-in's
   * call that has waited longest, whatever that has asked for. A question lies over the app: its end is a "resume".
   */
  #ask(question: Question, answer: () => unknown): Promise<unknown> {
    const waiting = this.#waiting[question];
    const answered = new Promise((resolve) => waiting.push(resolve));
    const end = () => waiting.shift()?.((async () => answer())());
    if (this.#isAsking) end();
    else {
      this.#show(question)
        .then(end)
        .then(() => this.resume());
    }
    return answered;
  }

  async #show(question: Question): Promise<void> {
    this.#isAsking = true;
    this.asked.push(question);
    await setTimeout(200);
    for (const permission of questions[question]) {
      const refused = this.states[permission] === 'prompt' ? 'prompt-with-rationale' : 'denied';
      this.states[permission] = this.allowed.includes(permission) ? 'granted' : refused;
    }
    this.#isAsking = false;
  }
}

export class IPhone extends NativePhone {
  #isListening = true;

  protected readonly door = 'window.webkit = { messageHandlers: { bridge: { postMessage: call } } }';
  protected readonly plugins = {
    ...this.common,
    Camera: { getPhoto: () => this.takePhoto() },
    Media: { savePhoto: ({ fileName }) => void this.gallery.push(fileName) },
    Geolocation: {
      getCurrentPosition: () => {
        // After an error, it hears of no position and answers nobody until a watch is cleared, whichever.
        if (!this.#isListening) return new Promise(() => {});
        this.#isListening = this.position !== null;
        if (!this.#isListening) throw failure('OS-PLUG-GLOC-0002');
        return { timestamp: Date.now(), coords: this.position };
      },
      clearWatch: () => {
        this.#isListening = true;
      },
    },
  } satisfies Record<string, Methods>;
}
