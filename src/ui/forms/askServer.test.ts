/*
 * Plays the server, the connection and the page's owner against `askServer`, and lets each
 * callback write into one log. `learned` takes a script of steps, runs them in order and returns
 * the log as one text, so a case checks the order of what happens as well as what happens.
 */
import { expect, test } from 'vitest';
import { AppEvents } from '../../services/events.ts';
import type { AppServices } from '../AppServices.ts';
import { Owner } from '../owner.ts';
import { askServer } from './askServer.ts';

type Step = 'reply' | 'fail' | 'lose the connection' | 'leave';

/** What the driver, and whoever always hears of a reply, learns from a call with which all this happens. */
async function learned(isOnline: boolean, ...steps: Step[]) {
  const log: string[] = [];
  const events = new AppEvents();
  const owner = new Owner();
  const answer = { reply: () => {}, fail: () => {} };
  const app = {
    events,
    exceptions: { handle: (error: Error) => log.push(`handled ${error.message}`) },
    messages: { isOnline: () => isOnline },
    remote: {
      call(
        _name: string,
        _values: unknown,
        onReply: (reply: string) => void,
        onError: (error: Error) => void,
      ) {
        log.push('sent');
        Object.assign(answer, { reply: () => onReply('yes'), fail: () => onError(new Error('no')) });
        return () => log.push('taken back');
      },
    },
  } as unknown as AppServices;
  const wait = () => {
    log.push('busy');
    return () => log.push('free');
  };
  askServer(app, owner, wait, 'resetDriverPasswordByEmail', ['a@b'], (reply, isAwaited) =>
    log.push(`heard ${reply}${isAwaited ? '' : ' late'}`),
  ).then(
    (reply) => log.push(`told ${reply}`),
    (error: Error) => log.push(`told ${error.message}`),
  );
  // Has to stand after the call to `askServer`, which reaches `remote.call` synchronously: the
  // spread copies the functions that `answer` holds by then.
  const acts = {
    ...answer,
    'lose the connection': () => events.fire('BusError'),
    leave: () => owner.end(),
  };
  for (const step of steps) acts[step]();
  // The promise's handlers run before this timer, so "told" is logged by then. Awaiting the
  // promise itself would hang once the owner has left, since it then never settles.
  await new Promise((settled) => setTimeout(settled));
  return log.join(', ');
}

/**
 * In the third case the loss logs "taken back" and "free", and the reply then counts as late. The
 * second loss adds nothing, as the listener is gone. "told" comes last because the steps run
 * without a pause.
 */
const cases: [name: string, steps: Step[], learned: string][] = [
  ['a reply', ['reply'], 'free, heard yes, told yes'],
  ['a refusal', ['fail'], 'handled no, free, told no'],
  [
    'a connection that is lost meanwhile, and a reply that comes all the same',
    ['lose the connection', 'reply', 'lose the connection'],
    'taken back, free, heard yes late, told The connection was lost.',
  ],
  ['a reply after the page was left', ['leave', 'reply'], 'free, heard yes late'],
  ['a refusal after the page was left', ['leave', 'fail'], 'handled no, free'],
];
for (const [name, steps, expected] of cases) {
  test(`the driver waits for ${name}`, async () => {
    expect(await learned(true, ...steps)).toBe(`busy, sent, ${expected}`);
  });
}

test('without a connection nothing is sent, and nobody waits', async () => {
  expect(await learned(false)).toBe('told No connection to server.');
});
