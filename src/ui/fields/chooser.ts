import { modalController } from '@ionic/core/components';
import type { Owner } from '../owner.ts';
import { openOverlay } from '../shell/overlays.ts';
import { settingsForPlatform } from '../shell/PageShell.ts';
import { openBeside } from '../shell/popover.ts';
import './fields.css';

/**
 * Shows something to choose from, between "Cancel" and "Done": as a sheet at the bottom on phones, beside its field on
 * tablets. True for "Done".
 */
export async function choose(
  owner: Owner,
  anchor: HTMLElement,
  title: string,
  content: HTMLElement,
  display = settingsForPlatform().display,
): Promise<boolean> {
  let done = false;
  const button = (text: string, isDone: boolean) => {
    const element = document.createElement('ion-button');
    element.fill = 'clear';
    element.textContent = text;
    element.addEventListener('click', () => {
      done = isDone;
      overlay.close();
    });
    return element;
  };
  const heading = document.createElement('h2');
  heading.textContent = title;
  const header = document.createElement('header');
  header.append(button('Cancel', false), heading, button('Done', true));
  const component = document.createElement('div');
  component.className = 'chooser';
  component.append(header, content);

  const htmlAttributes = { role: 'dialog', 'aria-label': title };
  const overlay = openOverlay(
    owner,
    display === 'bubble'
      ? openBeside(anchor, component, htmlAttributes)
      : modalController.create({ component, htmlAttributes, cssClass: 'chooser-sheet' }),
  );
  await overlay.closed;
  return done;
}
