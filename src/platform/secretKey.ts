import { database, result, written } from './database.ts';
import { attempt, isPhone } from './device.ts';

const name = 'credentials';

interface KeyStore {
  read(): Promise<Uint8Array | null>;
  write(key: Uint8Array): Promise<void>;
}

/** The phone's keychain or key store. */
const phoneKeys: KeyStore = {
  async read() {
    const { SecureStoragePlugin } = await import('capacitor-secure-storage-plugin');
    const { value: names } = await SecureStoragePlugin.keys();
    if (!names.includes(name)) return null;
    const { value } = await SecureStoragePlugin.get({ key: name });
    return Uint8Array.from(atob(value), (character) => character.charCodeAt(0));
  },
  async write(key) {
    const { SecureStoragePlugin } = await import('capacitor-secure-storage-plugin');
    await SecureStoragePlugin.set({ key: name, value: btoa(String.fromCharCode(...key)) });
  },
};

/** A browser has no such place. There the key lies at least apart from what it protects. */
const browserKeys: KeyStore = {
  async read() {
    return (await result((await database()).transaction('keys').objectStore('keys').get(name))) ?? null;
  },
  async write(key) {
    const transaction = (await database()).transaction('keys', 'readwrite', { durability: 'strict' });
    transaction.objectStore('keys').put(key, name);
    await written(transaction);
  },
};

/**
 * The 32 bytes under which credentials are encrypted at rest, made at the first start. One that cannot be read is
 * replaced: phones that were set up from the backup of another have its entry, yet not what opens it. Where the new one
 * cannot be kept either, it is good for this run only. What it protects is then unreadable afterwards, and the driver is
 * asked for the password again.
 */
export async function secretKey(store: KeyStore = isPhone() ? phoneKeys : browserKeys): Promise<Uint8Array> {
  try {
    const known = await store.read();
    if (known) return known;
  } catch (error) {
    console.error('The key to the credentials cannot be read.', error);
  }
  const fresh = crypto.getRandomValues(new Uint8Array(32));
  await attempt('keep the key to the credentials', () => store.write(fresh));
  return fresh;
}
