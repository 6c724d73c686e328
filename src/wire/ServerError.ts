import { int, neverNull, record, text } from '../records/record.ts';

/** A kind of error that app and server know by name. */
export interface ErrorType {
  readonly name: string;
  readonly base: ErrorType | null;
  /** Whether it repeats its message as "detailMessage". */
  readonly detailed: boolean;
}

const plain = (name: string, base: ErrorType | null = null): ErrorType => ({ name, base, detailed: false });
const detailed = (name: string, base: ErrorType | null = null): ErrorType => ({ name, base, detailed: true });

const assets = 'com.kovrelin.transportation.assets';
const bus = 'com.corvalt.bus.security.exception';

const RuntimeException = plain('java.lang.RuntimeException');
const IndexOutOfBoundsException = plain('java.lang.IndexOutOfBoundsException', RuntimeException);
const RegistrationException = detailed(`${assets}.RegistrationException`);
const ServiceException = detailed(`${assets}.data.ServiceException`, RuntimeException);
const AssetException = detailed('com.corvalt.assets.AssetException');
const BusSecurityException = plain(`${bus}.SecurityException`, RuntimeException);
const AuthenticationException = plain(`${bus}.AuthenticationException`, BusSecurityException);

export const errorTypes = {
  Throwable: plain('java.lang.Throwable'),
  RegistrationException,
  AccountAlreadyExistsRegistrationException: detailed(
    `${assets}.AccountAlreadyExistsRegistrationException`,
    RegistrationException,
  ),
  ServiceException,
  TerminalTimezoneConflictException: detailed(
    `${assets}.data.TerminalTimezoneConflictException`,
    ServiceException,
  ),
  CodriverAlreadyAssignedServiceException: detailed(
    `${assets}.data.CodriverAlreadyAssignedServiceException`,
    ServiceException,
  ),
  DriverNotFoundServiceException: detailed(`${assets}.data.DriverNotFoundServiceException`, ServiceException),
  InvalidDriverException: detailed(`${assets}.data.InvalidDriverException`, ServiceException),
  ServiceSecurityException: detailed(`${assets}.data.SecurityException`, ServiceException),
  AssetException,
  AssetExistsException: detailed('com.corvalt.assets.AssetExistsException', AssetException),
  AssetExistsDeletedException: detailed('com.corvalt.assets.AssetExistsDeletedException', AssetException),
  BusSecurityException,
  UnauthenticatedException: plain(`${bus}.UnauthenticatedException`, BusSecurityException),
  UnauthorizedException: plain(`${bus}.UnauthorizedException`, BusSecurityException),
  AuthenticationException,
  FailedAuthenticationException: detailed(`${bus}.FailedAuthenticationException`, AuthenticationException),
  AlreadyLoggedInException: detailed(`${bus}.AlreadyLoggedInException`, AuthenticationException),
  RuntimeException,
  IllegalArgumentException: plain('java.lang.IllegalArgumentException', RuntimeException),
  NullPointerException: plain('java.lang.NullPointerException', RuntimeException),
  UnsupportedOperationException: plain('java.lang.UnsupportedOperationException', RuntimeException),
  IndexOutOfBoundsException,
  StringIndexOutOfBoundsException: plain(
    'java.lang.StringIndexOutOfBoundsException',
    IndexOutOfBoundsException,
  ),
  ClassCastException: plain('java.lang.ClassCastException', RuntimeException),
  ArithmeticException: plain('java.lang.ArithmeticException', RuntimeException),
  ArrayStoreException: plain('java.lang.ArrayStoreException', RuntimeException),
  NegativeArraySizeException: plain('java.lang.NegativeArraySizeException', RuntimeException),
  AssertionError: plain('java.lang.AssertionError'),
  IOException: plain('java.io.IOException'),
  ConcurrentModificationException: plain('java.util.ConcurrentModificationException', RuntimeException),
  EmptyStackException: plain('java.util.EmptyStackException', RuntimeException),
} as const satisfies Record<string, ErrorType>;

/** One line of a stack trace of the server. */
export class StackTraceElement extends record('java.lang.StackTraceElement', {
  fileName: text(),
  methodName: text(),
  lineNumber: int(neverNull),
  declaringClass: text(),
}) {}

/** An error as it travels: what the server answers instead of a reply. */
export class ServerError extends Error {
  readonly type: ErrorType;
  /** As `message`, but null where the error has none. */
  detailMessage: string | null;
  override cause: ServerError | null = null;
  stackTrace: StackTraceElement[] = [];

  constructor(type: ErrorType, message: string | null = null) {
    super(message ?? '');
    this.name = type.name;
    this.type = type;
    this.detailMessage = message;
  }

  /** Whether the error is of that type or a kind of it. */
  is(type: ErrorType): boolean {
    for (let own: ErrorType | null = this.type; own; own = own.base) {
      if (own === type) return true;
    }
    return false;
  }
}

/** Whether the server doesn't know who is signed in. Another error may wrap that one and then names it in its text. */
export const isUnauthenticated = (error: unknown): boolean =>
  (error instanceof ServerError && error.is(errorTypes.UnauthenticatedException)) ||
  (error instanceof Error && error.message.includes(errorTypes.UnauthenticatedException.name));

const refusals = [
  errorTypes.ServiceException,
  errorTypes.IllegalArgumentException,
  errorTypes.UnauthorizedException,
];

/** Whether the server has turned the call down, and would have done so every time. Any other error may follow a change. */
export const isRefusal = (error: unknown): boolean =>
  error instanceof ServerError && !isUnauthenticated(error) && refusals.some((type) => error.is(type));
