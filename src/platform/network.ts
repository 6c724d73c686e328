import { type ConnectionStatus, Network } from '@capacitor/network';
import { attempt } from './device.ts';

/**
 * Reports whether the phone has any connection: at once as far as known, then whenever it has got another one or none.
 * Returns its end.
 */
export function watchNetwork(report: (online: boolean) => void): () => void {
  report(navigator.onLine);
  let known: ConnectionStatus['connectionType'] | null = null;
  const tell = ({ connectionType }: ConnectionStatus) => {
    // Android also tells when only the signal has become weaker.
    if (connectionType === known) return;
    known = connectionType;
    report(connectionType !== 'none');
  };
  const listening = Network.addListener('networkStatusChange', tell);
  attempt('tell of its connection', async () => {
    await listening;
    tell(await Network.getStatus());
  });
  return () => attempt('stop telling', async () => (await listening).remove());
}
