import '@fontsource/dejavu-sans/latin-400.css';
import '@fontsource/dejavu-sans/latin-700.css';
import { pages } from '../../src/app/pages.ts';
import { Address, CargoManifest } from '../../src/records/index.ts';
import type { PageName } from '../../src/services/PageName.ts';
import { openLogs } from './logsFixture.ts';

const smallestTarget = 48;
const smallestText = 16;
/** A part of the screen's width. Only words that are longer than this may break, with the largest letters. */
const longestWord = 0.5;
/** The browser's measures are not always whole. */
const slack = 0.5;

/** Everything on the screen that a driver can see, also inside of components. */
function* visible(root: Element | ShadowRoot): Generator<HTMLElement> {
  // Some components of Ionic's leave out of their `children` what came later.
  const children = root instanceof ShadowRoot ? root.children : root.querySelectorAll(':scope > *');
  for (const child of children) {
    if (!(child instanceof HTMLElement) || !child.checkVisibility({ visibilityProperty: true })) continue;
    yield child;
    if (child.shadowRoot) yield* visible(child.shadowRoot);
    yield* visible(child);
  }
}

const hasText = (element: Element) =>
  [...element.childNodes].some((node) => node.nodeType === Node.TEXT_NODE && node.textContent?.trim());

/** What answers to a tap on an element: boxes and buttons fill the component around them. */
function targetOf(element: HTMLElement): Element {
  const root = element.getRootNode();
  return element.closest('ion-item') ?? (root instanceof ShadowRoot ? root.host : element);
}

/** What a button or a box is called to somebody who doesn't see it. */
function nameOf(element: HTMLElement): string {
  const root = element.getRootNode();
  const texts = element instanceof HTMLInputElement ? [...(element.labels ?? [])] : [element];
  if (root instanceof ShadowRoot) texts.push(root.host as HTMLElement);
  return (element.ariaLabel ?? texts.map(({ textContent }) => textContent).join('')).trim();
}

const isRow = (element: Element) => element.matches('ion-item, ion-item-sliding, .timeline-row');

/** What somebody stumbles over who has the page read out. */
function speechProblemsOf(element: HTMLElement): string[] {
  const problems: string[] = [];
  const isPicture = element.matches('ion-icon:not([aria-label]), ion-spinner:not([aria-label])');
  if (isPicture && !element.closest('[aria-hidden="true"]')) problems.push('is a picture without a name');
  if (element.matches('button:not([tabindex="-1"]), .native-input') && !nameOf(element)) {
    problems.push(`is a ${element.localName} without a name`);
  }
  if (element.matches('ion-list') && ![...element.children].every(isRow)) {
    problems.push('is a list with more than rows');
  }
  return problems;
}

const parentOf = (element: Element) =>
  element.assignedSlot ?? element.parentElement ?? (element.getRootNode() as ShadowRoot).host ?? null;

/** Whether a part of something lies where an element around it shows nothing, however the driver scrolls. */
function isCut({ left, right, top, bottom }: DOMRect, element: Element): boolean {
  for (let around: Element | null = element; around !== null; around = parentOf(around)) {
    const { overflowX, overflowY } = getComputedStyle(around);
    const edge = around.getBoundingClientRect();
    const isWide = left < edge.left - slack || right > edge.right + slack;
    const isHigh = top < edge.top - slack || bottom > edge.bottom + slack;
    if ((overflowX === 'hidden' && isWide) || (overflowY === 'hidden' && isHigh)) return true;
    if (overflowX === 'auto' || overflowY === 'auto') return false;
  }
  return false;
}

/** What keeps a driver from reading a text at a glance. */
function textProblemsOf(element: HTMLElement): string[] {
  const problems: string[] = [];
  for (const node of element.childNodes) {
    if (!(node instanceof Text)) continue;
    for (const { 0: word, index } of node.data.matchAll(/[^\s-]+/g)) {
      const range = document.createRange();
      range.setStart(node, index);
      range.setEnd(node, index + word.length);
      const parts = [...range.getClientRects()].filter(({ width }) => width > 0);
      const isBroken = new Set(parts.map(({ top }) => Math.round(top))).size > 1;
      const length = parts.reduce((sum, { width }) => sum + width, 0);
      if (isBroken && length < longestWord * innerWidth) problems.push(`breaks inside "${word}"`);
      if (parts.some((part) => isCut(part, element))) problems.push(`is cut at "${word}"`);
    }
  }
  return problems;
}

function problemsOf(element: HTMLElement): string[] {
  const { left, right } = element.getBoundingClientRect();
  const { fontSize, overflowX } = getComputedStyle(element);
  const problems: string[] = [];
  if (hasText(element)) {
    if (Number.parseFloat(fontSize) < smallestText - slack) problems.push('is too small');
    if (overflowX !== 'visible' && element.scrollWidth > element.clientWidth + 1) problems.push('is cut off');
    const isOutside = left < -slack || right > document.documentElement.clientWidth + slack;
    if (isOutside && !element.closest('.slides')) problems.push('leaves the screen');
    const row = element.closest('.log-row, .slides > *')?.getBoundingClientRect();
    if (row && right > row.right + slack) problems.push('leaves its row');
  }
  if (element.matches('a[href], button:not([tabindex="-1"]), input, ion-checkbox')) {
    const { width, height } = targetOf(element).getBoundingClientRect();
    if (Math.min(width, height) < smallestTarget - slack)
      problems.push(`is a target of ${width} × ${height}`);
  }
  return problems;
}

/** Drivers choose their phones' letters. These are wider than most, and the same on every machine. */
async function useWideLetters(): Promise<void> {
  const name = '"DejaVu Sans"';
  await Promise.all([400, 700].map((weight) => document.fonts.load(`${weight} 1em ${name}`)));
  document.documentElement.style.setProperty('--ion-font-family', name);
}

/** What is hard to read, to hear or to hit, on every page that shows a driver's week. */
export async function findProblems(textSize: string): Promise<string[]> {
  await useWideLetters();
  document.documentElement.style.fontSize = textSize;
  const { cache, events, history, location } = await openLogs('DashboardPage');
  // Places, bills and goods can have long names.
  location.currentAddress = new Address({ city: 'Albuquerque', state: 'NM' });
  events.fire('AddressChanged', { address: location.currentAddress });
  cache.add(new Address({ city: 'Albuquerque', state: 'NM' }));
  cache.add(new CargoManifest({ billNumber: 'BOL-2026-000045871', product: 'Refrigerated pharmaceuticals' }));
  const problems = new Set<string>();
  for (const name of ['DashboardPage', ...Object.keys(pages)] as PageName[]) {
    if (name === 'SigninPage') continue;
    await history.goTo(name);
    // Lists and components draw themselves a little later.
    await new Promise((drawn) => setTimeout(drawn, 150));
    const centre = document.getElementById('centre') as HTMLElement;
    for (const element of visible(centre)) {
      const text = element.textContent?.trim().replace(/\s+/g, ' ').slice(0, 40);
      for (const problem of [
        ...problemsOf(element),
        ...textProblemsOf(element),
        ...speechProblemsOf(element),
      ]) {
        problems.add(`${name}: "${text}" ${problem}`);
      }
    }
    const filled = centre.querySelectorAll(
      '#rootPanel ion-button:not([fill], .removed), #rootPanel [fill="solid"]:not(.removed)',
    );
    if (filled.length > 1) problems.add(`${name} has ${filled.length} filled buttons`);
  }
  return [...problems];
}
