import type { Owner } from '../../ui/owner.ts';
import { scrollTop } from '../../ui/shell/PageShell.ts';

const marker = 'HS:';
/** What the help pages leave out of the height that they tell. */
const margin = 150;

/** The height in a message of the help pages; null when it says anything else. */
function toldHeight(message: unknown): number | null {
  if (typeof message !== 'string' || !message.startsWith(marker)) return null;
  try {
    const { type, data } = JSON.parse(message.slice(marker.length));
    return type === 'height-change' && Number.isFinite(data.ht) ? data.ht + margin : null;
  } catch {
    return null;
  }
}

/** Opens the help pages in the frame. They tell how high they are, so that they scroll with the page around them. */
export function showHelp(owner: Owner, frame: HTMLIFrameElement, address: string): void {
  const page = new URL(address);
  page.searchParams.set('han', '1');
  frame.src = page.href;
  owner.listen(window, 'message', (event) => {
    const { data, origin, source } = event as MessageEvent<unknown>;
    // Whoever else talks to this window is not meant to change the page.
    if (origin !== page.origin || source !== frame.contentWindow) return;
    const height = toldHeight(data);
    if (height === null) return;
    frame.style.height = `${height}px`;
    scrollTop();
  });
}
