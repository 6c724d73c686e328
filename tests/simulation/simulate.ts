import { registerDriver } from '../../server/accounts.ts';
import { registrationOf } from '../../server/testing/accounts.ts';
import { TestServer } from '../../server/testing/TestServer.ts';
import type { Http } from '../../src/platform/http.ts';
import { Random } from '../../src/platform/testing/Random.ts';
import { Driver, Manager, MessagePost, type StoredRecord } from '../../src/records/index.ts';
import { type Breakdown, breakCalls, brokenAnswers } from './breakdowns.ts';
import { type App, Phone } from './Phone.ts';
import { SimulatedTime } from './SimulatedTime.ts';
import { accountOf, keyOf, kinds, ownerValue, recordsOnServer, type Said, saidBy, say } from './subjects.ts';
import { inShort, Witness } from './Witness.ts';

const drivers = ['ann@example.com', 'ben@example.com'] as const;
const password = 'secret';
const zones = ['America/New_York', 'America/Anchorage'];

const second = 1000;
const minute = 60 * second;
const day = 24 * 60 * minute;
/** Full synchronisations come every half hour, and the second settles what the first has stirred up. */
const whileToSettle = 65 * minute;

/** One run of everything together. Returns what went wrong. */
export async function simulate(seed: number, tell: (line: string) => void = () => {}): Promise<string[]> {
  const simulation = new Simulation(seed, tell);
  return simulation.run();
}

class Simulation {
  readonly #random: Random;
  readonly #time = new SimulatedTime('2026-03-02T12:00:00Z');
  readonly #server = new TestServer({ clock: this.#time });
  readonly #witness = new Witness();
  readonly #phones: Phone[];
  readonly #tell: (line: string) => void;
  #made = 0;
  readonly #hasLowIds: boolean;
  /** Everybody works on the same few records, all the time. */
  readonly #isCrowded: boolean;
  readonly #givenIds = new Set<number>();
  /** The share of calls at which the server breaks. */
  #breakdowns = 0;
  /** Copies that drivers have open in a form. */
  #forms: { readonly app: App; readonly record: StoredRecord }[] = [];

  /** How often the server was asked for each change that it refuses. */
  readonly #refused = new Map<string, number>();

  constructor(seed: number, tell: (line: string) => void) {
    this.#random = new Random(seed);
    this.#hasLowIds = this.#random.chance(0.3);
    this.#isCrowded = this.#random.chance(0.3);
    this.#tell = (line) => tell(`${new Date(this.#time.now()).toISOString().slice(11, 23)} ${line}`);
    this.#phones = ['Ann 1', 'Ann 2', 'Ben 1'].map(
      (name) => new Phone(name, this.#time, this.#random, this.#hear),
    );
  }

