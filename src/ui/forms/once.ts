/** Does nothing while an earlier call is still at work, its questions to the driver included. */
export function once(action: () => Promise<void>): () => Promise<void> {
  let atWork = false;
  return async () => {
    if (atWork) return;
    atWork = true;
    try {
      await action();
    } finally {
      atWork = false;
    }
  };
}
