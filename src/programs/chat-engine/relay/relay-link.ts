// Keeps the engine connected to the relay, until the relay ends its session.
import { createEvent } from '../../../shared/base/event';
import { HVCHAT_SESSION_ENDS, type HvChatConnection, type HvChatSessionEnd } from '../../../shared/chat/chat-records';
import { type AccountRecord, loginToSign, type RelayParams } from '../../../shared/chat/relay-protocol';
import type { CorePipe } from '../core-pipe';
import { detailOf, EngineError, ignoreRefusal } from '../engine-error';
import { type KeyPair, sign } from '../identity/signatures';
import { type Ask, type Connection, createConnection } from './connection';
import { type Endpoint, openSocket } from './open-socket';

/** Runs on each new connection before it counts as made. It logs the device in, if there is one. */
export type Greet = (own: AccountRecord) => Promise<void>;

const FIRST_WAIT_MS = 500;
const LONGEST_WAIT_MS = 30_000;
/** A connection that lasted this long was no failed attempt. */
const STEADY_MS = 5_000;

const rethrow = (error: unknown) => {
  throw error;
};

export class RelayLink {
  readonly #core: CorePipe;
  #endpoint: Endpoint;
  #greet: Greet = async () => {};
  #state: HvChatConnection = 'offline';
  #connection: Connection | null = null;
  #attempt: Promise<void> | null = null;
  #retry: NodeJS.Timeout | undefined;
  #failures = 0;
  #connectedAt = 0;
  /** Kept until the relay refuses it: the core hands out only a few a minute. */
  #token: string | null = null;
  #challenge = '';
  #login: symbol | null = null;
  #hasEnded = false;
  readonly #woken = createEvent<void>(rethrow);
  readonly #changed = createEvent<void>(rethrow);

  /** There may be something to fetch. */
  readonly onWake = this.#woken.on;
  readonly onStateChange = this.#changed.on;

  constructor(endpoint: Endpoint, core: CorePipe) {
    this.#endpoint = endpoint;
    this.#core = core;
  }

  get state() {
    return this.#state;
  }

  /** Another one after each login, and null without. */
  get login() {
    return this.#login;
  }

  get hasEnded() {
    return this.#hasEnded;
  }

  readonly ask: Ask = (request, params) =>
    this.#connection?.ask(request, params) ?? Promise.reject(new EngineError('not_connected'));

  start(greet: Greet) {
    this.#greet = greet;
    this.nudge();
  }

  stop() {
    this.#hasEnded = true;
    clearTimeout(this.#retry);
    this.#connection?.close();
  }

  setProxy(proxy: string | null) {
    this.#endpoint = { ...this.#endpoint, proxy: proxy ?? undefined };
    if (this.#state === 'offline') this.nudge();
  }

  nudge() {
    if (this.#state === 'connected') this.#connection?.probe();
    else if (!this.#hasEnded) this.connect().catch(ignoreRefusal);
  }

  /** Tries at once when there is no connection, also after the session's end, and throws why that failed. */
  async connect() {
    if (this.#state === 'connected') return;
    this.#attempt ??= this.#tryToConnect().finally(() => {
      this.#attempt = null;
    });
    await this.#attempt;
  }

  async logIn(deviceId: string, keys: KeyPair, login: RelayParams<'login'>['login']) {
    const connection = this.#connection;
    try {
      await this.ask('login', { deviceId, signature: sign(keys, loginToSign(this.#challenge)), login });
    } catch (error) {
      connection?.close(); // it is of no use without a login
      throw error;
    }
    if (connection !== this.#connection) throw new EngineError('not_connected');
    this.#login = Symbol();
    if (this.#state === 'connected') this.#woken.emit();
  }

  /** The session is over: only the user can begin another. */
  end(reason: HvChatSessionEnd) {
    if (!this.#hasEnded) this.#core.emit('event.sessionEnded', { reason });
    this.stop();
  }

  /** The device has a new identity. */
  revive() {
    this.#hasEnded = false;
  }

  async #tryToConnect() {
    clearTimeout(this.#retry);
    this.#setState('connecting');
    try {
      const socket = await openSocket(this.#endpoint);
      if (!socket) throw new EngineError('not_connected');
      this.#connection = createConnection(socket, {
        onWake: () => this.#woken.emit(),
        onEnd: (reason) => this.end(reason),
        onClose: () => this.#onClose(),
      });
      const { challenge, account } = await this.#sayHello();
      this.#challenge = challenge;
      await this.#greet(account);
      if (!this.#connection) throw new EngineError('not_connected');
    } catch (error) {
      ignoreRefusal(error);
      this.#connection?.close();
      const reason = HVCHAT_SESSION_ENDS.find((known) => known === detailOf(error));
      if (reason) this.end(reason);
      this.#retryLater((error as EngineError).data.retry_after_ms);
      throw error;
    }
    this.#connectedAt = performance.now();
    this.#setState('connected');
    this.#woken.emit();
  }

  async #sayHello() {
    try {
      if (this.#token) return await this.ask('hello', { token: this.#token });
    } catch (error) {
      if (detailOf(error) !== 'token_invalid') throw error;
    }
    this.#token = null;
    this.#token = await this.#core.getToken(null);
    return this.ask('hello', { token: this.#token });
  }

  #onClose() {
    this.#connection = null;
    this.#login = null;
    if (this.#state !== 'connected') return;
    if (performance.now() - this.#connectedAt > STEADY_MS) this.#failures = 0;
    this.#retryLater();
  }

  #retryLater(atLeastMs = 0) {
    if (this.#hasEnded) return this.#setState('offline');
    const backOffMs = Math.min(FIRST_WAIT_MS * 2 ** this.#failures++, LONGEST_WAIT_MS) * (1 + Math.random() / 4);
    const waitMs = Math.round(Math.max(backOffMs, atLeastMs));
    this.#retry = setTimeout(() => this.nudge(), waitMs);
    this.#setState('offline', waitMs);
  }

  #setState(state: HvChatConnection, retryInMs?: number) {
    this.#state = state;
    this.#core.emit('event.connection', { state, retry_in_ms: retryInMs });
    this.#changed.emit();
  }
}
