import type { Server } from 'node:http';
import type { AddressInfo } from 'node:net';
import type { Http } from '../../src/platform/http.ts';
import { status } from '../answers.ts';
import { openDatabase } from '../Database.ts';
import { listen } from '../listen.ts';
import { OperatorServer, type ServerOptions } from '../OperatorServer.ts';

/**
 * A server inside the process of a test, which acts as its operator through `operator`. Its data stays in memory, and
 * passwords cost nothing to check. Apps in the same process reach it through `http`, without a port; others after
 * `listen`.
 */
export class TestServer {
  operator: OperatorServer;
  readonly #database = openDatabase();
  readonly #options: ServerOptions;
  #listener: Server | null = null;

  constructor(options: ServerOptions = {}) {
    this.#options = { passwordCost: 2, ...options };
    this.operator = new OperatorServer(this.#database, this.#options);
  }

  readonly http: Http = (address, request) => this.#answer(new Request(address, request));

  /** As after a crash: what was stored is there, the sessions and all requests under way are gone. */
  restart(): void {
    const old = this.operator;
    this.operator = new OperatorServer(this.#database, this.#options);
    old.stop();
  }

  /** Returns the address of the server. */
  async listen(): Promise<string> {
    this.#listener = await listen(0, '127.0.0.1', () => (request) => this.#answer(request));
    return `http://127.0.0.1:${(this.#listener.address() as AddressInfo).port}`;
  }

  close(): void {
    this.operator.stop();
    this.#listener?.close();
    this.#listener?.closeAllConnections();
    this.#database.close();
  }

  async #answer(request: Request): Promise<Response> {
    const asked = this.operator;
    const response = await asked.answer(request);
    return asked === this.operator ? response : status(503);
  }
}
