/** The time and the timers, so that a test can hold them still. */
export interface Clock {
  /** Milliseconds since 1970. */
  now(): number;
  /** Runs `action` once, `delay` ms from now. Returns what calls it off. */
  after(delay: number, action: () => void): () => void;
}

export const systemClock: Clock = {
  now: () => Date.now(),
  after(delay, action) {
    const timer = setTimeout(action, delay);
    return () => clearTimeout(timer);
  },
};

/** A timer this much behind its time has slept with the phone. */
const overslept = 1000;

/**
 * As `after`, for whoever waits for a sign from outside: time in which the phone sleeps doesn't count, and what came
 * meanwhile is heard first. Without `onWake` the wait begins anew.
 */
export function afterSilence(
  clock: Clock,
  patience: number,
  action: () => void,
  onWake?: () => void,
): () => void {
  const end = clock.now() + patience;
  let callOff = clock.after(patience, () => {
    if (clock.now() - end < overslept) action();
    else if (onWake) onWake();
    else callOff = afterSilence(clock, patience, action);
  });
  return () => callOff();
}
