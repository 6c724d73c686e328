import { Address, IdGenerator } from '../../records/index.ts';
import type { AppServices } from '../AppServices.ts';

// The driver's destination is the one address in the cache.

/** The old destination goes only once the new one is stored. Null clears it. */
export function setDestination({ account, cache }: AppServices, address: Address | null): void {
  const before = cache.list(Address);
  if (address) {
    const uuid = address.uuid ?? IdGenerator.newId(account.getLocalUser()?.accountId ?? null);
    cache.add(Object.assign(address.copy(), { id: null, uuid }));
  }
  for (const old of before) cache.remove(old);
}

/** Asks the driver for a new one. */
export function openDestinationForm({ history, selected }: AppServices): void {
  selected.put('PickupAddress', null);
  selected.put('DeliveryAddress', null);
  selected.put('DestinationAddress', new Address());
  history.goTo('AddressFormPage');
}
