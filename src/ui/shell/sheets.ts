import { actionSheetController } from '@ionic/core/components';
import type { DutyStatus } from '../../records/DutyStatus.ts';
import '../icons.ts';
import type { Owner } from '../owner.ts';
import { openOverlay } from './overlays.ts';

export interface SheetItem {
  readonly text: string;
  readonly icon?: string;
  /** Gives the icon the colours of that status. */
  readonly status?: DutyStatus;
}

/** Lets the driver choose one of the items from a sheet at the bottom; `null` for "Cancel". */
export async function showActionSheet<T extends SheetItem>(
  owner: Owner,
  title: string,
  items: readonly T[],
): Promise<T | null> {
  const sheet = actionSheetController.create({
    header: title,
    buttons: [
      ...items.map(({ text, icon, status }, index) => ({
        text,
        icon,
        htmlAttributes: status && { 'data-status': status },
        role: `item ${index}`,
      })),
      { text: 'Cancel', role: 'cancel' },
    ],
  });
  const role = await openOverlay(owner, sheet).closed;
  return items.find((_, index) => role === `item ${index}`) ?? null;
}

const titleHeight = 56;
const itemHeight = 58;

/** How many of `count` items a screen has room for, if the others follow behind a "More". */
function itemsOnPage(count: number, screenHeight: number): number {
  const room = Math.max(1, Math.floor((screenHeight - titleHeight) / itemHeight) - 1);
  return room + 1 < count ? room : count;
}

/** The same for a list that may be longer than the screen: its last item leads to the rest. */
export async function showPagedActionSheet<T extends SheetItem>(
  owner: Owner,
  title: string,
  items: readonly T[],
): Promise<T | null> {
  const more = { text: 'More', icon: 'dots' };
  const shown = itemsOnPage(items.length, document.documentElement.clientHeight);
  const page = shown < items.length ? [...items.slice(0, shown), more] : items;
  const chosen = await showActionSheet(owner, title, page);
  return chosen === more ? showPagedActionSheet(owner, title, items.slice(shown)) : (chosen as T | null);
}
