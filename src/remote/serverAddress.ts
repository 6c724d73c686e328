import { servicePath } from '../wire/index.ts';

const ownMachine = new Set(['localhost', '127.0.0.1', '[::1]']);

/**
 * Where the server answers: the bus, or the upload of positions. `origin` is the build's setting; without one, the app
 * asks where it came from itself. Passwords and positions travel there, so it must be encrypted.
 */
export function serverAddress(origin: string, name: 'bus' | 'Location'): string {
  const address = new URL(`${servicePath}${name}`, origin || location.origin);
  if (address.protocol !== 'https:' && !ownMachine.has(address.hostname))
    throw new Error('The server address must begin with "https://".');
  return address.href;
}
