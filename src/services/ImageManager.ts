import type { TakePhoto } from '../platform/camera.ts';
import type { Clock } from '../platform/clock.ts';
import type { Files } from '../platform/files.ts';
import {
  DriverCargoManifest,
  FuelLogEvent,
  LocalImage,
  LogEvent,
  type RecordBase,
} from '../records/index.ts';
import type { Remote } from '../remote/Remote.ts';
import type { EntityDao } from '../store/EntityDao.ts';
import { dayMs, hasPassed, hourMs, minuteMs } from '../time/zones.ts';
import { isUnauthenticated } from '../wire/index.ts';
import type { AccountService } from './AccountService.ts';
import type { LogCache } from './cache/LogCache.ts';
import type { AppEvents } from './events.ts';
import type { RepeatingTask, TaskManager } from './TaskManager.ts';

/** Where a page shows a record's picture. */
export interface ImageTarget {
  showLoading(): void;
  showPicture(dataUrl: string): void;
  clearPicture(): void;
}

export interface ImageCaptureCallback {
  /** The picture is safe on the phone. The record keeps this name. */
  onImageSaved(imageName: string): void;
  /** There is no new picture; the driver has been told. */
  onImageFailed(): void;
}

/** What it needs of the other services. */
interface ImageSurroundings {
  readonly clock: Clock;
  readonly events: AppEvents;
  readonly tasks: TaskManager;
  /** The pictures, as text, in a directory of their own. */
  readonly files: Files;
  readonly takePhoto: TakePhoto;
  readonly account: Pick<AccountService, 'getLocalUser'>;
  /** What is known of each picture that has a file on this phone. */
  readonly localImages: EntityDao<LocalImage>;
  readonly cache: Pick<LogCache, 'list'>;
  readonly remote: Pick<Remote, 'ask' | 'isOnline'>;
  readonly toastError: (message: string) => void;
}

const keptFor = 14 * dayMs;

/** A picture's name comes from records, so from the server too, and names a file. */
const isImageName = (name: string) => /^\d+-/.test(name);
const fileName = (imageName: string) => imageName.replace(/[/\\]/g, '_');
const isPicture = (text: string | null): text is string => text?.startsWith('data:image/') ?? false;

/** Fields that hold a picture's name, whatever they are called. */
const pictureFields = ['pictureBase64', 'deliveryPictureBase64'];
const shows = (record: RecordBase, imageName: string) =>
  pictureFields.some((field) => Reflect.get(record, field) === imageName);

/**
 * Takes pictures for records and shows them again. A picture is a file on the phone first; the server is given it, and
 * asked for it where the file is missing.
 */
export class ImageManager {
  readonly #with: ImageSurroundings;
  /** The picture that each target shows last, so that an answer that comes late does not cover a newer one. */
  readonly #wanted = new WeakMap<ImageTarget, string>();
  readonly #fetches = new Map<string, Promise<string | null>>();
  #purged = false;
  /** Stands for the run that sends pictures, if there is one. */
  #sending: object | null = null;
  /** Ends with the last synchronisation. Over a slow line, records would wait for minutes behind each picture. */
  #recordsFirst = Promise.resolve();
  /** Pictures that could not be sent, with the pause before the next try. */
  readonly #postponed = new Map<string, { readonly since: number; readonly pause: number }>();

  constructor(surroundings: ImageSurroundings) {
    this.#with = surroundings;
    const { events } = surroundings;
    events.on('CacheEntityAdded', ({ entity }) => this.#keepLocally(entity));
    events.on('CacheEntityUpdated', ({ entity }) => this.#keepLocally(entity));
    events.on('CacheEntityDeleted', ({ entity }) => entity && this.#forget(entity));
    events.on('SyncStart', () => {
      this.#recordsFirst = new Promise((resolve) => {
        const stop = events.on('SyncComplete', () => {
          stop();
          resolve();
        });
      });
    });
  }

  init(): void {
    const task: RepeatingTask = {
      name: 'ImageSyncRepeatingTask',
      needsExecuted: () => !this.#purged || this.hasUnsentImages(),
      execute: async () => {
        await this.#purge();
        await this.#sendUnsent();
      },
    };
    this.#with.tasks.addTask(task);
  }

  /** Opens the camera. When the driver changes their mind, everything stays as it was. */
  async takePicture(target: ImageTarget, callback: ImageCaptureCallback): Promise<void> {
    const failed = (message: string, error: unknown) => {
      console.error(message, error);
      target.clearPicture();
      callback.onImageFailed();
      this.#with.toastError(message);
    };
    let picture: string | null;
    this.#with.events.fire('CameraOpens');
    try {
      picture = await this.#with.takePhoto();
    } catch (error) {
      return failed('Failed to open camera!', error);
    }
    if (picture === null) return;

    let name: string;
    try {
      name = await this.keep(picture);
    } catch (error) {
      return failed('Failed to save picture!', error);
    }
    this.#wanted.set(target, name);
    target.showPicture(picture);
    callback.onImageSaved(name);
    await this.#sendUnsent();
  }

  /** Returns the name that the record keeps. */
  async keep(picture: string): Promise<string> {
    const user = this.#with.account.getLocalUser();
    if (!user) throw new Error('Nobody is signed in.');
    if (!isPicture(picture)) throw new Error('The camera gave no picture.');
    const name = `${this.#with.clock.now()}-${user.accountId}`;
    await this.#with.files.write(fileName(name), picture);
    this.#note(name, false);
    return name;
  }

  /** Shows a record's picture, from the phone where it is there. */
  async showImage(target: ImageTarget, name: string): Promise<void> {
    this.#wanted.set(target, name);
    target.showLoading();
    const picture = (await this.#read(name)) ?? (await this.#fetch(name));
    if (this.#wanted.get(target) !== name) return;
    if (picture === null) target.clearPicture();
    else target.showPicture(picture);
  }

  /** Whether a picture would be lost if the driver signed out now. */
  hasUnsentImages(): boolean {
    return this.#unsent().length > 0;
  }

  /** Signing out leaves no picture behind, and no call whose answer will never come. */
  async clear(): Promise<void> {
    this.#sending = null;
    this.#fetches.clear();
    this.#postponed.clear();
    await this.#with.files.removeAll();
  }

  #unsent(): string[] {
    const unsent = this.#with.localImages.findAll().filter(({ savedRemote }) => !savedRemote);
    return unsent.map(({ recordId }) => recordId as string);
  }

  #note(name: string, savedRemote: boolean): void {
    const { clock, localImages } = this.#with;
    localImages.put(new LocalImage({ recordId: name, savedRemote, dateStored: clock.now() }));
  }

  async #read(name: string): Promise<string | null> {
    if (!isImageName(name)) return null;
    try {
      const text = await this.#with.files.read(fileName(name));
      return isPicture(text) ? text : null;
    } catch (error) {
      console.error(`Failed to read the picture ${name}.`, error);
      return null;
    }
  }

