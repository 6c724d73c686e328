import '@ionic/core/css/core.css';
import '@ionic/core/css/normalize.css';
import '@ionic/core/css/structure.css';
import '@ionic/core/css/typography.css';
import '../ui/theme.css';
import '../ui/ionic.ts';
import '../ui/icons.ts';
import { onlyTab } from '../platform/onlyTab.ts';
import { secretKey } from '../platform/secretKey.ts';
import { openStorage } from '../platform/storage.ts';
import { toastError } from '../ui/shell/toasts.ts';
import { loadPagesLater } from './pages.ts';
import { Services } from './Services.ts';

async function start(): Promise<void> {
  if (!('Temporal' in globalThis)) await import('temporal-polyfill/global');
  await onlyTab(() => {
    const cover = document.getElementById('loading') as HTMLElement;
    cover.textContent = 'KOVRELIN is open in another tab. Close that one to go on here.';
    cover.style.animation = 'none';
  });
  const [{ storage, lasting }, key] = await Promise.all([openStorage(), secretKey()]);
  await new Services(storage, key, document.getElementById('rootPanel') as HTMLElement).start();
  if (!lasting) toastError('This phone keeps no data: everything is gone once the app is closed.');
}

function tellFailure(error: unknown): void {
  console.error('Failed to start.', error);
  document.getElementById('loading')?.remove();
  toastError('Kovrelin failed to start properly');
}

// Nothing here may wait for it: the pages import from the file in which this stands, and would wait for that in turn.
start().catch(tellFailure).finally(loadPagesLater);
