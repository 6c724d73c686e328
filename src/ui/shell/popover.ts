import { popoverController } from '@ionic/core/components';
import { iconNamed } from '../icons.ts';
import type { Owner } from '../owner.ts';
import { openOverlay } from './overlays.ts';
import type { SheetItem } from './sheets.ts';

/** A small menu beside what was tapped. The chosen item, or `null`. */
export async function showPopover<T extends SheetItem>(
  owner: Owner,
  anchor: Element,
  items: readonly T[],
): Promise<T | null> {
  let chosen: T | null = null;
  const list = document.createElement('ion-list');
  list.className = 'popover-menu';
  list.lines = 'full';
  for (const item of items) {
    const row = document.createElement('ion-item');
    row.button = true;
    row.detail = false;
    if (item.icon !== undefined) row.append(iconNamed(item.icon, 'start'));
    row.append(item.text);
    row.addEventListener('click', () => {
      chosen = item;
      overlay.close();
    });
    list.append(row);
  }
  const overlay = openOverlay(owner, openBeside(anchor, list));
  await overlay.closed;
  return chosen;
}

export const openBeside = (
  anchor: Element,
  component: HTMLElement,
  htmlAttributes: Readonly<Record<string, string>> = {},
) => popoverController.create({ component, htmlAttributes, event: anchoredAt(anchor), arrow: false });

/** Ionic finds the place of a popover by the event that asks for it. */
function anchoredAt(anchor: Element): Event {
  return { target: anchor } as unknown as Event;
}
