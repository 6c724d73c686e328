import { MemoryStorage } from '../../src/platform/storage.ts';
import { DutyStatusLogEvent, FuelLogEvent } from '../../src/records/index.ts';
import { openStores } from '../../src/store/EntityStore.ts';
import { createCipher } from '../../src/store/secrets.ts';
import type { Comparison } from './run.ts';

const day = 24 * 60 * 60 * 1000;
const start = Date.UTC(2024, 0, 1);
const count = 5000;
const assetUuid = '77@77';

const storage = new MemoryStorage();
const cipher = createCipher(new Uint8Array(32));
const { live } = openStores(storage, cipher);
for (let index = 0; index < count; index++) {
  const event = {
    uuid: `${start + index}-77`,
    assetUuid,
    timezone: 'America/Chicago',
    time: start + (index * day) / 20,
    lastModified: start + (index * day) / 20 + 5000,
    comments: index % 3 ? null : 'Waited for the dock',
    city: 'Springfield',
    state: 'IL',
    odometer: 120_000.5 + index * 40,
    odometerUnits: 'MILE',
    latitude: 39.78,
    longitude: -89.65,
  };
  live.persist(index % 10 ? new DutyStatusLogEvent(event) : new FuelLogEvent(event));
}
const texts = Array.from(
  { length: storage.length },
  (_, index) => storage.getItem(storage.key(index) ?? '') ?? '',
);
const records = live.query('findLogEventAll', {});

const window = { assetUuid, startDate: start + 100 * day, endDate: start + 115 * day };
/** Often enough for the clock to tell. */
const often = (work: () => unknown) => () => {
  for (let run = 0; run < 50; run++) work();
};

export const comparisons: readonly Comparison[] = [
  {
    name: 'JSON.parse of 5,000 entries: first load of the store, with a query of fifteen days',
    measured: () => openStores(storage, cipher).live.query('findAllLogEventByAssetUuidAndDateRange', window),
    against: () => texts.map((text) => JSON.parse(text)),
  },
  {
    name: 'JSON.parse of 5,000 entries: first load with all 5,000 records handed out',
    measured: () => openStores(storage, cipher).live.query('findLogEventAll', {}),
    against: () => texts.map((text) => JSON.parse(text)),
  },
  {
    name: 'filter of 5,000 records: query of fifteen days',
    measured: often(() => live.query('findAllLogEventByAssetUuidAndDateRange', window)),
    against: often(() =>
      records.filter(
        ({ time, assetUuid }) =>
          time !== null &&
          time >= window.startDate &&
          time <= window.endDate &&
          assetUuid === window.assetUuid,
      ),
    ),
  },
];
