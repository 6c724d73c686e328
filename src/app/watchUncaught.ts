/** Tells of every exception that nobody on the page has caught. Returns its end. */
export function watchUncaught(heard: (error: Error) => void): () => void {
  const tell = (error: unknown) => heard(error instanceof Error ? error : new Error(String(error)));
  const ended = new AbortController();
  addEventListener('error', ({ error, message }) => tell(error ?? message), { signal: ended.signal });
  addEventListener('unhandledrejection', ({ reason }) => tell(reason), { signal: ended.signal });
  return () => ended.abort();
}
