import { randomInt } from 'node:crypto';
import { appendFileSync, existsSync, readFileSync } from 'node:fs';

const file = '.env.local';
const characters = 'ABCDEFGHIJKLMNOPQRSTUVWXYZ0123456789';

/**
 * App and server must agree on the sign-in prefix, and a stored driver must still be known after the next start.
 * So one is made up for this machine where the builder gives none.
 */
export function completeSettings() {
  const settings = existsSync(file) ? readFileSync(file, 'utf8') : '';
  if (process.env.VITE_SIGN_IN_NAME_PREFIX || /^VITE_SIGN_IN_NAME_PREFIX=/m.test(settings)) return;
  const prefix = Array.from({ length: 22 }, () => characters[randomInt(characters.length)]).join('');
  appendFileSync(
    file,
    `${settings && !settings.endsWith('\n') ? '\n' : ''}VITE_SIGN_IN_NAME_PREFIX=${prefix}@\n`,
  );
}
