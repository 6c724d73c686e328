/*
 * Pins down the wire format from both sides. Records and errors are sent through the encoder and
 * the decoder and compared with what went in, then exact texts fix what is written, and handmade
 * texts show what is accepted or refused on reading. Most cases travel as the "MethodReply" of one
 * message, which `there` writes, `read` takes apart and `andBack` does in one go. The last group
 * covers how calls are named and how their arguments are checked.
 */
import { describe, expect, test } from 'vitest';
import {
  Address,
  Carrier,
  CommentLogEvent,
  Driver,
  DriverAffiliations,
  DriverTrip,
  DutyStatus,
  DutyStatusLogEvent,
  type FieldDefinition,
  HistoryValue,
  int,
  LogEvent,
  long,
  type RecordBase,
  ReportFile,
  ScaleLogEvent,
  ShareAuthorization,
  SyncLog,
  Vehicle,
  VehicleInspectionLogEvent,
  VehicleIssue,
} from '../records/index.ts';
import {
  argumentsOf,
  calledBy,
  callMessage,
  decodeMessages,
  decodeValue,
  encodeMessage,
  encodeValue,
  errorTypes,
  fits,
  GroupImpl,
  IdChangeResponse,
  type Message,
  message,
  RoleImpl,
  remoteCalls,
  ServerError,
  StackTraceElement,
  Typed,
  UpdateResponse,
  UserImpl,
} from './index.ts';
import { type WireField, type WireType, wireTypes } from './types.ts';

/**
 * One call is one message, so ids start again at 1 each time.
 */
const there = (value: unknown) => encodeMessage(message({ MethodReply: value }));
/**
 * A message that cannot be decoded comes back as an entry with an error. It is thrown here so that
 * tests can use `toThrow`.
 */
function read(text: string): unknown {
  const [received] = decodeMessages(`[${text}]`);
  if (!received) throw new Error('no message');
  if ('error' in received) throw received.error;
  return received.message.get('MethodReply');
}
const andBack = (value: unknown) => read(there(value));
/** Reads an object as the server might write it, with single quotes for readability. */
const readObject = (type: { type: string }, members: string) =>
  read(
    `{'MethodReply':{'^EncodedType':'${type.type}','^ObjectID':'1'${members && `,${members}`}}}`.replaceAll(
      "'",
      '"',
    ),
  );

/**
 * Picks values that are easily damaged on the way, by the kind of the field.
 */
function sample(field: WireField, depth: number): unknown {
  const of = field.of?.();
  // Ends records that contain records: starting at depth 0, three levels are nested below the
  // outer record, and the next one is null.
  const record = () =>
    depth > 2 ? null : filled(wireTypes.get((of as { type: string }).type) as WireType, depth + 1);
  const elements = (): unknown[] => {
    // An enumeration is the one element type that is an object; all its names are tried.
    if (typeof of === 'object') return [...of.names];
    // Elements of any type have to name their own, so a plain text and a record are mixed.
    if (of === 'any') return ['one', new RoleImpl({ name: 'two' })];
    if (of === 'text') return ['one', null];
    if (of === 'double') return [1.5, null];
    return [record()];
  };
  switch (field.kind) {
    case 'text':
      // Holds a quotation mark, a solidus and a backslash, which are escaped, and a character on
      // each side of U+1FFF: é travels as it is, € as an escape.
      return `${field.name} "/\\ é€`;
    case 'long':
      // 9007199254740993 is the first whole number that a double cannot hold, so it only survives
      // if no step turns it into one.
      return 2n ** 53n + 1n;
    case 'instant':
      return 1_750_000_000_123;
    case 'date':
      // One millisecond more than a day before 1970: a negative value, whose upper 32 bits are all
      // ones when the hash is made.
      return -86_400_001;
    case 'int':
      return -7;
    case 'double':
      return 0.1;
    case 'boolean':
      return true;
    case 'enumeration':
      return field.enumeration?.names.at(-1);
    case 'bytes':
      // Both ends of each half of the byte range: 128 and 255 travel as -128 and -1 and have to
      // come back unsigned.
      return new Uint8Array([0, 127, 128, 255]);
    case 'record':
      return record();
    case 'list':
      return elements();
    case 'set':
      return new Set(elements());
    case 'map':
      // In a plain object this key would meet an inherited property; in a Map it is a key like
      // others.
      return new Map([['constructor', 'text']]);
    case 'any':
      // The field does not tell the type here, so the record has to be found by the name it
      // carries.
      return new DriverTrip({ id: 5 });
  }
}

