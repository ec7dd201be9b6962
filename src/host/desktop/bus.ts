// A connection to the desktop's message bus (D-Bus), over which notifications, tray, keyring and power speak. It uses
// inner files of its library, whose version is pinned for that.

import { existsSync } from 'node:fs';
import { connect, type Socket } from 'node:net';
import handshake from '@homebridge/dbus-native/lib/handshake.js';
import wire, { type WireMessage } from '@homebridge/dbus-native/lib/message.js';
import type { Unsubscribe } from '../api';
import { attempt } from '../attempt';
import { answerStandardCall, type BusObject } from './bus-objects';

export type BusCall = {
  service: string;
  path: string;
  interface: string;
  member: string;
  /** Types of the arguments, in the bus's own letters. A value of type "v" is written as [type, value]. */
  signature?: string;
  args?: readonly unknown[];
  timeoutMs?: number;
};
export type SignalSource = { service?: string; path?: string; interface: string; member: string };
export type BusSignal = { args: readonly unknown[]; path: string; sender: string };

export class BusError extends Error {
  constructor(
    readonly code: string,
    text: string,
  ) {
    super(text || code);
  }
}

const CALL = 1;
const RETURN = 2;
const ERROR = 3;
const SIGNAL = 4;
const NO_REPLY_EXPECTED = 1;
const CALL_TIMEOUT_MS = 10_000;
/** Right after the login a slow computer is busy. Without the bus there would be no keyring, and so no sign-in. */
const CONNECT_TIMEOUT_MS = 30_000;
const DAEMON = { service: 'org.freedesktop.DBus', path: '/org/freedesktop/DBus', interface: 'org.freedesktop.DBus' };

type Waiting = { resolve(body: readonly unknown[]): void; reject(error: Error): void; timer: NodeJS.Timeout };
type Follower = { source: SignalSource; listener(signal: BusSignal): void };

export class Bus {
  readonly #address: string | null;
  readonly #onError: (error: unknown) => void;
  readonly #waiting = new Map<number, Waiting>();
  readonly #followers = new Set<Follower>();
  readonly #objects = new Map<string, Map<string, BusObject>>();
  readonly #owners = new Map<string, string>(); // running services and who they are on the bus, "" when not asked yet
  readonly #ownerFollowers = new Set<{ name: string; listener(isRunning: boolean): void }>();
  readonly #startable = new Set<string>(); // the bus starts them at the first call
  #noteGone = () => {};
  #stream: Socket | null = null;
  #opening: Promise<boolean> | null = null;
  #serial = 0;
  #name = '';

  constructor(deps: { address: string | null; onError: (error: unknown) => void }) {
    this.#address = deps.address;
    this.#onError = deps.onError;
  }

  get isOpen() {
    return this.#stream !== null && this.#name !== '';
  }

  /** Our own name on the bus. */
  get name() {
    return this.#name;
  }

  /** False: this desktop has no such bus. */
  open(): Promise<boolean> {
    this.#opening ??= this.#connect().then(
      () => true,
      (error) => {
        this.close();
        if (this.#address) this.#onError(error);
        return false;
      },
    );
    return this.#opening;
  }

  /** Somebody answers to that name, or the bus can start them. */
  hasService(name: string): boolean {
    return this.isOpen && (this.#owners.has(name) || this.#startable.has(name));
  }

  async call(call: BusCall): Promise<readonly unknown[]> {
    if (!(await this.open())) throw new BusError('not_connected', 'The desktop has no message bus');
    return this.#send(call);
  }

  follow(source: SignalSource, listener: (signal: BusSignal) => void): Unsubscribe {
    const follower = { source, listener };
    this.#followers.add(follower);
    const tellDaemon = async (member: 'AddMatch' | 'RemoveMatch') => {
      if (!(await this.open())) return;
      if (source.service && member === 'AddMatch') void this.#learnOwner(source.service);
      await this.#send({ ...DAEMON, member, signature: 's', args: [describeMatch(source)] });
    };
    const report = (error: unknown) => {
      if (this.isOpen) this.#onError(error);
    };
    tellDaemon('AddMatch').catch(report);
    return () => {
      if (this.#followers.delete(follower)) tellDaemon('RemoveMatch').catch(report);
    };
  }

  /** The bus has ended, whether or not another one listens in its place by now. */
  onGone(listener: () => void) {
    this.#noteGone = listener;
  }

  /** Tells when a service starts, ends, or is taken over by another program. */
  followService(name: string, listener: (isRunning: boolean) => void): Unsubscribe {
    const follower = { name, listener };
    this.#ownerFollowers.add(follower);
    return () => this.#ownerFollowers.delete(follower);
  }

  /** Others find us under that name from now on. */
  async takeName(name: string): Promise<void> {
    await this.call({ ...DAEMON, member: 'RequestName', signature: 'su', args: [name, 0] });
  }

  /** Lets others on the bus call an object of ours. */
  serve(path: string, interfaceName: string, object: BusObject): Unsubscribe {
    const interfaces = this.#objects.get(path) ?? new Map<string, BusObject>();
    this.#objects.set(path, interfaces.set(interfaceName, object));
    return () => {
      interfaces.delete(interfaceName);
      if (interfaces.size === 0) this.#objects.delete(path);
    };
  }

  emit(path: string, interfaceName: string, member: string, signature = '', args: readonly unknown[] = []): void {
    if (!this.isOpen) return;
    this.#write({
      type: SIGNAL,
      serial: ++this.#serial,
      path,
      interface: interfaceName,
      member,
      signature,
      body: args,
    });
  }

