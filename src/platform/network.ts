import { type ConnectionStatus, Network } from '@capacitor/network';
import { attempt } from './device.ts';

/** Reports whether the phone has any connection: at once as far as known, then at every change. Returns its end. */
export function watchNetwork(report: (online: boolean) => void): () => void {
  report(navigator.onLine);
  const tell = ({ connectionType }: ConnectionStatus) => report(connectionType !== 'none');
  const listening = Network.addListener('networkStatusChange', tell);
  attempt('tell of its connection', async () => {
    await listening;
    tell(await Network.getStatus());
  });
  return () => attempt('stop telling', async () => (await listening).remove());
}