/**
 * Gives every travelling field a value, so a field that gets lost on either side shows up in the
 * comparison.
 */
function filled(type: WireType, depth = 0): RecordBase {
  const values = type.fields.map((field) => [field.name, sample(field, depth)]);
  return new type.recordClass(Object.fromEntries(values));
}

describe('to the wire and back', () => {
  // Runs over the table of wire types itself, so a type that is added there is tested without a
  // change here.
  test.each([...wireTypes.values()].map((type) => [type.name, type] as const))('%s', (_, type) => {
    const record = filled(type);
    const back = andBack(record);
    expect(back).toBeInstanceOf(type.recordClass);
    expect(back).toEqual(record);
    // The text written again also shows the order of elements in a set, which `toEqual` does not
    // look at.
    expect(there(back)).toBe(there(record));
  });

  test.each(Object.values(errorTypes).map((type) => [type.name, type] as const))('%s', (_, type) => {
    // One type goes with null in place of a message, so that the absence of a message is covered
    // too.
    const error = new ServerError(type, type === errorTypes.EmptyStackException ? null : 'It went wrong.');
    error.cause = new ServerError(errorTypes.InvalidDriverException, 'Nobody');
    error.stackTrace = [new StackTraceElement({ methodName: 'find', lineNumber: 12 })];
    const back = andBack(error) as ServerError;
    expect(back.type).toBe(type);
    expect(back.message).toBe(error.message);
    expect(back.stackTrace).toEqual(error.stackTrace);
    // The cause went in as an InvalidDriverException. `#error` writes each cause as a Throwable,
    // so only its message and trace survive, not its type.
    expect(back.cause?.type).toBe(errorTypes.Throwable);
    expect(back.cause?.message).toBe('Nobody');
  });
});

