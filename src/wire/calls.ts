import { DutyStatus } from '../records/DutyStatus.ts';
import {
  Account,
  Address,
  bool,
  Carrier,
  constant,
  Driver,
  DriverContact,
  DriverLogPost,
  DriverRegistration,
  double,
  type FieldDefinition,
  instant,
  int,
  type Kind,
  list,
  Manager,
  MessagePost,
  Notification,
  one,
  type RecordClass,
  RecordImage,
  text,
  texts,
} from '../records/index.ts';
import { fits } from './fits.ts';
import { SyncableDataSet, SyncRequestOperation, SyncResponse, UserImpl } from './payloads.ts';
import { type Message, message } from './protocol.ts';
import { Typed } from './Typed.ts';

/** A method of the server that the app can call. */
interface RemoteCall<
  Parameters extends readonly FieldDefinition[] = readonly FieldDefinition[],
  Reply = unknown,
> {
  readonly subject: string;
  /** The method with the types of its parameters, as "CommandType" names it. */
  readonly signature: string;
  readonly parameters: Parameters;
  /** Null: the server answers, but with nothing. */
  readonly reply: FieldDefinition<Reply> | null;
  /** Only for a signed-in user; the app refuses the call itself when it knows that there is none. */
  readonly restricted: boolean;
}

const typeNames: Partial<Record<Kind, string>> = {
  text: 'java.lang.String',
  instant: 'java.lang.Long',
  double: 'java.lang.Double',
  int: 'int',
  list: 'java.util.List',
};
const typeName = ({ kind, enumeration, of }: FieldDefinition) =>
  typeNames[kind] ?? (enumeration ?? (of as () => RecordClass)()).type;

function call<const Parameters extends readonly FieldDefinition[], Reply = null>(
  service: string,
  method: string,
  parameters: Parameters,
  reply: FieldDefinition<Reply> | null = null,
): RemoteCall<Parameters, Reply> {
  const signature = [method, ...parameters.map(typeName), ''].join(':');
  return { subject: `${service}:RPC`, signature, parameters, reply, restricted: false };
}
const restricted = <Call extends RemoteCall>(call: Call): Call => ({ ...call, restricted: true });

const assets = 'com.kovrelin.transportation.assets';
const driverService = `${assets}.DriverService`;
const registrationService = `${assets}.RegistrationService`;
const notificationService = `${assets}.data.NotificationService`;
const messagePostService = `${assets}.data.MessagePostService`;
const recordImageService = `${assets}.data.RecordImageService`;
const driverLogPostService = `${assets}.data.log.DriverLogPostService`;
const authenticationService = 'com.corvalt.bus.security.AuthenticationService';

const posts = list(() => MessagePost);
const user = one(() => UserImpl);

