import { status } from './answers.ts';
import { emailOf } from './Outbox.ts';
import type { Services } from './Services.ts';

/** Positions come from the phone's own recorder, which knows no session. Its credentials are not kept with them. */
export function takePosition(
  { clock, credentials, database }: Services,
  request: Request,
  body: string,
): Response {
  const query = new URL(request.url).searchParams;
  let sent: Record<string, unknown>;
  try {
    sent = { ...JSON.parse(body) };
  } catch {
    return status(400);
  }
  const { auth_token: token = query.get('auth_token'), email = query.get('email'), ...position } = sent;
  const accountId = typeof email === 'string' ? emailOf(email) : null;
  if (accountId === null || typeof token !== 'string' || !credentials.isToken(accountId, token))
    return status(401);
  const value = JSON.stringify(position);
  database.run('INSERT INTO positions VALUES (?, ?, ?)', [accountId, clock.now(), value]);
  return status(200);
}
