import {
  type AssetMessageCommand,
  DriverContact,
  haveSameState,
  MessagePost,
  ownDriverUuid,
  type RecordClass,
  type StoredRecord,
} from '../src/records/index.ts';
import { namedQuery, type QueryName, type ResultOf } from '../src/store/namedQueries.ts';
import { accountTopic } from '../src/wire/index.ts';
import type { Change, Records } from './Records.ts';
import type { Rights } from './Rights.ts';

type Kind = 'ADDED' | 'UPDATED' | 'DELETED';

/** What phones may know of the records of one type. */
interface Ownership {
  readonly recordClass: RecordClass<StoredRecord>;
  /** The fields that say whose a record is: one of them must hold what `ownedBy` has among the driver's rights. */
  readonly owners: readonly string[];
  readonly ownedBy: 'account' | 'accounts' | 'uuids';
  /** By which word the owners hear of a change; without one they don't. */
  readonly command?: (kind: Kind) => AssetMessageCommand | null;
}

interface Rules<R> extends Pick<Ownership, 'command'> {
  /** What the app may change among the driver's own records: all of them, unless this says otherwise. */
  readonly allows?: (me: Rights, before: R | null, after: R | null) => boolean;
  /** Makes of a new record what the server takes. */
  readonly accept?: (record: R, me: Rights) => void;
  /** What goes together with a record that the app deletes. */
  readonly deletesToo?: (records: Records, record: R) => readonly R[];
}

/** A type of which phones and server keep the same records: those that its query finds. */
export interface SharedType extends Ownership, Rules<StoredRecord> {}

function shared<N extends QueryName>(
  query: N,
  ownedBy: Ownership['ownedBy'],
  owners: readonly (keyof ResultOf<N> & string)[],
  rules: Rules<ResultOf<N>> = {},
): readonly [query: string, type: SharedType] {
  const recordClass = namedQuery(query).recordClass as RecordClass<StoredRecord>;
  return [query, { recordClass, ownedBy, owners, ...(rules as unknown as Rules<StoredRecord>) }];
}

type PrefixOf<Command> = Command extends `${infer Prefix}_DELETED` ? Prefix : never;
type Announced = PrefixOf<AssetMessageCommand>;
const each = (prefix: Announced) => (kind: Kind) => `${prefix}_${kind}` as AssetMessageCommand;
/** The app ignores that such a record was deleted, but not that one was changed. */
const deletedAsUpdated = (prefix: Announced) => (kind: Kind) =>
  each(prefix)(kind === 'DELETED' ? 'UPDATED' : kind);
const always = (command: AssetMessageCommand) => () => command;

/** The assets of a carrier are for its staff to change. */
const onlyOwnAccount = (me: Rights, ...states: ({ accountId: string | null } | null)[]) =>
  states.every((state) => state === null || state.accountId === me.accountId);

/** The address in it was typed by hand. */
const asIdentity = (uuid: string | null) => uuid?.replace(/\s/g, '').toLowerCase() ?? null;

/** The same contact as the other driver has it. */
export const otherSideOf = (records: Records, contact: DriverContact) =>
  records
    .all(DriverContact)
    .filter(
      ({ driverUuid, contactUuid }) =>
        driverUuid === contact.contactUuid && contactUuid === contact.driverUuid,
    );

