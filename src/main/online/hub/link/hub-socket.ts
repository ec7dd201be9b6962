// One attempt at a link to the hub, from the search for a proxy to its end, which it reports once. It carries texts
// and knows nothing of frames.
import type { IncomingMessage } from 'node:http';
import type { Socket } from 'node:net';
import type { SecureContext } from 'node:tls';
import type { ClientOptions, RawData, WebSocket } from 'ws';
import type { NameLookup } from '../../../../host/api';
import { attempt } from '../../../../shared/base/attempt';
import { HUB_SUBPROTOCOL } from '../../../../shared/online/hub-contract';
import type { QuietLog } from '../../../base/limits/quiet-log';
import type { Logger } from '../../../base/logging/log';
import { withTimeLimit } from '../../../base/timing/time-limit';
import type { CancelTimer, Timers } from '../../../base/timing/timers';
import type { HubTiming } from '../timing';
import { checkedConnection } from './checked-connection';
import { readErrorCode } from './http-refusal';
import { type ProxyRule, parseProxyResult } from './proxy-rule';
import { classifyConnectError, ProxyError, tunnelConnection } from './proxy-tunnel';
import type { ConnectFailure, SocketEnd } from './socket-end';

const MAX_MESSAGE_BYTES = 1_048_576;
const PROXY_LOOKUP_MS = 5_000;
const CONNECT_SPARE_MS = 5_000;

export type HubSocketOptions = {
  /** Counts the attempts; it marks the lines in the log. */
  id: number;
  url: string;
  token: string;
  userAgent: string;
  resolveProxy?: ((address: string) => Promise<string>) | undefined;
  /** Rejects when the wrong program answers on this computer. */
  checkServer?: ((socket: Socket) => Promise<void>) | undefined;
  lookup?: NameLookup | undefined;
  /** Whom to trust. Only asked when something is encrypted; without an answer, Node's own list counts. */
  trust: () => SecureContext | undefined;
  timing: HubTiming;
  timers: Timers;
  log: Logger;
  /** Outlives the socket, so that a new link does not begin a new minute. */
  quiet: QuietLog;
  onOpen(): void;
  onText(text: string): void;
  /** Never after `dispose`. */
  onEnd(end: SocketEnd): void;
};

const safeMessage = (error: unknown) =>
  (error instanceof Error ? error.message : String(error)).replace(/\s+/g, ' ').slice(0, 200);

export class HubSocket {
  readonly id: number;
  /** Settles when the connection has closed. */
  readonly closed: Promise<void>;
  readonly #options: HubSocketOptions;
  readonly #timers = new Map<'connect' | 'hello' | 'watchdog' | 'probe', CancelTimer>();
  /** Aborted once the end is decided. */
  readonly #life = new AbortController();
  #markClosed = () => {};
  #client: WebSocket | null = null;
  #hasOpened = false;
  #isRefused = false;
  #disposal: Promise<void> | null = null;
  #lastError: string | null = null;
  #failure: ConnectFailure | null = null;
  #watchdogMs: number;
  #lastSignAt = 0;

  constructor(options: HubSocketOptions) {
    const { id, timing, timers, resolveProxy } = options;
    this.id = id;
    this.#options = options;
    this.#watchdogMs = timing.defaultWatchdogMs;
    this.closed = new Promise((resolve) => {
      this.#markClosed = resolve;
    });
    const limitMs = timing.handshakeTimeoutMs + CONNECT_SPARE_MS + (resolveProxy ? PROXY_LOOKUP_MS : 0);
    const giveUp = () => this.#fail({ kind: 'failed', message: this.#lastError ?? 'timeout membuka koneksi' });
    this.#timers.set('connect', timers.after(limitMs, giveUp));
    // Also without a lookup it opens a moment later: its owner must have it before it can end.
    void this.#connect();
  }

  isOpen(): boolean {
    const client = this.#client;
    return !this.#life.signal.aborted && client !== null && client.readyState === client.OPEN;
  }

  send(text: string): boolean {
    if (!this.isOpen()) return false;
    try {
      this.#client!.send(text, this.#noteSendError);
      return true;
    } catch (error) {
      this.#noteSendError(error);
      return false;
    }
  }

  helloReceived(watchdogMs: number): void {
    this.#stopTimer('hello');
    this.#watchdogMs = Math.max(1, watchdogMs);
    this.#watch();
  }

