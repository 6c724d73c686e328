import type { Clock } from '../platform/clock.ts';
import { DriverCodriver, pairingsInForce } from '../records/index.ts';
import type { AccountService } from './AccountService.ts';
import type { LogCache } from './cache/LogCache.ts';

interface Surroundings {
  readonly account: Pick<AccountService, 'driverUuid' | 'getLocalUser'>;
  readonly cache: Pick<LogCache, 'add' | 'list' | 'remove' | 'update'>;
  readonly clock: Pick<Clock, 'now'>;
}

/** How a pairing stands, as the driver sees it. */
type CodriverState = 'Pending' | 'Requested' | 'Assigned' | 'Rejected';

export interface CodriverItem {
  readonly link: DriverCodriver;
  readonly state: CodriverState;
}

/** The one pairing in force, else what the driver and others have proposed. */
export function codriverItems(links: readonly DriverCodriver[], driverUuid: string): CodriverItem[] {
  const [assigned] = pairingsInForce(links, driverUuid);
  if (assigned) return [{ link: assigned, state: 'Assigned' }];
  return links.flatMap((link): CodriverItem[] => {
    if (link.codriverUuid === driverUuid) {
      return [{ link, state: link.accepted === false ? 'Rejected' : 'Requested' }];
    }
    return link.accepted === null ? [{ link, state: 'Pending' }] : [];
  });
}

/** A driver has one co-driver, and asks one at a time. */
export const canPropose = (items: readonly CodriverItem[]) =>
  items.every(({ state }) => state === 'Pending' || state === 'Rejected');

const linksOf = ({ cache }: Surroundings, driverUuid: string | null, codriverUuid: string | null) =>
  cache
    .list(DriverCodriver)
    .filter((link) => link.driverUuid === driverUuid && link.codriverUuid === codriverUuid);

const answered = (link: DriverCodriver, accepted: boolean) => Object.assign(link.copy(), { accepted });

/** Names the driver to another one as his co-driver: the record is the other's, who alone answers it. */
export function propose(app: Surroundings, driverUuid: string | null, accountId: string | null): void {
  const { account, cache, clock } = app;
  const user = account.getLocalUser();
  const earlier = linksOf(app, driverUuid, account.driverUuid());
  if (earlier.some(({ accepted }) => accepted !== false)) return;
  cache.add(
    new DriverCodriver({
      driverUuid,
      accountId,
      codriverUuid: account.driverUuid(),
      codriverAccountId: user?.accountId ?? null,
      codriverFirstName: user?.firstName ?? null,
      codriverLastName: user?.lastName ?? null,
      dateAssigned: clock.now(),
    }),
  );
  // What was refused before says nothing about the new one.
  for (const refused of earlier) cache.remove(refused);
}

/** The pairing is in force once both drivers have a record of it. */
export function approve(app: Surroundings, link: DriverCodriver): void {
  propose(app, link.codriverUuid, link.codriverAccountId);
  app.cache.update(answered(link, true));
}

export const reject = ({ cache }: Surroundings, link: DriverCodriver) => cache.update(answered(link, false));

/** Takes back a proposal or a refused one; of a pairing in force, the driver's own record tells the other of its end. */
export function endPairing(app: Surroundings, { link, state }: CodriverItem): void {
  const { cache } = app;
  if (state !== 'Assigned') {
    cache.remove(link);
    return;
  }
  cache.update(answered(link, false));
  for (const mirror of linksOf(app, link.codriverUuid, link.driverUuid)) cache.remove(mirror);
}