const sharedTypes: ReadonlyMap<string, SharedType> = new Map([
  shared('findDriverSettingByDriverAccountId', 'account', ['driverAccountId'], {
    command: deletedAsUpdated('DRIVER_SETTING'),
  }),
  shared('findLatestDriverByAssetId', 'account', ['assetId'], { allows: () => false }),
  shared('findDriverAuthorizationByDriverAccountId', 'account', ['driverAccountId'], {
    command: deletedAsUpdated('DRIVER_AUTHORIZATION'),
    allows: (me, _, after) =>
      after === null ||
      me.rows.some((row) => row.accountId === after.accountId && row.assetId === after.assetId),
  }),
  shared('findCarrierAllByAccountId', 'accounts', ['accountId'], {
    command: each('CARRIER'),
    allows: onlyOwnAccount,
  }),
  shared('findTerminalAllByAccountId', 'accounts', ['accountId'], {
    command: each('TERMINAL'),
    allows: onlyOwnAccount,
  }),
  shared('findVehicleByAccountId', 'accounts', ['accountId'], {
    command: each('VEHICLE'),
    allows: onlyOwnAccount,
  }),
  shared('findDriverTerminalByDriverUuid', 'uuids', ['driverUuid'], { command: each('DRIVER_TERMINAL') }),
  shared('findDriverVehicleByDriverUuidAndDateRange', 'uuids', ['driverUuid'], {
    command: each('DRIVER_VEHICLE'),
  }),
  shared('findDriverCodriverByDriverUuidOrCodriverUuid', 'uuids', ['driverUuid', 'codriverUuid'], {
    command: each('DRIVER_CODRIVER'),
    // A driver proposes themselves to another, who alone answers. Either may end it. The other one's account and uuid
    // must name the same driver: left unchecked, one of them could hold a text that fills that driver's phone.
    allows: (me, before, after) =>
      after === null ||
      (before === null
        ? me.uuids.has(after.codriverUuid) && after.driverUuid === ownDriverUuid(after.accountId)
        : me.uuids.has(before.driverUuid) && haveSameState(before, after, ['accepted'])),
    accept(proposal, me) {
      proposal.accountId = asIdentity(proposal.accountId);
      proposal.driverUuid = asIdentity(proposal.driverUuid);
      proposal.accepted = null;
      // The other driver's log will name the co-driver so: nobody proposes themselves under another name.
      const row = me.rows.find(({ uuid }) => uuid === proposal.codriverUuid);
      if (!row) return;
      proposal.codriverAccountId = row.assetId;
      proposal.codriverFirstName = row.firstName;
      proposal.codriverLastName = row.lastName;
    },
  }),
  shared('findDriverTripByDriverUuidAndDateRange', 'uuids', ['driverUuid']),
  shared('findDriverContactByDriverUuid', 'uuids', ['driverUuid'], {
    command: each('DRIVER_CONTACT'),
    allows: (_me, _before, after) => after === null,
    deletesToo: otherSideOf,
  }),
  shared('findLatestCustomerByAccountId', 'account', ['accountId']),
  shared('findCargoManifestByDriverUuidAndDate', 'uuids', ['driverUuid'], {
    command: each('CARGO_MANIFEST'),
  }),
  shared('findDriverCargoManifestByDriverUuidAndDateRange', 'uuids', ['driverUuid'], {
    command: each('DRIVER_CARGO'),
  }),
  shared('findAllLogEventByAssetUuidAndDateRange', 'uuids', ['assetUuid'], {
    command: always('DUTY_STATUS_ADDED'),
  }),
  shared('findVehicleIssueByDriverUuidAndDateRange', 'uuids', ['driverUuid']),
  shared('findAllDriverLogByAssetUuidAndDateRange', 'uuids', ['assetUuid'], {
    command: always('DRIVER_LOG_ADDED'),
  }),
]);

/** Posts are fetched by a call of their own. */
const posts: Ownership = {
  recordClass: MessagePost,
  ownedBy: 'uuids',
  owners: ['recipientUuid'],
  command: (kind) => (kind === 'ADDED' ? 'MESSAGE_POST_ADDED' : null),
};
const announcedTypes: readonly Ownership[] = [...sharedTypes.values(), posts];

/** The type whose records a query finds; null where phones can't ask for it. */
export function sharedTypeOf(query: string | null, typeName: string | null): SharedType | null {
  const type = sharedTypes.get(query ?? '');
  return type?.recordClass.type === typeName ? (type ?? null) : null;
}

export const isMine = ({ owners, ownedBy }: SharedType, me: Rights, record: object): boolean =>
  owners.some((owner) => me[ownedBy].has(Reflect.get(record, owner)));

const topicOf = {
  account: ownDriverUuid,
  accounts: accountTopic,
  uuids: (uuid: string) => uuid,
};

/** What is said of a change, and to whom: the owners before it and those after it. */
export function announcementsOf({
  before,
  after,
}: Change): { topic: string; command: AssetMessageCommand }[] {
  const record = after ?? before;
  const type = announcedTypes.find(({ recordClass }) => record instanceof recordClass);
  const command = type?.command?.(before ? (after ? 'UPDATED' : 'DELETED') : 'ADDED');
  if (!type || !command) return [];
  return [before, after]
    .filter((state) => state !== null)
    .flatMap((state) => type.owners.map((owner) => Reflect.get(state, owner) as string | null))
    .filter((owner) => owner !== null)
    .map((owner) => ({ topic: topicOf[type.ownedBy](owner), command }));
}
