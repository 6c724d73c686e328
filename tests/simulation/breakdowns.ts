import type { OperatorServer } from '../../server/OperatorServer.ts';
import { errorTypes, ServerError } from '../../src/wire/index.ts';

/** What a call ends in instead of its reply. */
export interface Breakdown {
  /** Whether the server has carried the call out all the same. */
  readonly isCarriedOut: boolean;
  readonly answer: () => unknown;
}

const fails = (error: ServerError) => () => {
  throw error;
};
const { IOException, NullPointerException, RuntimeException, Throwable, UnauthenticatedException } =
  errorTypes;

/** A server that breaks says nothing of what it has done before. */
export const brokenAnswers: readonly Breakdown['answer'][] = [
  fails(new ServerError(RuntimeException, 'Server error')),
  fails(new ServerError(NullPointerException)),
  fails(new ServerError(IOException, 'No space left on device')),
  fails(new ServerError(Throwable, 'No details provided')),
  fails(new ServerError(RuntimeException, `${UnauthenticatedException.name}: Nobody is signed in.`)),
  () => 'no reply to any call',
];

/** Lets calls of the apps break. What the operator does by hand always works. */
export function breakCalls(operator: OperatorServer, next: () => Breakdown | null): void {
  const { records } = operator.services;
  const transaction = records.transaction.bind(records);
  const change = operator.change.bind(operator);
  let isByHand = false;
  operator.change = (work) => {
    isByHand = true;
    try {
      return change(work);
    } finally {
      isByHand = false;
    }
  };
  records.transaction = <T>(work: () => T) => {
    const breakdown = isByHand ? null : next();
    if (!breakdown) return transaction(work);
    const changes = breakdown.isCarriedOut ? transaction(work).changes : [];
    return { result: breakdown.answer() as T, changes };
  };
}
