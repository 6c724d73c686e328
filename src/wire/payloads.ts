import { enumeration } from '../records/enumeration.ts';
import {
  alsoReceivedAs,
  any,
  constant,
  long,
  map,
  RecordBase,
  record,
  required,
  setOfAny,
  text,
} from '../records/record.ts';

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
  type: constant(SyncOperationType, required),
  newState: any<RecordBase>(),
  expectedState: any<RecordBase>(),
}) {}

/** The records that one synchronisation is about: the result of a named query. */
export class SyncableDataSet extends record('com.corvalt.bus.sync.SyncableDataSet', {
  queryName: text(required),
  params: map<unknown>(),
  resultTypeFqcn: text(),
}) {}

export class RoleImpl extends record('com.corvalt.bus.security.RoleImpl', { name: text() }) {}
export class GroupImpl extends record('com.corvalt.bus.security.GroupImpl', {
  name: text(alsoReceivedAs('group')),
}) {}

/** Who the server takes the app's user for. */
export class UserImpl extends record('com.corvalt.bus.security.identity.UserImpl', {
  name: text(),
  // A server may have roles of its own, plain names or constants.
  roles: setOfAny<RoleImpl | string>(required),
  groups: setOfAny<GroupImpl | string>(required),
  properties: map<string>(required),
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
