/** What travels over the bus: named parts. The names come from outside too, so a message is no plain object. */
export type Message = ReadonlyMap<string, unknown>;

export const message = (parts: Partial<Record<Part, unknown>>): Message => new Map(Object.entries(parts));

type Part =
  | 'ToSubject'
  | 'CommandType'
  | 'Subject'
  | 'MethodParms'
  | 'MethodReply'
  | 'ReplyTo'
  | 'ErrorTo'
  | 'Throwable'
  | 'AdditionalDetails'
  | 'ErrorMessage';

/** Takes the subscriptions of topics: "Subscribe" or "Unsubscribe" with the topic in "Subject". */
export const serverBus = 'ServerBus';
/** Where the errors of calls go that have no error subject of their own. */
export const clientBusErrors = 'ClientBusErrors';

/** Where the server tells the managers' side of an account what changed. It tells a driver under the driver's uuid. */
export const accountTopic = (accountId: string | null) => `@manager@${accountId}`;

/** The bus below the server's address, and what its requests and answers carry. */
export const servicePath = '/transportation-management-service/';
export const busPath = `${servicePath}bus`;
export const busHeaders = { session: 'Bus-Session', batch: 'Bus-Batch', last: 'Bus-Last' } as const;
