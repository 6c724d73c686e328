import { toDisplayWords } from '../records/index.ts';
import type { AppEvents } from '../services/events.ts';

/** "Syncing Driver Logs", for the full name of the type that is being exchanged. */
function syncText(entityType: string): string {
  const name = entityType.slice(entityType.lastIndexOf('.') + 1);
  return name === 'Driver' ? 'Syncing Driver Account' : `Syncing ${toDisplayWords(name)}s`;
}

/** Keeps the line below the header in step with the exchange with the server. */
export function showSyncStatus(events: AppEvents, strip: Element, message: Element): void {
  events.on('SyncStart', () => strip.classList.remove('removed'));
  events.on('SyncEvent', ({ entityType }) => {
    message.textContent = syncText(entityType);
  });
  events.on('SyncComplete', () => strip.classList.add('removed'));
}
