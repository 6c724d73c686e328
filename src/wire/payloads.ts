import { enumeration } from '../records/enumeration.ts';
import {
  constant,
  type FieldDefinition,
  type Kind,
  long,
  RecordBase,
  record,
  text,
} from '../records/record.ts';

/** What a member of a payload may be that no stored record has. */
export type PayloadKind = 'any' | 'map';

export interface PayloadTraits {
  /** Without a value the message can't be read. */
  readonly required?: true;
  /** A second key under which the value may arrive. */
  readonly otherKey?: string;
}

// No record has such fields, so the records' own kinds do without these two.
const payload = <Value>(kind: PayloadKind | 'set'): FieldDefinition<Value | null> => ({
  kind: kind as Kind,
  initial: null,
  constraints: [],
});
const any = <Value>() => payload<Value>('any');
const map = <Value>() => payload<Map<string, Value>>('map');
const anySet = <Value>() => payload<Set<Value>>('set');

/** What the server answers to one operation of a synchronisation, or adds on its own. */
export class SyncResponse extends RecordBase {}

export class UpdateResponse extends record(
  'com.corvalt.bus.sync.UpdateResponse',
  { entity: any<RecordBase>() },
  SyncResponse,
) {}
export class DeleteResponse extends record(
  'com.corvalt.bus.sync.DeleteResponse',
  { entity: any<RecordBase>() },
  SyncResponse,
) {}
export class NewRemoteEntityResponse extends record(
  'com.corvalt.bus.sync.NewRemoteEntityResponse',
  { entity: any<RecordBase>() },
  SyncResponse,
) {}
export class IdChangeResponse extends record(
  'com.corvalt.bus.sync.IdChangeResponse',
  { entity: any<RecordBase>(), oldId: long() },
  SyncResponse,
) {}
export class ConflictResponse extends record(
  'com.corvalt.bus.sync.ConflictResponse',
  { expected: any<RecordBase>(), actualNew: any<RecordBase>(), requestedNew: any<RecordBase>() },
  SyncResponse,
) {}

export const SyncOperationType = enumeration(
  'com.corvalt.bus.sync.SyncRequestOperation$Type',
  'NEW',
  'DELETED',
  'UPDATED',
  'UNCHANGED',
);

/** What became of one record since it was last agreed with the server. */
export class SyncRequestOperation extends record('com.corvalt.bus.sync.SyncRequestOperation', {
  type: { ...constant(SyncOperationType), required: true },
  newState: any<RecordBase>(),
  expectedState: any<RecordBase>(),
}) {}

/** The records that one synchronisation is about: the result of a named query. */
export class SyncableDataSet extends record('com.corvalt.bus.sync.SyncableDataSet', {
  queryName: { ...text(), required: true },
  params: map<unknown>(),
  resultTypeFqcn: text(),
}) {}

export class RoleImpl extends record('com.corvalt.bus.security.RoleImpl', { name: text() }) {}
export class GroupImpl extends record('com.corvalt.bus.security.GroupImpl', {
  name: { ...text(), otherKey: 'group' },
}) {}

/** Who the server takes the app's user for. */
export class UserImpl extends record('com.corvalt.bus.security.identity.UserImpl', {
  name: text(),
  // A server may have roles of its own, plain names or constants.
  roles: { ...anySet<RoleImpl | string>(), required: true },
  groups: { ...anySet<GroupImpl | string>(), required: true },
  properties: { ...map<string>(), required: true },
}) {
  static anonymous(): UserImpl {
    return new UserImpl({
      name: 'ANONYMOUS',
      roles: new Set([new RoleImpl({ name: 'NOBODY' })]),
      groups: new Set(),
      properties: new Map(),
    });
  }

  get isAnonymous(): boolean {
    return this.name === 'ANONYMOUS';
  }
}

/** A page of the app with the state that it is opened with. */
export class PageRequest extends record('com.corvalt.bus.navigation.PageRequest', {
  pageName: text(),
  state: map<unknown>(),
}) {}

export const payloadTypes = [
  UpdateResponse,
  DeleteResponse,
  NewRemoteEntityResponse,
  IdChangeResponse,
  ConflictResponse,
  SyncRequestOperation,
  SyncableDataSet,
  RoleImpl,
  GroupImpl,
  UserImpl,
  PageRequest,
];