  /** The server's picture, kept on the phone from now on. Whoever asks meanwhile waits for the same answer. */
  #fetch(name: string): Promise<string | null> {
    const fetch = this.#fetches.get(name) ?? this.#download(name);
    this.#fetches.set(name, fetch);
    return fetch.finally(() => this.#fetches.delete(name));
  }

  async #download(name: string): Promise<string | null> {
    await this.#recordsFirst;
    if (!isImageName(name) || !this.#with.remote.isOnline()) return null;
    let picture: string | null;
    try {
      const answer = await this.#with.remote.ask('getRecordImageByRecordId', name);
      picture = answer?.recordId === name ? answer.image : null;
    } catch (error) {
      console.error(`The server did not give the picture ${name}.`, error);
      return null;
    }
    if (!isPicture(picture)) return null;
    try {
      await this.#with.files.write(fileName(name), picture);
      this.#note(name, true);
    } catch (error) {
      console.error(`Failed to keep the picture ${name}.`, error);
    }
    return picture;
  }

  async #keepLocally(record: RecordBase): Promise<void> {
    const name = this.#followedImage(record);
    if (name !== null && (await this.#read(name)) === null) await this.#fetch(name);
  }

  #forget(record: RecordBase): void {
    const name = this.#followedImage(record);
    if (name !== null) this.#deleteLocalImage(name);
  }

  /** Only loads and fuel bring their pictures along; those of other records are fetched when they are looked at. */
  #followedImage(record: RecordBase): string | null {
    return record instanceof DriverCargoManifest || record instanceof FuelLogEvent
      ? record.pictureBase64
      : null;
  }

  async #deleteLocalImage(name: string): Promise<void> {
    const { cache, files, localImages } = this.#with;
    const records = [...cache.list(DriverCargoManifest), ...cache.list(LogEvent)];
    if (!isImageName(name) || records.some((record) => shows(record, name))) return;
    try {
      await files.remove(fileName(name));
      const image = localImages.find(name);
      if (image) localImages.remove(image);
    } catch (error) {
      console.error(`Failed to delete the picture ${name}.`, error);
    }
  }

  /** Once in each run of the app: the server keeps old pictures, the phone does not. */
  async #purge(): Promise<void> {
    if (this.#purged) return;
    this.#purged = true;
    const limit = this.#with.clock.now() - keptFor;
    for (const { dateStored, recordId, savedRemote } of this.#with.localImages.findAll()) {
      if (savedRemote && dateStored !== null && dateStored < limit)
        await this.#deleteLocalImage(recordId as string);
    }
  }

  /** The only way in which pictures go out: one after the other, and only while the server knows the driver. */
  async #sendUnsent(): Promise<void> {
    const { remote } = this.#with;
    if (this.#sending || !remote.isOnline() || this.#nextUnsent() === null) return;
    const run = {};
    this.#sending = run;
    try {
      const user = await remote.ask('getUncachedUser');
      if (!user || user.isAnonymous) return;
      for (;;) {
        await this.#recordsFirst;
        const name = this.#nextUnsent();
        if (name === null) return;
        const picture = await this.#read(name);
        if (this.#sending !== run || !remote.isOnline()) return;
        await this.#send(name, picture);
      }
    } catch (error) {
      console.error(`Save remote failed [${(error as Error).message}]`, error);
    } finally {
      if (this.#sending === run) this.#sending = null;
    }
  }

  #nextUnsent(): string | null {
    const now = this.#with.clock.now();
    const isDue = (name: string) => {
      const postponed = this.#postponed.get(name);
      return !postponed || hasPassed(postponed.pause, postponed.since, now);
    };
    return this.#unsent().find(isDue) ?? null;
  }

  /** A picture without a file may have reached the server before the file was lost. */
  async #send(name: string, picture: string | null): Promise<void> {
    try {
      if (picture !== null) await this.#with.remote.ask('addOrUpdate', name, picture);
      else if ((await this.#fetch(name)) === null) throw new Error('The picture is gone.');
      this.#note(name, true);
      this.#postponed.delete(name);
    } catch (error) {
      if (isUnauthenticated(error)) throw error;
      console.error(`Save remote failed [${(error as Error).message}]`, error);
      const pause = Math.min(2 * (this.#postponed.get(name)?.pause ?? minuteMs / 2), hourMs);
      this.#postponed.set(name, { since: this.#with.clock.now(), pause });
    }
  }
}
