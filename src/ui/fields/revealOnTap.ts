/** Of a row that opens nothing, a tap shows what a swipe would: not everybody thinks of swiping. */
export function revealOnTap(row: HTMLElement): void {
  const item = row.querySelector('ion-item');
  if (item === null) return;
  item.button = true;
  item.detail = false;
  item.addEventListener('click', () => (row as HTMLIonItemSlidingElement).open('end'));
}
