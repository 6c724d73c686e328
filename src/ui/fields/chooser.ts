import { modalController } from '@ionic/core/components';
import type { Owner } from '../owner.ts';
import { openOverlay } from '../shell/overlays.ts';
import { settingsForPlatform } from '../shell/PageShell.ts';
import { openBeside } from '../shell/popover.ts';
import './fields.css';

/** Long after a wheel has come to rest by itself. */
const longestRoll = 5000;

/** The wheels of what the driver chooses from, those of dates included. */
function* wheelsIn(content: ParentNode): Iterable<HTMLIonPickerColumnElement> {
  yield* content.querySelectorAll('ion-picker-column');
  for (const { shadowRoot } of content.querySelectorAll('ion-datetime')) {
    if (shadowRoot) yield* wheelsIn(shadowRoot);
  }
}

/** Whether a wheel does not have the value yet that the driver sees in its middle. */
function isRolling(wheel: HTMLIonPickerColumnElement): boolean {
  const { top, height } = wheel.getBoundingClientRect();
  const middle = top + height / 2;
  const seen = [...wheel.querySelectorAll('ion-picker-column-option')].find((option) => {
    const row = option.getBoundingClientRect();
    return row.top <= middle && middle < row.bottom;
  });
  return seen !== undefined && seen.value !== wheel.value;
}

/** Wheels roll on after the finger has left them, and only at rest do they say where they stand. */
async function wheelsAtRest(content: ParentNode): Promise<void> {
  const latest = performance.now() + longestRoll;
  while ([...wheelsIn(content)].some(isRolling) && performance.now() < latest) {
    await new Promise((drawn) => setTimeout(drawn, 50));
  }
}

/**
 * Shows something to choose from, between "Cancel" and "Done": as a sheet at the bottom, or in a bubble beside its field.
 * True for "Done".
 */
export async function choose(
  owner: Owner,
  anchor: HTMLElement,
  title: string,
  content: HTMLElement,
  display = settingsForPlatform().display,
): Promise<boolean> {
  let done: boolean | null = null;
  const button = (text: string, isDone: boolean) => {
    const element = document.createElement('ion-button');
    element.fill = 'clear';
    element.textContent = text;
    element.addEventListener('click', async () => {
      if (isDone) await wheelsAtRest(component);
      // "Cancel" may come while "Done" still waits.
      done ??= isDone;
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
  return done === true;
}
