import { isUnauthenticated } from '../wire/ServerError.ts';
import type { AccountService } from './AccountService.ts';

/** What every failed call to the server is shown to first. */
export class DefaultExceptionHandler {
  constructor(private readonly account: Pick<AccountService, 'reLogin'>) {}

  /** Signs in again when the server no longer knows the driver. True if that was it. */
  handle(error: unknown): boolean {
    if (!isUnauthenticated(error)) return false;
    this.account.reLogin();
    return true;
  }
}