/** Everything that the app can ask of the server. */
export const remoteCalls = {
  findManagersForDriver: restricted(
    call(
      `${assets}.ManagerService`,
      'findManagersForDriver',
      [],
      list(() => Manager),
    ),
  ),
  inviteDriver: restricted(call(driverService, 'inviteDriver', [one(() => Driver), text()])),
  searchForDriverByEmail: restricted(
    call(
      driverService,
      'searchForDriverByEmail',
      [text()],
      one(() => Driver),
    ),
  ),
  getNotificationsSince: call(
    notificationService,
    'getNotificationsSince',
    [instant(), text(), constant(DutyStatus), double(), text()],
    list(() => Notification),
  ),
  updateDestination: call(
    notificationService,
    'updateDestination',
    [one(() => Address)],
    one(() => Address),
  ),
  login: call(authenticationService, 'login', [text(), text()], user),
  logout: call(authenticationService, 'logout', []),
  getUser: call(authenticationService, 'getUser', [], user),
  /** `getUser` past everything that remembers an earlier answer. */
  getUncachedUser: call('com.corvalt.bus.security.NonCachingUserService', 'getUser', [], user),
  getMessagesForDrivers: call(messagePostService, 'getMessagesForDrivers', [texts(), int(), int()], posts),
  getNewMessagesForDrivers: call(messagePostService, 'getNewMessagesForDrivers', [texts(), instant()], posts),
  markAsRead: call(messagePostService, 'markAsRead', [posts]),
  postMessage: call(
    messagePostService,
    'postMessage',
    [one(() => MessagePost)],
    one(() => MessagePost),
  ),
  addDriverContact: call(
    messagePostService,
    'addDriverContact',
    [text(), text(), text()],
    one(() => DriverContact),
  ),
  acceptDriverContact: call(messagePostService, 'acceptDriverContact', [one(() => DriverContact)]),
  deleteDriverContact: call(messagePostService, 'deleteDriverContact', [one(() => DriverContact)]),
  emailLogs: restricted(call(driverLogPostService, 'emailLogs', [list(() => DriverLogPost), text()])),
  faxLogs: restricted(call(driverLogPostService, 'faxLogs', [list(() => DriverLogPost), text()])),
  coldSync: call(
    'com.corvalt.bus.sync.DataSyncService',
    'coldSync',
    [one(() => SyncableDataSet), list(() => SyncRequestOperation)],
    list(() => SyncResponse),
  ),
  changePassword: restricted(call(`${assets}.AccountService`, 'changePassword', [text(), text()])),
  registerDriver: call(
    registrationService,
    'registerDriver',
    [one(() => DriverRegistration)],
    one(() => Account),
  ),
  resetDriverPasswordByEmail: call(registrationService, 'resetDriverPasswordByEmail', [text()], bool()),
  isAlive: call(registrationService, 'isAlive', [], bool()),
  searchForCarrierById: restricted(
    call(
      `${assets}.CarrierService`,
      'searchForCarrierById',
      [text()],
      one(() => Carrier),
    ),
  ),
  addOrUpdate: call(recordImageService, 'addOrUpdate', [text(), text()]),
  getRecordImageByRecordId: call(
    recordImageService,
    'getRecordImageByRecordId',
    [text()],
    one(() => RecordImage),
  ),
};

export type CallName = keyof typeof remoteCalls;
type ValuesOf<Definitions extends readonly FieldDefinition[]> = {
  -readonly [Index in keyof Definitions]: Definitions[Index]['initial'];
};
export type Arguments<Name extends CallName> = ValuesOf<(typeof remoteCalls)[Name]['parameters']>;
export type Reply<Name extends CallName> = NonNullable<(typeof remoteCalls)[Name]['reply']>['initial'];

/** The message of a call, without the subjects for its answer. */
export function callMessage<Name extends CallName>(name: Name, values: Arguments<Name>): Message {
  const { subject, signature, parameters } = remoteCalls[name];
  const typed = parameters.map((parameter, index) => new Typed(parameter, (values as unknown[])[index]));
  return message({ ToSubject: subject, CommandType: signature, MethodParms: typed });
}

const bySignature = new Map(
  Object.entries(remoteCalls).map(([name, { subject, signature }]) => [
    `${subject} ${signature}`,
    name as CallName,
  ]),
);

/** The call that a message asks for, or null where it asks for none that exists. */
export function calledBy(message: Message): CallName | null {
  const [subject, signature] = [message.get('ToSubject'), message.get('CommandType')];
  // A list of lists, each named twice in the next, is a short message but a text without end.
  if (typeof subject !== 'string' || typeof signature !== 'string') return null;
  return bySignature.get(`${subject} ${signature}`) ?? null;
}

/** The arguments that a call message brings, or null where they are not those of the call. */
export function argumentsOf<Name extends CallName>(name: Name, message: Message): Arguments<Name> | null {
  const { parameters } = remoteCalls[name];
  const values = message.get('MethodParms');
  const fitting =
    Array.isArray(values) &&
    values.length === parameters.length &&
    parameters.every((parameter, index) => fits(parameter, values[index]));
  return fitting ? (values as Arguments<Name>) : null;
}
