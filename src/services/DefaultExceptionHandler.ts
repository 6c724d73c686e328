import { errorTypes, ServerError } from '../wire/ServerError.ts';
import type { AccountService } from './AccountService.ts';

/** What every failed call to the server is shown to first. */
export class DefaultExceptionHandler {
  constructor(private readonly account: Pick<AccountService, 'reLogin'>) {}

  /** Signs in again when the server no longer knows the driver. True if that was it. */
  handle(error: unknown): boolean {
    const { UnauthenticatedException } = errorTypes;
    const isUnauthenticated =
      (error instanceof ServerError && error.is(UnauthenticatedException)) ||
      // Another error may wrap it.
      (error instanceof Error && error.message.includes(UnauthenticatedException.name));
    if (isUnauthenticated) this.account.reLogin();
    return isUnauthenticated;
  }
}
