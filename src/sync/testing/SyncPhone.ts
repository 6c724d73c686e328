import { vi } from 'vitest';
import type { FailingStorage } from '../../platform/testing/FailingStorage.ts';
import { Driver } from '../../records/index.ts';
import { DefaultExceptionHandler } from '../../services/DefaultExceptionHandler.ts';
import { TaskManager } from '../../services/TaskManager.ts';
import { driverUuid, TestPhone } from '../../services/testing/phone.ts';
import { type CallName, UserImpl } from '../../wire/index.ts';

interface Asked {
  readonly name: CallName;
  readonly values: readonly unknown[];
  readonly reply: (value: unknown) => void;
  readonly fail: (error: Error) => void;
}

/** The server, as far as a test answers for it. Only who is signed in is known at once. */
class FakeRemote {
  online = true;
  isTransferring = false;
  session: string | null = 'morning';
  signInNumber = 0;
  user = new UserImpl({ name: '77' });
  /** Calls without an answer, oldest first. */
  asked: Asked[] = [];

  readonly isOnline = () => this.online;

  readonly call = (
    name: CallName,
    values: readonly unknown[],
    reply: (value: never) => void,
    fail: (error: Error) => void = () => {},
  ) => {
    const asked: Asked = { name, values, reply: reply as Asked['reply'], fail };
    if (name === 'getUser') reply(this.user as never);
    else this.asked.push(asked);
    // What a test has taken has left.
    return () => {
      const isBack = this.asked.includes(asked);
      this.asked = this.asked.filter((other) => other !== asked);
      return isBack;
    };
  };

  /** Takes the oldest call of that name, to answer it. */
  next(name: CallName): Asked {
    const found = this.asked.find((asked) => asked.name === name);
    if (!found) throw new Error(`Nobody has asked for ${name}.`);
    this.asked = this.asked.filter((asked) => asked !== found);
    return found;
  }
}

/** A phone with all that the synchronisation works with, and one account that keeps its driver. */
export class SyncPhone extends TestPhone {
  readonly remote = new FakeRemote();
  readonly tasks = new TaskManager(this.clock);
  readonly reLogin = vi.fn();
  size = 0;
  readonly storedSize = () => this.size;
  readonly exceptions = new DefaultExceptionHandler(this);
  readonly toasts: string[] = [];
  readonly toastError = (text: string) => void this.toasts.push(text);
  readonly toastSuccess = (text: string) => void this.toasts.push(text);

  constructor(storage: FailingStorage | null = null) {
    super(storage);
    if (!storage) this.receive(new Driver({ assetId: '77', accountId: '77', uuid: driverUuid }));
    this.cache.loadAll();
  }

  /** Kills the app and starts it again. */
  override restart(): SyncPhone {
    this.storage.changesLeft = Number.POSITIVE_INFINITY;
    return new SyncPhone(this.storage);
  }
}