  /** Everything that was sent before still leaves. */
  close(): void {
    this.#stream?.end();
    this.#end(new BusError('not_connected', 'The connection to the message bus has ended'));
  }

  async #connect() {
    if (!this.#address) throw new BusError('not_connected', 'No address');
    const stream = connect({ path: parseBusAddress(this.#address) });
    this.#stream = stream;
    const timer = setTimeout(() => stream.destroy(new Error('The message bus does not answer')), CONNECT_TIMEOUT_MS);
    try {
      await new Promise<void>((resolve, reject) => {
        stream.on('error', reject);
        stream.on('close', () => reject(new Error('The message bus closed the connection')));
        handshake(stream, { authMethods: ['EXTERNAL'] }, (error) => (error ? reject(error) : resolve()));
      });
      stream.on('close', () => {
        const wasOurs = this.#stream === null; // `close` came first
        this.#end(new BusError('not_connected', 'The message bus is gone'));
        if (!wasOurs) this.#noteGone();
      });
      // One message a turn: whoever waits for an answer goes on before the signal behind it is delivered.
      wire.unmarshalMessages(stream, (message) => setImmediate(() => this.#receive(message)), {});

      this.#name = String((await this.#send({ ...DAEMON, member: 'Hello' }))[0]);
      const changes = { ...DAEMON, member: 'NameOwnerChanged' };
      this.#followers.add({
        source: changes,
        listener: ({ args }) => this.#noteOwner(args as [string, string, string]),
      });
      const [, running, startable] = await Promise.all([
        this.#send({ ...DAEMON, member: 'AddMatch', signature: 's', args: [describeMatch(changes)] }),
        this.#send({ ...DAEMON, member: 'ListNames' }),
        this.#send({ ...DAEMON, member: 'ListActivatableNames' }),
      ]);
      for (const name of running[0] as string[]) if (!this.#owners.has(name)) this.#owners.set(name, '');
      for (const name of startable[0] as string[]) this.#startable.add(name);
    } finally {
      clearTimeout(timer);
    }
    this.#letGo();
  }

  #noteOwner([name, , owner]: [string, string, string]) {
    if (owner) this.#owners.set(name, owner);
    else this.#owners.delete(name);
    for (const follower of [...this.#ownerFollowers]) if (follower.name === name) follower.listener(Boolean(owner));
  }

  async #learnOwner(service: string) {
    const answer = await this.#send({ ...DAEMON, member: 'GetNameOwner', signature: 's', args: [service] }).catch(
      () => [],
    );
    if (typeof answer[0] === 'string') this.#owners.set(service, answer[0]);
  }

  #send({ service, path, interface: interfaceName, member, signature, args, timeoutMs }: BusCall) {
    return new Promise<readonly unknown[]>((resolve, reject) => {
      const serial = ++this.#serial;
      const timer = setTimeout(() => {
        this.#waiting.delete(serial);
        this.#letGo();
        reject(new BusError('timeout', `${service} does not answer ${member}`));
      }, timeoutMs ?? CALL_TIMEOUT_MS);
      timer.unref();
      this.#waiting.set(serial, { resolve, reject, timer });
      this.#stream?.ref();
      try {
        this.#write({
          type: CALL,
          serial,
          destination: service,
          path,
          interface: interfaceName,
          member,
          signature,
          body: args,
        });
      } catch (error) {
        clearTimeout(timer);
        this.#waiting.delete(serial);
        reject(error);
      }
    });
  }

  /** The bus keeps the application alive only while somebody waits for an answer. */
  #letGo() {
    if (this.#waiting.size === 0 && this.isOpen) this.#stream?.unref();
  }

  #write(message: WireMessage) {
    if (!this.#stream) throw new BusError('not_connected', 'The connection to the message bus has ended');
    this.#stream.write(wire.marshall(message));
  }