  async run(): Promise<string[]> {
    const { operator } = this.#server;
    this.#watchServer();
    for (const email of drivers) {
      operator.change((services) => registerDriver(services, registrationOf(email)));
      operator.put(new Manager({ accountId: email, assetId: 'manager', uuid: managerOf(email) }));
    }
    for (const phone of this.#phones) phone.app.start();
    await this.#signEverybodyIn();

    for (let count = this.#random.whole(5, this.#isCrowded ? 120 : 60); count > 0; count--) {
      this.#act(this.#random.of(this.#phones));
      // What is on its way over a slow line gets its time.
      const isSlow = this.#phones.some(({ network }) => network.quality === 'slow');
      const longest = this.#random.chance(isSlow ? 0.3 : 0.05)
        ? 30 * minute
        : this.#random.of([1, 10, 60]) * second;
      await this.#time.pass(this.#random.duration(20, longest));
      if (this.#random.chance(0.003)) await this.#rest();
    }

    for (const phone of this.#phones) {
      phone.network.quality = 'good';
      phone.life.storageLeft = Number.POSITIVE_INFINITY;
      phone.clockError = 0;
      if (phone.life.isOver || phone.life.changesLeft < Number.POSITIVE_INFINITY) this.#restart(phone);
    }
    this.#breakdowns = 0;
    const { credentials } = this.#server.operator.services;
    for (const email of drivers) credentials.set(email, password);
    // Until then, what hangs since the server broke has been given up.
    await this.#time.pass(3 * minute);
    await this.#signEverybodyIn();
    if (this.#random.chance(0.1)) await this.#time.pass(whileToSettle);
    else for (let round = 0; round < 2; round++) await this.#refresh();
    await this.#checkThatAllIsQuiet();
    await this.#checkRefusals();
    // What a phone shows then is what it has stored.
    for (const phone of this.#phones) this.#restart(phone);
    this.#witness.judge(this.#server.operator.services.records, this.#phones, this.#time.now());
    this.#server.close();
    return this.#witness.faults;
  }

  /** Nobody opens the app for some days. */
  async #rest(): Promise<void> {
    const days = this.#random.whole(1, 25);
    this.#tell(`${days} days go by`);
    for (const { life } of this.#phones) life.isOver = true;
    await this.#time.pass(days * day);
  }

  #watchServer(): void {
    const { records } = this.#server.operator.services;
    this.#witness.watch(records);
    breakCalls(this.#server.operator, () => this.#nextBreakdown());
    if (!this.#hasLowIds) return;
    // Another server may give the ids that phones give, too.
    records.newId = () => {
      const ids = this.#phones.flatMap((phone) => phone.stored('live')).map(({ id }) => Number(id));
      let id = this.#random.of([...ids, 1]);
      while (this.#givenIds.has(id)) id += this.#random.whole(1, 3);
      this.#givenIds.add(id);
      return id;
    };
  }

  readonly #hear: Http = (address, request) => {
    for (const [change] of `${request?.body}`.matchAll(/refused \d+/g))
      this.#refused.set(change, (this.#refused.get(change) ?? 0) + 1);
    return this.#server.http(address, request);
  };

  #nextBreakdown(): Breakdown | null {
    const random = this.#random;
    if (!random.chance(this.#breakdowns)) return null;
    return { isCarriedOut: random.chance(0.5), answer: random.of(brokenAnswers) };
  }

  async #signEverybodyIn(): Promise<void> {
    for (let round = 0; round < 10 && this.#phones.some((phone) => !phone.accountId); round++) {
      for (const phone of this.#phones) if (!phone.accountId) this.#signIn(phone, emailOf(phone));
      await this.#time.pass(minute);
    }
    for (const { accountId, name } of this.#phones)
      if (!accountId) this.#witness.faults.push(`nobody could sign in on ${name}`);
  }

  /** Each driver pulls down a page. */
  async #refresh(): Promise<void> {
    for (const { app } of this.#phones) app.sync.syncAll();
    await this.#time.pass(minute);
  }

  async #checkThatAllIsQuiet(): Promise<void> {
    const before = this.#witness.changesOnServer;
    await this.#refresh();
    const changes = this.#witness.changesOnServer - before;
    if (changes > 0)
      this.#witness.faults.push(`${changes} changes reach the server although nobody changes anything`);
  }

  /** What the carrier says of a driver is not for the driver to change. */
  changeOwnRecord(phone: Phone): string | null {
    const { accountId, app, life, name } = phone;
    const own = app.cache.list(Driver).find(({ assetId }) => assetId === accountId);
    if (!own) return null;
    const description = `refused ${++this.#made}`;
    this.#tell(`${name}: calls himself ${description}`);
    try {
      app.cache.update(Object.assign(own.copy(), { description }));
    } catch (error) {
      if (!life.isOver) this.#tell(`${error}`);
    }
    return description;
  }

  async #checkRefusals(): Promise<void> {
    const changes = this.#phones.map((phone) => this.changeOwnRecord(phone));
    for (let round = 0; round < 3; round++) await this.#refresh();
    for (const change of changes) {
      const count = this.#refused.get(change ?? '') ?? 0;
      if (count !== 1) this.#witness.faults.push(`the server was asked ${count} times for ${change}`);
    }
    for (const { app, name } of this.#phones)
      if (app.cache.list(Driver).some(({ description }) => description !== null))
        this.#witness.faults.push(`${name} still shows what the server has refused`);
  }

  #act(phone: Phone): void {
    const random = this.#random;
    if (phone.life.isOver) {
      if (random.chance(0.5)) this.#restart(phone);
      return;
    }
    if (phone.accountId === null) {
      if (random.chance(0.7)) this.#signIn(phone, random.of(drivers));
      return;
    }
    let choice = random.next() * totalWeight;
    const action = actions.find(([weight]) => {
      choice -= weight;
      return choice < 0;
    });
    action?.[1].call(this, phone);
  }

  /** The page lets nobody try a second time before the answer has come. */
  #signIn(phone: Phone, email: string): void {
    const { app, name } = phone;
    if (phone.signingIn === app) return;
    phone.signingIn = app;
    this.#forms = this.#forms.filter((form) => form.app !== app);
    this.#tell(`${name}: ${email} signs in`);
    app
      .signIn(email, password)
      .catch((error) => this.#tell(`${name}: ${error}`))
      .finally(() => {
        if (phone.signingIn === app) phone.signingIn = null;
      });
  }

  #restart(phone: Phone): void {
    this.#tell(`${phone.name}: restart`);
    phone.restart();
  }

  /** Does what a driver does to a record, and has it witnessed. */
  #work(phone: Phone, record: StoredRecord, said: Said | null, store: (app: App) => void): void {
    const { app, life, name } = phone;
    const accountId = phone.accountId as string;
    const key = keyOf(record);
    const isPresent = (one: StoredRecord) => keyOf(one) === key;
    // With a wrong clock, a form may still be open on a record that no list shows any more.
    const present = phone.shown().find(isPresent) ?? phone.stored('live').find(isPresent);
    const shown = present ? saidBy(present) : null;
    let failure: unknown = null;
    try {
      store(app);
    } catch (error) {
      failure = error;
    }
    this.#tell(`${name}: ${key} "${shown ? inShort(shown) : ''}" → ${inShort(said)} ${failure ?? ''}`);
    if (failure && !life.isOver) return;
    const deed = this.#witness.note(name, key, accountId, shown, said);
    if (phone.isSigningOut) deed.fate = 'unsure';
    if (!life.isOver) return;
    // Whether it was stored before the end shows at the next start.
    phone.onRestart = () => {
      const found = phone.stored('live').find((one) => keyOf(one) === key);
      const isStored =
        said && found ? inShort({ ...saidBy(found), ...said }) === inShort(saidBy(found)) : !said && !found;
      if (!isStored) deed.fate = 'lost';
    };
  }

  add(phone: Phone): void {
    if (this.#isCrowded && phone.shown().length > 0 && this.#random.chance(0.95)) {
      this.edit(phone);
      return;
    }
    const kind = this.#random.of(kinds);
    const key = `${kind.type.name}-${++this.#made}`;
    const owner = ownerValue(kind, phone.accountId as string);
    const daysAhead = this.#random.chance(0.1) ? this.#random.whole(-25, 25) : 0;
    const record = new kind.type({
      ...kind.others(phone.app.clock.now() + daysAhead * day),
      [kind.owner]: owner,
      [kind.key]: key,
    });
    const said = this.#sayAnew(record, 1);
    this.#work(phone, record, said, ({ cache }) => cache.add(record));
  }

  /** Where somebody has a form open, others are often at work, too. */
  #choose(records: readonly StoredRecord[]): StoredRecord | undefined {
    const open = new Set(this.#forms.map(({ record }) => keyOf(record)));
    const busy = records.filter((record) => open.has(keyOf(record)));
    return this.#random.of(busy.length > 0 && this.#random.chance(0.6) ? busy : records);
  }

  /** Somebody changes a part of the record, and each of the others with this chance. */
  #sayAnew(record: StoredRecord, chance = 0.2): Said {
    const parts = Object.keys(saidBy(record));
    const changed = this.#random.of(parts);
    const said = Object.fromEntries(
      parts
        .filter((part) => part === changed || this.#random.chance(chance))
        .map((part) => [part, `text ${++this.#made}`]),
    );
    say(record, said);
    return said;
  }

  edit(phone: Phone): void {
    const shown = this.#choose(phone.shown());
    if (shown) this.#save(phone, shown.copy());
  }

  openForm(phone: Phone): void {
    const shown = this.#choose(phone.shown());
    if (shown) this.#forms.push({ app: phone.app, record: shown.copy() });
  }

  saveForm(phone: Phone): void {
    const form = this.#forms.find(({ app }) => app === phone.app);
    if (!form) return;
    // Something may keep a form open after its "Done".
    if (this.#random.chance(0.7)) this.#forms = this.#forms.filter((other) => other !== form);
    this.#save(phone, form.record);
  }

  #save(phone: Phone, record: StoredRecord): void {
    const said = this.#sayAnew(record);
    this.#work(phone, record, said, ({ cache }) => cache.update(record));
  }

  remove(phone: Phone): void {
    const shown = this.#random.of(phone.shown());
    if (shown) this.#work(phone, shown, null, ({ cache }) => cache.remove(shown));
  }

  synchronise({ app, name }: Phone): void {
    this.#tell(`${name}: synchronises`);
    app.sync.syncAll();
  }

  cancel({ app, name }: Phone): void {
    this.#tell(`${name}: cancels the synchronisation`);
    app.sync.cancel();
  }

  changeNetwork({ name, network }: Phone): void {
    network.quality = this.#random.of(['good', 'good', 'bad', 'slow', 'none']);
    this.#tell(`${name}: network ${network.quality}`);
  }

  kill({ life, name }: Phone): void {
    life.changesLeft = this.#random.chance(0.2) ? 0 : this.#random.whole(0, 30);
    this.#tell(`${name}: ends after ${life.changesLeft} changes`);
  }

  changeSetting({ app, name }: Phone): void {
    const [key, value] = this.#random.chance(0.5)
      ? (['revenue.type', `value ${++this.#made}`] as const)
      : (['terminal.timezone', this.#random.of(zones)] as const);
    this.#tell(`${name}: ${key} is ${value}`);
    app.settings.setSetting(key, value);
  }

  changeStorage({ life, name }: Phone): void {
    life.storageLeft = this.#random.chance(0.5) ? this.#random.whole(0, 2000) : Number.POSITIVE_INFINITY;
    this.#tell(`${name}: the storage takes ${life.storageLeft} characters`);
  }

  /** Sets it wrong, or right again. */
  changeClock(phone: Phone): void {
    const error = this.#random.duration(minute, 40 * day);
    phone.clockError = this.#random.of([0, 0, error, -error]);
    this.#tell(`${phone.name}: the clock is ${phone.clockError / minute} minutes ahead`);
  }

  postMessage({ accountId, app, isSigningOut, life, name }: Phone): void {
    const message = `message ${++this.#made}`;
    this.#tell(`${name}: ${message}`);
    const post = new MessagePost({
      assetUuid: `${accountId}@${accountId}`,
      recipientUuid: managerOf(accountId as string),
      time: app.clock.now(),
      message,
    });
    app.messages.postMessage(post);
    const isStored = app.stores.live.find(MessagePost, post.id) !== null && !life.isOver;
    if (isStored && !isSigningOut) this.#witness.notePost(name, message);
  }

  /** A manager changes or deletes a record. */
  manage(): void {
    const { operator } = this.#server;
    const record = this.#choose(recordsOnServer(operator.services.records));
    if (!record) return;
    const changed = record.copy();
    const said = this.#random.chance(0.1) ? null : this.#sayAnew(changed);
    this.#tell(`the manager: ${keyOf(record)} "${inShort(saidBy(record))}" → ${inShort(said)}`);
    this.#witness.note('the manager', keyOf(record), accountOf(record), saidBy(record), said);
    if (said === null) operator.remove(record);
    else operator.put(changed);
  }

  /** For a while the driver has a password that the phones don't know. */
  changePassword({ accountId }: Phone): void {
    const email = accountId as string;
    const { credentials, sessions } = this.#server.operator.services;
    const isOld = this.#random.chance(0.5);
    this.#tell(`${email} has ${isOld ? 'the old' : 'a new'} password`);
    credentials.set(email, isOld ? password : 'changed');
    for (const session of sessions()) if (session.accountId === email) session.accountId = null;
  }

  restartServer(): void {
    this.#tell('the server restarts');
    this.#server.restart();
    this.#watchServer();
  }

  changeServer(): void {
    this.#breakdowns = this.#random.of([0, 0.1, 0.5, 1]);
    this.#tell(`the server breaks at ${this.#breakdowns * 100} % of the calls`);
  }

  signOut(phone: Phone): void {
    const { app, name } = phone;
    if (phone.isSigningOut) return;
    this.#tell(`${name}: signs out`);
    this.#witness.signsOut(name);
    phone.isSigningOut = true;
    this.#forms = this.#forms.filter((form) => form.app !== app);
    app.account.signOut().then(() => {
      phone.isSigningOut = false;
    });
  }
}

/** How often drivers, phones and the server do what. */
const actions: readonly [weight: number, act: (this: Simulation, phone: Phone) => void][] = [
  [25, Simulation.prototype.add],
  [25, Simulation.prototype.edit],
  [5, Simulation.prototype.remove],
  [8, Simulation.prototype.openForm],
  [8, Simulation.prototype.saveForm],
  [6, Simulation.prototype.synchronise],
  [3, Simulation.prototype.cancel],
  [14, Simulation.prototype.changeNetwork],
  [10, Simulation.prototype.kill],
  [3, Simulation.prototype.restartServer],
  [4, Simulation.prototype.changeServer],
  [2, Simulation.prototype.changePassword],
  [2, Simulation.prototype.signOut],
  [2, Simulation.prototype.changeSetting],
  [3, Simulation.prototype.changeClock],
  [3, Simulation.prototype.changeStorage],
  [5, Simulation.prototype.postMessage],
  [10, Simulation.prototype.manage],
  [2, Simulation.prototype.changeOwnRecord],
];
const totalWeight = actions.reduce((sum, [weight]) => sum + weight, 0);

const managerOf = (accountId: string) => `manager@${accountId}`;
const emailOf = ({ name }: Phone) => (name.startsWith('Ann') ? drivers[0] : drivers[1]);