  /** After sleep or a change of network, an open link may be dead without knowing it. */
  probe(): void {
    if (!this.isOpen() || this.#timers.has('probe')) return;
    const { timers, timing, log } = this.#options;
    const noAnswer = () => {
      log.info('probe: tidak ada balasan dari hub, koneksi diputus', { conn: this.id });
      this.#fail({ kind: 'watchdog' });
    };
    this.#timers.set('probe', timers.after(timing.probeTimeoutMs, noAnswer));
    attempt(() => this.#client!.ping(), noAnswer);
  }

  /** Closes it from our side. Settles when the hub has answered, or after `waitMs`. */
  dispose(code = 1_000, reason = '', waitMs = 1_000): Promise<void> {
    if (this.#disposal) return this.#disposal;
    const wasOpen = this.isOpen();
    this.#finish();
    const client = this.#client;
    const tearDown = () => client?.terminate();
    if (wasOpen) attempt(() => client?.close(code, reason), tearDown);
    else tearDown();
    this.#disposal = withTimeLimit(this.#options.timers, waitMs, this.closed, tearDown);
    return this.#disposal;
  }

  /** Throws when the way is not known: it may not be the straight one. */
  async #lookUpProxy(): Promise<Exclude<ProxyRule, { kind: 'unsupported' }>> {
    const { resolveProxy, url, timers, quiet } = this.#options;
    if (!resolveProxy) return { kind: 'direct' };
    try {
      const text = await withTimeLimit(timers, PROXY_LOOKUP_MS, resolveProxy(url.replace(/^ws/, 'http')), () => {
        throw new Error('evaluasi proxy terlalu lama');
      });
      const rule = parseProxyResult(text);
      if (rule.kind !== 'unsupported') return rule;
      throw new Error(`jenis proxy tidak didukung: ${rule.scheme}`);
    } catch (error) {
      const message = safeMessage(error);
      quiet.warn('proxy-lookup', 'proxy sistem tidak bisa dipakai; hub tidak dihubungi', { message });
      throw new ProxyError(message);
    }
  }

  async #connect() {
    try {
      const proxyRule = await this.#lookUpProxy();
      const { WebSocket } = await import('ws'); // a computer without an account never needs it
      if (this.#life.signal.aborted) return;
      this.#client = new WebSocket(this.#options.url, HUB_SUBPROTOCOL, this.#clientSettings(proxyRule));
    } catch (error) {
      const reason = error instanceof ProxyError ? error.reason : null;
      return this.#fail({ kind: 'failed', message: safeMessage(error), reason });
    }
    this.#client
      .on('upgrade', (response) => this.#acceptAnySubprotocol(response))
      .on('unexpected-response', (_request, response) => void this.#onRefused(response))
      .on('open', this.#guarded('open', this.#onOpen))
      .on('message', this.#guarded('message', this.#onMessage))
      .on('ping', this.#noteSignOfLife)
      .on('pong', this.#noteSignOfLife)
      // It stays to the very end: an error without a listener would end the process.
      .on('error', (error) => this.#onError(error))
      .on('close', (code, reason) => this.#onClose(code, reason));
  }

  #clientSettings(rule: Exclude<ProxyRule, { kind: 'unsupported' }>): ClientOptions {
    const { url, token, userAgent, timing, timers, checkServer, lookup, trust, log } = this.#options;
    const secureTarget = url.startsWith('wss:');
    const secureContext = secureTarget || (rule.kind !== 'direct' && rule.secure) ? trust() : undefined;
    const timeoutMs = timing.handshakeTimeoutMs;
    const settings = {
      headers: { Authorization: `Bearer ${token}`, 'User-Agent': userAgent },
      handshakeTimeout: timeoutMs,
      maxPayload: MAX_MESSAGE_BYTES,
      perMessageDeflate: false,
      followRedirects: false,
      lookup,
      ...(secureContext && { secureContext }),
    };
    if (rule.kind === 'direct') {
      // An encrypted one is known by its certificate.
      const isChecked = checkServer && !secureTarget;
      return isChecked ? { ...settings, createConnection: checkedConnection(checkServer) as never } : settings;
    }
    log.info('tersambung ke hub lewat proxy', { conn: this.id, secure: rule.secure });
    const { signal } = this.#life;
    const tunnel = tunnelConnection({
      proxy: rule,
      lookup,
      secureTarget,
      userAgent,
      secureContext,
      timeoutMs,
      timers,
      signal,
    });
    // The types know only makers that answer at once.
    return { ...settings, createConnection: tunnel as never };
  }

  /** `ws` would end the handshake, and reads the header only after this event. */
  #acceptAnySubprotocol({ headers }: IncomingMessage) {
    const chosen = headers['sec-websocket-protocol'];
    if (chosen === HUB_SUBPROTOCOL) return;
    this.#options.quiet.warn('subprotocol', 'hub tidak menyetujui subprotokol hv.v1', {
      protocol: chosen?.slice(0, 64),
    });
    headers['sec-websocket-protocol'] = HUB_SUBPROTOCOL;
  }

  async #onRefused(response: IncomingMessage) {
    this.#isRefused = true;
    const errorCode = await readErrorCode(response, this.#options.timers);
    const retryAfter = response.headers['retry-after'] ?? null;
    this.#fail({ kind: 'http', status: response.statusCode ?? 0, retryAfter, errorCode });
  }

  readonly #onOpen = () => {
    const { timers, timing, onOpen } = this.#options;
    this.#hasOpened = true;
    this.#stopTimer('connect');
    this.#noteSignOfLife();
    this.#watch();
    this.#timers.set(
      'hello',
      timers.after(timing.helloTimeoutMs, () => this.#fail({ kind: 'hello_timeout' })),
    );
    onOpen();
  };

  readonly #onMessage = (data: RawData, isBinary: boolean) => {
    this.#noteSignOfLife();
    if (isBinary) this.#options.quiet.warn('binary', 'frame biner dari hub diabaikan');
    else this.#options.onText(data.toString());
  };

  #onError(error: Error) {
    this.#lastError = safeMessage(error);
    this.#failure = classifyConnectError(error) ?? this.#failure;
    this.#options.log.debug('error WebSocket', { conn: this.id, message: this.#lastError });
  }

  #onClose(code: number, reason: Buffer) {
    this.#markClosed();
    if (this.#hasOpened) this.#fail({ kind: 'close', code, reason: reason.toString().slice(0, 123) });
    else if (!this.#isRefused) {
      const message = this.#lastError ?? `ditutup sebelum terbuka (${code})`;
      this.#fail({ kind: 'failed', message, reason: this.#failure });
    }
  }

  readonly #noteSignOfLife = () => {
    this.#lastSignAt = this.#options.timers.monotonicMs();
    this.#stopTimer('probe');
  };

  /** One timer that looks at the last sign of life costs less than a new timer for every frame. */
  #watch() {
    this.#stopTimer('watchdog');
    if (this.#life.signal.aborted) return;
    const { timers, quiet } = this.#options;
    const leftMs = this.#lastSignAt + this.#watchdogMs - timers.monotonicMs();
    const look = () => {
      if (timers.monotonicMs() - this.#lastSignAt < this.#watchdogMs) return this.#watch();
      quiet.warn('watchdog', 'watchdog: hub diam terlalu lama, koneksi diputus', {
        conn: this.id,
        ms: this.#watchdogMs,
      });
      this.#fail({ kind: 'watchdog' });
    };
    this.#timers.set('watchdog', timers.after(leftMs, look));
  }

  readonly #noteSendError = (error: unknown) => {
    if (error) this.#options.log.debug('gagal mengirim frame', { conn: this.id, message: safeMessage(error) });
  };

  #guarded<Values extends unknown[]>(handler: string, run: (...values: Values) => void) {
    return (...values: Values) => {
      if (this.#life.signal.aborted) return;
      try {
        run(...values);
      } catch (err) {
        this.#options.quiet.error(`handler-${handler}`, 'handler WebSocket melempar error', { handler, err });
      }
    };
  }

  #fail(end: SocketEnd) {
    if (this.#life.signal.aborted) return;
    this.#finish();
    this.#client?.terminate();
    attempt(
      () => this.#options.onEnd(end),
      (err) => this.#options.log.error('handler akhir koneksi melempar error', { err }),
    );
  }

  #finish() {
    this.#life.abort();
    for (const name of this.#timers.keys()) this.#stopTimer(name);
    if (!this.#client) this.#markClosed();
  }

  #stopTimer(name: 'connect' | 'hello' | 'watchdog' | 'probe') {
    this.#timers.get(name)?.();
    this.#timers.delete(name);
  }
}
