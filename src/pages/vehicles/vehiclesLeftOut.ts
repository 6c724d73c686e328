import type { AppServices } from '../../ui/AppServices.ts';

/** Why a driver may look for his truck in vain, and what helps; blank if all vehicles are here. */
export const noteOnVehiclesLeftOut = ({ cache, keys }: AppServices): string =>
  Object.keys(keys.getNotes('vehicles.left.out')).some((accountId) => cache.isAuthorised(accountId))
    ? 'This phone has no room for all vehicles. If yours is missing, add it.'
    : '';
