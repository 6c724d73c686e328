import { errorTypes, ServerError } from '../src/wire/index.ts';

export const invalid = (message: string) => new ServerError(errorTypes.IllegalArgumentException, message);
export const unauthorized = () =>
  new ServerError(errorTypes.UnauthorizedException, 'This belongs to somebody else.');

/** An answer that says no more than that. */
export const status = (code: number) => new Response(null, { status: code });
