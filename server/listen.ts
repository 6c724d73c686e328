import { createServer, type IncomingMessage, type Server, type ServerResponse } from 'node:http';
import { status } from './answers.ts';
import { largestBody } from './OperatorServer.ts';

type Answer = (request: Request) => Promise<Response>;

/**
 * Takes a port; 0 stands for any free one. `start` runs as soon as the port is this process's own, before the first
 * request, and gives what answers them.
 */
export function listen(port: number, host: string, start: () => Answer): Promise<Server> {
  return new Promise((resolve, reject) => {
    // A picture over a slow connection takes longer than the five minutes that Node allows.
    // The limit for the headers would go with it.
    const server = createServer({ requestTimeout: 0, headersTimeout: 60_000 });
    server.once('error', reject);
    server.listen(port, host, () => {
      try {
        const answer = start();
        server.on('request', (incoming, outgoing) => handle(answer, incoming, outgoing));
        resolve(server);
      } catch (error) {
        server.close();
        reject(error);
      }
    });
  });
}

async function handle(answer: Answer, incoming: IncomingMessage, outgoing: ServerResponse): Promise<void> {
  const gone = new AbortController();
  outgoing.on('close', () => gone.abort());
  try {
    const request = toRequest(incoming, await bodyOf(incoming), gone.signal);
    const response = request ? await answer(request) : status(400);
    outgoing.statusCode = response.status;
    outgoing.setHeaders(response.headers);
    outgoing.end(Buffer.from(await response.arrayBuffer()));
  } catch (error) {
    if (gone.signal.aborted) return;
    console.error('A request failed.', error);
    outgoing.writeHead(500).end();
  }
}

async function bodyOf(incoming: IncomingMessage): Promise<Buffer> {
  const chunks: Buffer[] = [];
  let size = 0;
  for await (const chunk of incoming as AsyncIterable<Buffer>) {
    // What is too long is read to its end, or the sender would not hear the answer, but it is not kept.
    if (size <= largestBody) chunks.push(chunk);
    size += chunk.length;
  }
  return Buffer.concat(chunks);
}

/** Null for an address or a method that no request can have. */
function toRequest({ headers, method = '', url = '' }: IncomingMessage, body: Buffer, signal: AbortSignal) {
  try {
    return new Request(`http://localhost${url}`, {
      method,
      headers: Object.entries(headers).map(([name, value]): [string, string] => [name, `${value}`]),
      body: body.length > 0 ? new Uint8Array(body) : null,
      signal,
    });
  } catch {
    return null;
  }
}
