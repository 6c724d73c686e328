import type { KeyValueStorage } from '../platform/storage.ts';
import { decodeValue, encodeValue, UserImpl } from '../wire/index.ts';

const key = 'signed.in.user';

/** Who is signed in at the server, as far as the app knows; kept for the next start. */
export class SignedInUser {
  readonly #storage: KeyValueStorage;
  #user: UserImpl | null;

  constructor(storage: KeyValueStorage) {
    this.#storage = storage;
    this.#user = this.#read();
  }

  /** Null: the app doesn't know. That nobody is signed in is known too, and is the anonymous user. */
  get(): UserImpl | null {
    return this.#user;
  }

  set(user: UserImpl): void {
    this.#user = user;
    if (user.isAnonymous) {
      this.#storage.removeItem(key);
      return;
    }
    const kept = user.copy();
    // A credential, which only the encrypted `LocalUser` may keep.
    kept.properties = new Map([...(user.properties ?? [])].filter(([name]) => name !== 'account.token'));
    try {
      this.#storage.setItem(key, encodeValue(kept));
    } catch (error) {
      console.error('The signed-in user is known until the app ends only.', error);
    }
  }

  forget(): void {
    this.#user = null;
    this.#storage.removeItem(key);
  }

  #read(): UserImpl | null {
    try {
      const user = decodeValue(this.#storage.getItem(key) ?? 'null');
      return user instanceof UserImpl ? user : null;
    } catch (error) {
      console.error('The user of the last start can no longer be read.', error);
      return null;
    }
  }
}
