import {
  type Arguments,
  busHeaders,
  busPath,
  type CallName,
  callMessage,
  decodeMessages,
  encodeMessage,
  type Message,
  message,
  type Reply,
  serverBus,
} from '../../src/wire/index.ts';
import { signInNamePrefix } from './accounts.ts';
import type { TestServer } from './TestServer.ts';

const address = `http://localhost${busPath}`;

/** A phone as the server sees it: it calls, and hears what is announced. */
export class TestPhone {
  readonly #server: TestServer;
  readonly #session: string;
  #batch = 0;
  #last = '0';
  /** Commands that have arrived, as "COMMAND topic". */
  #heard: string[] = [];

  private constructor(server: TestServer, session: string) {
    this.#server = server;
    this.#session = session;
  }

  static async connect(server: TestServer): Promise<TestPhone> {
    const response = await server.http(address);
    return new TestPhone(server, response.headers.get(busHeaders.session) ?? '');
  }

  static async signIn(server: TestServer, email: string, password: string): Promise<TestPhone> {
    const phone = await TestPhone.connect(server);
    await phone.call('login', `${signInNamePrefix}${email}`, password);
    return phone;
  }

  /** Rejects with the error that the server answers. */
  call<Name extends CallName>(name: Name, ...values: Arguments<Name>): Promise<Reply<Name>> {
    const subjects: Message = message({ ReplyTo: 'reply', ErrorTo: 'error' });
    return this.ask(encodeMessage(new Map([...callMessage(name, values), ...subjects]))) as Promise<
      Reply<Name>
    >;
  }

  async ask(text: string): Promise<unknown> {
    await this.send(`[${text}]`);
    for (;;) {
      for (const received of await this.#receive()) {
        const subject = received.get('ToSubject');
        if (subject === 'reply') return received.get('MethodReply');
        if (received.has('Throwable')) throw received.get('Throwable');
        this.#heard.push(`${received.get('CommandType')} ${subject}`);
      }
    }
  }

  async subscribe(...topics: string[]): Promise<void> {
    const messages = topics.map((topic) =>
      encodeMessage(message({ ToSubject: serverBus, CommandType: 'Subscribe', Subject: topic })),
    );
    await this.send(`[${messages}]`);
  }

  /** What was announced since the last time. */
  async hear(): Promise<string[]> {
    await this.call('isAlive');
    return this.#heard.splice(0);
  }

  async send(body: string, batch = ++this.#batch): Promise<number> {
    const headers = { [busHeaders.session]: this.#session, [busHeaders.batch]: `${batch}` };
    return (await this.#server.http(address, { method: 'POST', headers, body })).status;
  }

  poll(after = this.#last): Promise<Response> {
    return this.#server.http(`${address}?after=${after}`, {
      headers: { [busHeaders.session]: this.#session },
    });
  }

  async #receive(): Promise<Message[]> {
    const response = await this.poll();
    this.#last = response.headers.get(busHeaders.last) ?? '0';
    return decodeMessages(await response.text()).map((received) => {
      if ('message' in received) return received.message;
      throw received.error;
    });
  }
}