  #receive(message: WireMessage) {
    try {
      const args = (message.body ?? []).map(toPlain);
      if (message.type === CALL) void this.#answer(message, args);
      else if (message.type === SIGNAL) this.#deliver(message, args);
      else this.#settle(message, args);
    } catch (error) {
      this.#onError(error);
    }
  }

  #settle({ type, replySerial = 0, errorName = '' }: WireMessage, args: readonly unknown[]) {
    const waiting = this.#waiting.get(replySerial);
    if (!waiting) return;
    this.#waiting.delete(replySerial);
    clearTimeout(waiting.timer);
    this.#letGo();
    if (type === RETURN) waiting.resolve(args);
    else waiting.reject(new BusError(errorName, typeof args[0] === 'string' ? args[0] : ''));
  }

  #deliver(message: WireMessage, args: readonly unknown[]) {
    const { path = '', sender = '' } = message;
    for (const { source, listener } of [...this.#followers]) {
      if (source.member !== message.member || source.interface !== message.interface) continue;
      if (source.path !== undefined && source.path !== path) continue;
      // Anybody on the bus can send us a signal directly; only the service itself is believed.
      if (source.service && source.service !== sender && this.#owners.get(source.service) !== sender) continue;
      attempt(() => listener({ args, path, sender }), this.#onError);
    }
  }

  async #answer(call: WireMessage, args: readonly unknown[]) {
    const reply = (answer: Partial<WireMessage>) => {
      if (((call.flags ?? 0) & NO_REPLY_EXPECTED) !== 0 || !this.isOpen) return;
      const address = { serial: ++this.#serial, replySerial: call.serial, destination: call.sender };
      this.#write({ type: RETURN, ...address, ...answer });
    };
    const refuse = (errorName: string, text: string) => reply({ type: ERROR, errorName, signature: 's', body: [text] });
    try {
      const interfaces = this.#objects.get(call.path ?? '');
      const standard = answerStandardCall(call.interface ?? '', call.member ?? '', args, interfaces ?? new Map());
      if (standard) return reply(standard);
      const method = interfaces?.get(call.interface ?? '')?.methods?.[call.member ?? ''];
      if (!method) return refuse('org.freedesktop.DBus.Error.UnknownMethod', `No method ${call.member}`);
      const body = (await method.run(...(args as never[]))) ?? [];
      return reply(method.gives ? { signature: method.gives, body } : {});
    } catch (error) {
      this.#onError(error);
      return refuse('org.freedesktop.DBus.Error.Failed', 'Failed');
    }
  }

  #end(error: BusError) {
    this.#stream = null;
    this.#name = '';
    this.#owners.clear();
    this.#startable.clear();
    for (const { reject, timer } of this.#waiting.values()) {
      clearTimeout(timer);
      reject(error);
    }
    this.#waiting.clear();
  }
}

/** Where the user's own bus listens; null: there is none. */
export function findSessionBus(environment: NodeJS.ProcessEnv): string | null {
  if (environment['DBUS_SESSION_BUS_ADDRESS']) return environment['DBUS_SESSION_BUS_ADDRESS'];
  const usual = `${environment['XDG_RUNTIME_DIR'] ?? ''}/bus`;
  return existsSync(usual) ? `unix:path=${usual}` : null;
}

export function findSystemBus(environment: NodeJS.ProcessEnv): string | null {
  if (environment['DBUS_SYSTEM_BUS_ADDRESS']) return environment['DBUS_SYSTEM_BUS_ADDRESS'];
  const usual = '/run/dbus/system_bus_socket';
  return existsSync(usual) ? `unix:path=${usual}` : null;
}

/** The first address of the list that we can reach, as a socket path. An abstract one begins with a zero byte. */
export function parseBusAddress(addresses: string): string {
  for (const address of addresses.split(';')) {
    const [, kind, value] = address.match(/^unix:(?:.*,)?(path|abstract)=([^,]+)/) ?? [];
    if (value) return (kind === 'abstract' ? '\0' : '') + decodeURIComponent(value);
  }
  throw new BusError('not_connected', `No socket in the bus address ${addresses}`);
}

function describeMatch({ service, path, interface: interfaceName, member }: SignalSource): string {
  const parts = { type: 'signal', sender: service, path, interface: interfaceName, member };
  return Object.entries(parts)
    .filter(([, value]) => value !== undefined)
    .map(([name, value]) => `${name}='${value}'`)
    .join(',');
}

/** The library hands a value of any type over as [its type, [value]]; we want the value alone. */
function toPlain(value: unknown): unknown {
  if (!Array.isArray(value)) return value;
  const [type, inner] = value;
  const isVariant = value.length === 2 && Array.isArray(type) && isTypeTree(type[0]) && Array.isArray(inner);
  return isVariant ? toPlain(inner[0]) : value.map(toPlain);
}
const isTypeTree = (value: unknown) =>
  typeof value === 'object' && value !== null && !Buffer.isBuffer(value) && 'type' in value && 'child' in value;
