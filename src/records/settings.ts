import { notNull } from './constraints.ts';
import { instant, long, record, text } from './record.ts';

const setting = {
  key: text(notNull()),
  value: text(notNull()),
  lastModified: instant(),
};

export class DriverSetting extends record('com.kovrelin.transportation.assets.data.DriverSetting', {
  id: long(),
  driverAccountId: text(notNull()),
  ...setting,
}) {}

export class CarrierSetting extends record('com.kovrelin.transportation.assets.data.CarrierSetting', {
  id: long(),
  carrierAccountId: text(notNull()),
  carrierAssetId: text(notNull()),
  ...setting,
}) {}