describe('what is written', () => {
  // The texts are compared character by character, blanks included: a wrapped number has some
  // after its commas and colons, other objects have none. `String.raw` shows backslashes as they
  // travel.
  const exact: [name: string, value: unknown, text: string][] = [
    [
      'text with everything that is escaped',
      'a"\\/\b\f\n\r\t\u0001\u007f\u0085é€\u{1f69a}',
      String.raw`"a\"\\\/\b\f\n\r\t\u0001\u007F\u0085é\u20AC\uD83D\uDE9A"`,
    ],
    [
      'a record with every field, empty ones too',
      new VehicleIssue({ id: 12, issue: 'Lamp', time: 0 }),
      '{"^EncodedType":"com.kovrelin.transportation.assets.data.log.VehicleIssue","^ObjectID":"1",' +
        '"id":{"^EncodedType":"java.lang.Long", "^ObjectID": "-1","^NumVal":"12"},"vehicleUuid":null,' +
        '"driverUuid":null,"vehicleInspectionLogEventUuid":null,"issue":"Lamp",' +
        '"time":{"^EncodedType":"java.lang.Long", "^ObjectID": "-1","^NumVal":"0"},"timezone":null,"comments":null}',
    ],
    [
      'a set of constants',
      new Set([new Typed({ kind: 'enumeration', enumeration: DutyStatus }, 'Driving')]),
      '{"^EncodedType":"java.util.HashSet","^ObjectID":"1","^Value":[{"^EncodedType":' +
        '"com.kovrelin.transportation.assets.data.log.DutyStatus","^EnumStringValue":"Driving"}]}',
    ],
    [
      'a map, its keys escaped',
      new Map<unknown, unknown>([
        ['a"b', true],
        [null, null],
      ]),
      String.raw`{"^EncodedType":"java.util.HashMap","^ObjectID":"1","^Value":{"a\"b":` +
        '{"^EncodedType":"java.lang.Boolean", "^ObjectID": "-1","^NumVal":true},"^NullVal":null}}',
    ],
    [
      'numbers of their own kind where no field tells it',
      [new Typed(int(), 20), new Typed(long(), -5), Number.NaN],
      '{"^EncodedType":"java.util.ArrayList","^ObjectID":"1","^Value":[' +
        '{"^EncodedType":"java.lang.Integer", "^ObjectID": "-1","^NumVal":20},' +
        '{"^EncodedType":"java.lang.Long", "^ObjectID": "-1","^NumVal":"-5"},' +
        '{"^EncodedType":"java.lang.Double", "^ObjectID": "-1","^NumVal":"NaN"}]}',
    ],
    [
      'an error that repeats its message',
      new ServerError(errorTypes.ServiceException, 'No'),
      '{"^EncodedType":"com.kovrelin.transportation.assets.data.ServiceException","^ObjectID":"1","detailMessage":"No",' +
        '"stackTrace":{"^EncodedType":"[Ljava.lang.StackTraceElement;","^ObjectID":"2","^Value":[]},' +
        '"message":"No","cause":null}',
    ],
    [
      'an error that the server does not know',
      new Error('Sending failed.', { cause: new TypeError('No "port"') }),
      String.raw`{"^EncodedType":"java.lang.RuntimeException","^ObjectID":"-1","message":"TypeError:No \"port\""}`,
    ],
  ];
  // Each expected text is only the value; the message around it is added here.
  test.each(exact)('%s', (_, value, text) => expect(there(value)).toBe(`{"MethodReply":${text}}`));

  // At -1 both halves are all ones and cancel out to 0. At -86400000 the upper half is all ones
  // and flips every bit of the lower one, which gives 86399999.
  const dates: [milliseconds: number, hash: string][] = [
    [0, '0'],
    [1_750_000_000_000, '1948310935'],
    [-1, '0'],
    [-86_400_000, '86399999'],
    [-2_208_988_800_000, '1375609341'],
  ];
  test.each(dates)('the date %d with its hash', (milliseconds, hash) => {
    // The hash stands where other objects have their count, and the milliseconds are quoted.
    const date = `"dateOfBirth":{"^EncodedType":"java.util.Date","^ObjectID":"${hash}","^Value":"${milliseconds}"}`;
    expect(there(new Driver({ dateOfBirth: milliseconds }))).toContain(date);
  });

  test('an instant or date that is no number as null, or the server would refuse the whole message', () => {
    // The two fields take different ways, one through `long` and the other through `date`, and
    // each has its own check for numbers that are not finite.
    const driver = new Driver({ lastViewed: Number.NaN, dateHired: Number.NaN });
    expect(there(driver)).toContain('"lastViewed":null');
    expect(there(driver)).toContain('"dateHired":null');
  });

  // 2 ** 63 is one more than 64 signed bits can hold, while its negative just fits. 1e300 lies far
  // outside and has to end at the same limit.
  test.each([2 ** 63, -(2 ** 63), 1e300])('an instant or date of %d so that it can be read again', (time) => {
    const driver = andBack(new Driver({ lastViewed: time, dateHired: time })) as Driver;
    // The largest value that travels is 2 ** 63 - 1; read as a double, it rounds to 2 ** 63 again.
    const nearest = Math.sign(time) * 2 ** 63;
    expect([driver.lastViewed, driver.dateHired]).toEqual([nearest, nearest]);
  });

  test('no session, and no type that stays on the phone', () => {
    // Name and value are both dropped, so nothing remains between the braces.
    expect(encodeMessage(new Map([['SessionID', 'secret']]))).toBe('{}');
    // A SyncLog is a record but has no entry in `wireTypes`, so `any` finds no fields for it. The
    // expected text is just the beginning of the message.
    expect(() => there(new SyncLog())).toThrow('no marshalling definition available for type:com.kovrelin');
    // A plain object passes every check in `any` and is refused under the name of its constructor.
    expect(() => there({ plain: true })).toThrow('no marshalling definition available for type:Object');
  });

  test('a value of its own, null included', () => {
    // Inside a message null is written bare; on its own it is wrapped in an object with a type.
    expect(encodeValue(null)).toBe('{"^EncodedType":"java.lang.Object","^Value":null}');
    expect(decodeValue(encodeValue(null))).toBeNull();
    // This user nests a role in a set and has an empty set and an empty map beside it.
    expect(decodeValue(encodeValue(UserImpl.anonymous()))).toEqual(UserImpl.anonymous());
  });
});

