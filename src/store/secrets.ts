import { xchacha20poly1305 } from '@noble/ciphers/chacha.js';
import { bytesToUtf8, managedNonce, utf8ToBytes } from '@noble/ciphers/utils.js';
import { fromBase64, toBase64 } from '../records/index.ts';

/** Keeps credentials unreadable at rest. */
export interface Cipher {
  encrypt(text: string): string;
  /** Null for what another key encrypted. A text that was stored before there was encryption comes back as it is. */
  decrypt(text: string): string | null;
}

const mark = 'enc1:';

/** `key`: 32 bytes. */
export function createCipher(key: Uint8Array): Cipher {
  const cipher = managedNonce(xchacha20poly1305)(key);
  return {
    encrypt: (text) => mark + toBase64(cipher.encrypt(utf8ToBytes(text))),
    decrypt(text) {
      if (!text.startsWith(mark)) return text;
      try {
        return bytesToUtf8(cipher.decrypt(fromBase64(text.slice(mark.length))));
      } catch {
        return null;
      }
    },
  };
}
