import type { Arguments, CallName, Reply } from '../../wire/index.ts';
import type { AppServices } from '../AppServices.ts';
import type { Owner } from '../owner.ts';

/** Nothing was asked: the phone has no connection. */
export class NotConnected extends Error {
  constructor() {
    super('No connection to server.');
  }
}

/** Shows that the driver has to wait, and returns what ends that. */
export type Wait = () => () => void;

/** The driver goes on meanwhile. */
export const noWait: Wait = () => () => {};

/** A button that stays out of use while its work goes on. */
export const busyButton =
  (button: HTMLIonButtonElement, caption = button.textContent ?? ''): Wait =>
  () => {
    const content = [...button.childNodes];
    const spinner = document.createElement('ion-spinner');
    spinner.ariaHidden = 'true';
    spinner.slot = 'start';
    button.replaceChildren(spinner, caption);
    button.disabled = true;
    return () => {
      button.replaceChildren(...content);
      button.disabled = false;
    };
  };

/**
 * Asks the server something for which the driver waits. Fails at once without a connection, and when the connection is
 * lost before the answer. Once `owner` has gone it never ends: nothing follows from what nobody waits for any more.
 *
 * `always` hears of the reply however late it comes: what the server has done may concern the phone as well. It also
 * learns whether the driver waited until then. Otherwise he thinks that nothing was done.
 */
export function askServer<Name extends CallName>(
  {
    events,
    exceptions,
    messages,
    remote,
  }: Pick<AppServices, 'events' | 'exceptions' | 'messages' | 'remote'>,
  owner: Owner,
  wait: Wait,
  name: Name,
  values: Arguments<Name>,
  always: (reply: Reply<Name>, isAwaited: boolean) => void = () => {},
): Promise<Reply<Name>> {
  if (!messages.isOnline()) return Promise.reject(new NotConnected());
  return new Promise((resolve, reject) => {
    let isWaiting = true;
    const stopWaiting = wait();
    const end = (tell: () => void) => {
      if (!isWaiting) return;
      isWaiting = false;
      stopListening();
      stopWaiting();
      if (!owner.gone) tell();
    };
    const stopListening = events.on('BusError', () => {
      takeBack();
      end(() => reject(new Error('The connection was lost.')));
    });
    const takeBack = remote.call(
      name,
      values,
      (reply) => {
        const isAwaited = isWaiting && !owner.gone;
        end(() => resolve(reply));
        // Last: a full storage may refuse what it keeps, and nobody must wait for that.
        always(reply, isAwaited);
      },
      (error) => {
        // A wrong old password says nothing about who is signed in.
        if (name !== 'changePassword') exceptions.handle(error);
        end(() => reject(error));
      },
    );
  });
}