describe('objects that a message meets again', () => {
  test('are written once and read as one', () => {
    const codriver = new Driver({ id: 1, firstName: 'Ann' });
    // The second element is an equal copy. It must not become a reference, since ids go by
    // identity.
    const text = there(new DriverAffiliations({ codriver, pendingCodrivers: [codriver, codriver.copy()] }));
    // The outer record has id 1 and the codriver 2, so the list begins with a bare reference to 2
    // and goes on with the copy in full.
    expect(text).toContain('[{"^EncodedType":"com.kovrelin.transportation.assets.Driver","^ObjectID":"2"},{');
    const back = read(text) as DriverAffiliations;
    // `toBe` asks for the same object, not an equal one: a change made through one field has to be
    // seen through the other.
    expect(back.pendingCodrivers?.[0]).toBe(back.codriver);
    expect(back.pendingCodrivers?.[1]).not.toBe(back.codriver);
  });

  test('are shared by the parts of a message, but not by two messages', () => {
    const trip = new DriverTrip({ id: 1 });
    const both = encodeMessage(message({ MethodReply: trip, Throwable: trip }));
    // The trip is written in full under the first part, so the second holds just its type and id
    // 1, followed by the two closing braces.
    expect(both).toMatch(/"Throwable":\{"\^EncodedType":"[^"]*","\^ObjectID":"1"\}\}$/);
    // Were ids kept from one message to the next, the second text would hold only a reference to
    // an object that its reader never met.
    expect(there(trip)).toBe(there(trip));
  });

  test('may hold themselves', () => {
    const list: unknown[] = [];
    const holder = new UpdateResponse();
    // The holder gets id 1 before its fields are written, so its own field becomes a reference to
    // 1 instead of a recursion without end.
    holder.entity = holder;
    expect((andBack(holder) as UpdateResponse).entity).toBeInstanceOf(UpdateResponse);
    // The same object twice in one list: written in full first, as a reference after that, and
    // read as one object again.
    list.push(holder, holder);
    const [first, second] = andBack(list) as unknown[];
    expect(first).toBe(second);
  });
});

describe('accepted variants', () => {
  // The caller brings the quotes around the number, or leaves them out, so both forms can be
  // tried.
  const long = (value: string) => `{'^EncodedType':'java.lang.Long','^NumVal':${value}}`;
  // Forms that the encoder does not write but the decoder takes. Numbers are cut to their kind:
  // 7.9 becomes 7 for a long, and 1e12 becomes 2147483647 for an int. A null keeps the default of
  // one field and clears another, as the field's `whenMissing` says.
  const variants: [member: string, type: typeof RecordBase, members: string, expected: object][] = [
    [
      'bare numbers',
      DutyStatusLogEvent,
      "'id':7.9,'odometer':'1.5','type':3.7",
      { id: 7, odometer: 1.5, type: 3 },
    ],
    ['numbers as text', DutyStatusLogEvent, "'id':'7','time':'-5'", { id: 7, time: -5 }],
    [
      'numbers with their type',
      DutyStatusLogEvent,
      `'id':${long('7')},'time':${long("'8'")}`,
      { id: 7, time: 8 },
    ],
    ['all 64 bits', DutyStatusLogEvent, `'id':${long("'9007199254740993'")}`, { id: 9007199254740993n }],
    ['32 bits at most', DutyStatusLogEvent, "'type':1e12", { type: 2147483647 }],
    [
      'words for numbers',
      DutyStatusLogEvent,
      "'odometer':'-Infinity'",
      { odometer: Number.NEGATIVE_INFINITY },
    ],
    ['a constant as its name', DutyStatusLogEvent, "'status':'Driving'", { status: 'Driving' }],
    ['a constant of another kind', DutyStatusLogEvent, "'status':5", { status: null }],
    [
      'a constant under another type',
      ScaleLogEvent,
      "'type':{'^EncodedType':'com.kovrelin.transportation.assets.data.log.CargoEventType','^EnumStringValue':'Tandem'}",
      { type: 'Tandem' },
    ],
    [
      'null and missing keep the default',
      DutyStatusLogEvent,
      "'status':null",
      { status: 'OffDuty', version: 0 },
    ],
    [
      'null and missing clear a period',
      ShareAuthorization,
      "'endTime':null",
      { startTime: null, endTime: null },
    ],
    [
      'a date with a number',
      Driver,
      "'dateHired':{'^NumVal':5},'createdDate':{}",
      { dateHired: 5, createdDate: null },
    ],
    ['a bare date', Driver, "'dateHired':5", { dateHired: null }],
    ['a null set', VehicleInspectionLogEvent, "'vehicleIssues':null", { vehicleIssues: new Set() }],
    [
      'elements without a type',
      VehicleInspectionLogEvent,
      "'vehicleIssues':{'^ObjectID':'2','^Value':[{'^ObjectID':'3','issue':'Lamp','uuid':'x'},null]}",
      { vehicleIssues: new Set([new VehicleIssue({ issue: 'Lamp' }), null]) },
    ],
    [
      'plain numbers in a list of numbers',
      HistoryValue,
      "'values':{'^EncodedType':'java.util.LinkedList','^ObjectID':'2','^Value':[1,'NaN',null]}",
      { values: [1, Number.NaN, null] },
    ],
    ['bytes as text', ReportFile, "'fileData':'AH+A/w=='", { fileData: new Uint8Array([0, 127, 128, 255]) }],
    ['a group by its other name', GroupImpl as typeof RecordBase, "'group':'night'", { name: 'night' }],
    [
      'roles of any type',
      UserImpl,
      `'name':'x','roles':{'^ObjectID':'2','^Value':['a',{'^EncodedType':'com.kovrelin.transportation.assets.TransportationRole','^EnumStringValue':'driver'}]},'groups':{'^ObjectID':'3','^Value':[]},'properties':{'^ObjectID':'4','^Value':{}}`,
      { roles: new Set(['a', 'driver']) },
    ],
    [
      'an answer without its record',
      IdChangeResponse as typeof RecordBase,
      "'oldId':-5",
      { entity: null, oldId: -5 },
    ],
    [
      'keys that nobody knows',
      LogEvent,
      "'status':'Driving','__proto__':{'deleted':true}",
      { deleted: false },
    ],
  ];
  // `toMatchObject` looks only at the fields that a case names; defaults of the others do not
  // matter.
  test.each(variants)('%s', (_, type, members, expected) => {
    expect(readObject(type, members)).toMatchObject(expected);
  });

  // Java names an array of objects with `[L`, the class and a semicolon. It is read as a list, and
  // a null in it stays.
  test.each([
    ['java.lang.String', "'a'", 'a'],
    ['java.lang.Long', "{'^EncodedType':'java.lang.Long','^NumVal':'5'}", 5],
  ])('an array of %s', (type, element, expected) => {
    expect(readObject({ type: `[L${type};` }, `'^Value':[${element},null]`)).toEqual([expected, null]);
  });

  // A list without an element type writes each event through `any`, so neighbours of different
  // classes must not affect one another.
  test('a log event by its own type, whatever stands beside it', () => {
    const events = [
      new CommentLogEvent({ id: 1 }),
      new LogEvent({ id: 2 }),
      new DutyStatusLogEvent({ id: 3 }),
    ];
    expect(andBack(events)).toEqual(events);
  });

  // The encoder sends the same text in both members. They differ here to show which one counts.
  test('a detailed message before the plain one', () => {
    const type = { type: errorTypes.ServiceException.name };
    expect(readObject(type, "'detailMessage':'inner','message':'outer'")).toHaveProperty('message', 'inner');
  });

  test('an error of a type that nobody knows', () => {
    // Goes past `read`, which only looks at "MethodReply". The members bring their own leading
    // comma, so an empty text leaves just type and id.
    const throwable = (members: string) => {
      const [received] = decodeMessages(`[{"Throwable":{"^EncodedType":"x.Y","^ObjectID":"1"${members}}}]`);
      return (received as { message: Message }).message.get('Throwable');
    };
    expect(throwable(',"message":"It failed."')).toHaveProperty('message', 'It failed.');
    // An error without any message still gets a text to show.
    expect(throwable('')).toHaveProperty('message', 'No details provided');
  });
});

describe('damaged messages', () => {
  // Just a type and an id, as `#object` writes an object it has met. Id 1 is the outer object that
  // `readObject` makes, so a codriver points to the affiliations around it, and a cause to its own
  // error.
  const reference = "{'^EncodedType':'x','^ObjectID':'1'}";
  // The last text of a case is a part of the error message, enough to tell which check refused the
  // value.
  const faults: [name: string, type: { type: string }, members: string, error: string][] = [
    ['an unknown constant', Vehicle, "'fuelType':'Coal'", 'Enum constant undefined: Coal'],
    [
      'a constant named like a method',
      Vehicle,
      "'fuelType':'constructor'",
      'Enum constant undefined: constructor',
    ],
    ['a constant without a name', Vehicle, "'fuelType':{}", 'has no name'],
    ['a number for text', Vehicle, "'vin':5", '"vin" of com.kovrelin.transportation.assets.Vehicle'],
    ['text for a number', Vehicle, "'taxableGrossWeight':'heavy'", '"taxableGrossWeight"'],
    ['an empty text for a number', Vehicle, "'id':''", '"id"'],
    ['a bare array for a set', VehicleInspectionLogEvent, "'vehicleIssues':[]", 'another form'],
    ['a set without its values', VehicleInspectionLogEvent, "'vehicleIssues':{'^ObjectID':'2'}", '"^Value"'],
    ['a reference to another type', DriverAffiliations, `'codriver':${reference}`, 'another type'],
    ['a record without an id', DriverAffiliations, "'codriver':{'firstName':'Ann'}", '"^ObjectID"'],
    [
      'an unknown record in an answer',
      UpdateResponse,
      "'entity':{'^EncodedType':'constructor','^ObjectID':'2'}",
      'marshalled type is unknown to the marshalling framework: constructor',
    ],
    ['an unknown number', UpdateResponse, "'entity':{'^EncodedType':'x','^NumVal':1}", 'unknown type'],
    [
      'an unknown record in a set',
      VehicleInspectionLogEvent,
      "'vehicleIssues':{'^ObjectID':'2','^Value':[{'^EncodedType':'__proto__'}]}",
      'no marshaller for type: __proto__',
    ],
    [
      'something else in a set',
      VehicleInspectionLogEvent,
      "'vehicleIssues':{'^ObjectID':'2','^Value':[{'^EncodedType':'java.util.List','^ObjectID':'3','^Value':[]}]}",
      'something else than it may',
    ],
    ['an unknown reply', { type: 'toString' }, '', 'no marshaller for: toString'],
    ['a user without roles', UserImpl, "'name':'x'", '"roles"'],
    [
      'an error that caused itself',
      { type: errorTypes.IOException.name },
      `'cause':${reference}`,
      'Self-causation not permitted',
    ],
  ];
  test.each(faults)('%s', (_, type, members, error) => {
    // `readObject` has to run inside the function, where `toThrow` can catch what it throws.
    expect(() => readObject(type, members)).toThrow(error);
  });

  test('hold up no other message, and name the call they were for', () => {
    const good = there('fine');
    // Two bad entries between two good ones: one has a subject but a bare array as its reply, the
    // other is no object at all.
    const received = decodeMessages(`[${good},{"ToSubject":"mine","MethodReply":[]},7,${good}]`);
    // A failed entry gives the subject it was meant for, so that the waiting call can be told, or
    // null where there was none to read.
    expect(received.map((one) => ('message' in one ? one.message.get('MethodReply') : one.subject))).toEqual([
      'fine',
      'mine',
      null,
      'fine',
    ]);
  });

  test('a payload of another form fails as a whole, without being quoted', () => {
    // A blank payload is no fault but an empty batch.
    expect(decodeMessages(' ')).toEqual([]);
    expect(() => decodeMessages('{}')).toThrow('illegal payload: must be JSONArray');
    // The expression is anchored at both ends, so nothing of the payload, such as the password
    // here, can slip into the message.
    expect(() => decodeMessages('[{"password":"secret"')).toThrow(/^illegal payload: no JSON$/);
  });

  test('names from outside are names, not properties', () => {
    // `JSON.parse` makes "__proto__" an ordinary member, and the Map of the message keeps it as a
    // name. "SessionID" is left out on reading too.
    const [received] = decodeMessages('[{"__proto__":"a","constructor":"b","SessionID":"c"}]');
    expect([...(received as { message: Message }).message]).toEqual([
      ['__proto__', 'a'],
      ['constructor', 'b'],
    ]);
  });
});

describe('calls', () => {
  test('are named as the server knows them', () => {
    // A signature is the name of the method and then the type of each parameter, each part closed
    // by a colon. Without parameters only `isAlive:` remains.
    const signatures = Object.values(remoteCalls).map(({ signature }) => signature);
    expect(signatures).toContain('isAlive:');
    expect(signatures).toContain('updateDestination:com.kovrelin.transportation.assets.Address:');
    expect(signatures).toContain('getMessagesForDrivers:java.util.List:int:int:');
    expect(signatures).toContain(
      'getNotificationsSince:java.lang.Long:java.lang.String:' +
        'com.kovrelin.transportation.assets.data.log.DutyStatus:java.lang.Double:java.lang.String:',
    );
    expect(signatures).toContain('coldSync:com.corvalt.bus.sync.SyncableDataSet:java.util.List:');
  });

  test('reach the other side with their arguments', () => {
    // The arguments mix a long, texts, a constant, a double and null, so each has to be written by
    // the type of its own parameter.
    const [received] = decodeMessages(
      `[${encodeMessage(callMessage('getNotificationsSince', [5, 'America/Chicago', 'Driving', 1.5, null]))}]`,
    );
    const call = (received as { message: Message }).message;
    expect(calledBy(call)).toBe('getNotificationsSince');
    // What comes back are plain values again, with the wrapping of numbers and constants undone.
    expect(argumentsOf('getNotificationsSince', call)).toEqual([5, 'America/Chicago', 'Driving', 1.5, null]);
  });

  test('take a list in which something is missing', () => {
    // `fits` lets null pass as an element, and an UpdateResponse as an instance of the element
    // type; the Carrier below is none.
    expect(fits(remoteCalls.coldSync.reply as FieldDefinition, [null, new UpdateResponse()])).toBe(true);
    expect(fits(remoteCalls.coldSync.reply as FieldDefinition, [new Carrier()])).toBe(false);
  });

  // The call takes one Address. The second case cuts the only one off and leaves an empty list,
  // which is not the same as null in the first.
  const strangers: [name: string, values: unknown][] = [
    ['none', null],
    ['too few', [new Address()].slice(1)],
    ['another record', [new Carrier()]],
    ['plain text', ['address']],
  ];
  test.each(strangers)('refuse arguments that are not theirs: %s', (_, values) => {
    // The answer to unfit arguments is null and not an error, so a caller has to check for it
    // before using them.
    expect(argumentsOf('updateDestination', message({ MethodParms: values }))).toBeNull();
  });
});
