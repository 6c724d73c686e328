import type { Carrier } from '../../records/index.ts';
import type { AppServices } from '../../ui/AppServices.ts';
import type { TextBox } from '../../ui/fields/textBoxes.ts';
import { askServer, busyButton } from '../../ui/forms/askServer.ts';
import { once } from '../../ui/forms/once.ts';
import type { Owner } from '../../ui/owner.ts';
import { closeKeyboard } from '../../ui/shell/PageShell.ts';

interface Answers {
  found(carrier: Carrier): void;
  notFound(number: string): void;
  failed(): void;
}

/** Looks a typed DOT number up on the server: on a tap, or on Enter once there is something in the box. */
export function searchByNumber(
  app: AppServices,
  owner: Owner,
  box: Pick<TextBox, 'onEnter' | 'text'>,
  button: HTMLIonButtonElement,
  answers: Answers,
): void {
  const wait = busyButton(button);
  const search = once(async () => {
    const number = box.text;
    let answer = () => answers.failed();
    try {
      const carrier = await askServer(app, owner, wait, 'searchForCarrierById', [number]);
      answer = () => (carrier ? answers.found(carrier) : answers.notFound(number));
    } catch (error) {
      console.error('Failed to search for Carrier by USDOT number.', error);
    }
    closeKeyboard();
    answer();
  });
  button.addEventListener('click', search);
  box.onEnter(search);
}
