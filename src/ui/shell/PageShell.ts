import { isPlatform, menuController } from '@ionic/core/components';

/** The phone's page around the pages: scrolling, side menus, keyboard, and the kind of phone it is. */

const content = () => document.querySelector<HTMLIonContentElement>('#main-content-pane');

export const scrollTop = () => content()?.scrollToTop(0);
export const scrollBottom = () => content()?.scrollToBottom(0);

/** Keeps something in view below the page, until the returned function is called. */
export function showFooter(id: 'footer' | 'footer-2', content: HTMLElement): () => void {
  const footer = document.getElementById(id);
  footer?.replaceChildren(content);
  footer?.classList.remove('removed');
  return () => {
    footer?.classList.add('removed');
    footer?.replaceChildren();
  };
}

/** Holds the page still under a finger that draws; it moves again when the returned function is called. */
export function scrollLock(): () => void {
  const pane = content();
  if (pane === null) return () => {};
  pane.scrollY = false;
  return () => {
    pane.scrollY = true;
  };
}

/** Takes the focus away from the text being typed: the keyboard goes with it. Any other element keeps it. */
export function closeKeyboard(): void {
  const focused = document.activeElement;
  if (focused instanceof HTMLInputElement || focused instanceof HTMLTextAreaElement) focused.blur();
}

/**
 * Many drivers tap twice, or again when a slow phone has not answered yet. What the first tap opens must neither open a
 * second time nor take the second tap for its own: a shield takes it, until it is removed or some time has passed.
 */
export function raiseShield(longest = 3000): () => void {
  const shield = document.createElement('div');
  shield.className = 'shield';
  document.body.append(shield);
  const remove = () => shield.remove();
  shield.animate([], longest).addEventListener('finish', remove);
  return remove;
}

let menusAreActive = false;

/** Whether the driver can open the side menus, by button or by dragging the page. */
export function setMenuActive(active: boolean): void {
  menusAreActive = active;
  for (const menu of document.querySelectorAll('ion-menu')) menu.swipeGesture = active;
}

/**
 * While a menu closes, it takes the focus back from the new page, to its last entry, and would open there next time.
 * Whoever leaves it without a choice goes on where he was.
 */
export function watchMenus(): void {
  for (const menu of document.querySelectorAll('ion-menu')) {
    menu.addEventListener('ionWillOpen', () => menu.querySelector('ion-content')?.scrollToTop(0));
    menu.addEventListener('ionDidClose', ({ detail: { role } }) => {
      const next = role === undefined ? document.getElementById('rootPanel') : menuOpener;
      // It holds the focus until it has told that it is closed.
      queueMicrotask(() => (next as HTMLElement | null)?.focus());
    });
  }
}

/** What had the focus when the menu was asked for. */
let menuOpener: Element | null = null;

async function toggleMenu(side: 'start' | 'end'): Promise<void> {
  if (!menusAreActive) return;
  const { activeElement } = document;
  // The button itself stands inside Ionic's.
  menuOpener = activeElement?.shadowRoot?.activeElement ?? activeElement;
  await menuController.toggle(side);
}
export const openLeftMenu = () => toggleMenu('start');
export const openRightMenu = () => toggleMenu('end');

/** Whoever knows the menu taps an entry before it has slid in, and only an open one can close. */
export async function closeMenus(): Promise<void> {
  while (await menuController.isAnimating()) await new Promise(requestAnimationFrame);
  await menuController.close();
}

export const isIOS = () => isPlatform('ios');
export const isIPad = () => isPlatform('ipad');
export const isAndroid = () => isPlatform('android');
export const isWindowsPhone = () => navigator.userAgent.includes('Windows Phone');

interface PickerSettings {
  readonly theme: string;
  /** "bottom" is a sheet at the lower edge, "bubble" a popover beside the field. */
  readonly display: 'bottom' | 'bubble';
}

/** How pickers are shown on this phone or tablet. */
export function settingsForPlatform(): PickerSettings {
  if (isWindowsPhone()) return { theme: 'wp-light', display: 'bubble' };
  if (isIOS()) return { theme: 'ios7', display: isIPad() ? 'bubble' : 'bottom' };
  const display = document.documentElement.clientWidth <= 640 ? 'bottom' : 'bubble';
  return { theme: isAndroid() ? 'android-holo-light' : '', display };
}
