import type { Clock } from '../clock.ts';
import type { Http } from '../http.ts';

/** Carries requests to the server, and its answers back piece by piece, as slowly as a truck stop's network. */
export function slowLine(server: Http, clock: Clock, bytesPerSecond: number): Http {
  const second = () => new Promise<void>((resolve) => clock.after(1000, resolve));
  return async (address, request = {}) => {
    for (let left = `${request.body ?? ''}`.length; left > bytesPerSecond; left -= bytesPerSecond)
      await second();
    const answer = await server(address, request);
    const whole = new Uint8Array(await answer.arrayBuffer());
    if (whole.length === 0) return answer;
    let arrived = 0;
    const pieces = new ReadableStream<Uint8Array>({
      async pull(controller) {
        if (arrived > 0) await second();
        request.signal?.throwIfAborted();
        controller.enqueue(whole.subarray(arrived, arrived + bytesPerSecond));
        arrived += bytesPerSecond;
        if (arrived >= whole.length) controller.close();
      },
    });
    return new Response(pieces, answer);
  };
}
