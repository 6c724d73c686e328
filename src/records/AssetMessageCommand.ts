import { type ConstantOf, enumeration } from './enumeration.ts';

const changes = ['ADDED', 'UPDATED', 'DELETED'] as const;
const every = <const Prefix extends string>(...prefixes: readonly Prefix[]) =>
  prefixes.flatMap((prefix) => changes.map((change) => `${prefix}_${change}` as const));

/** The words by which the server announces that records changed. */
export const AssetMessageCommand = enumeration(
  'com.kovrelin.transportation.assets.AssetMessageCommand',
  ...every('DRIVER', 'MANAGER', 'VEHICLE', 'CARRIER', 'TERMINAL'),
  'MESSAGE_POST_ADDED',
  ...every('DRIVER_TERMINAL', 'DRIVER_VEHICLE', 'DRIVER_CODRIVER', 'DRIVER_CARGO', 'DRIVER_AUTHORIZATION'),
  ...every('DRIVER_SETTING', 'CARRIER_SETTING', 'DRIVER_LOG', 'DUTY_STATUS'),
  'ACCOUNT_UPDATED',
  ...every('DRIVER_CONTACT', 'ADDRESS', 'CUSTOMER', 'CARGO_MANIFEST'),
);
export type AssetMessageCommand = ConstantOf<typeof AssetMessageCommand>;
