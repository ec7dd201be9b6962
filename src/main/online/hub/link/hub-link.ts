// Keeps the one link to the hub up: when to connect, when to stay away, and what became of the last attempt.
import { errName } from '../../../../shared/base/error-name';
import { createEvent } from '../../../../shared/base/event';
import { ACCOUNT_DELETED_REASON } from '../../../../shared/online/account-contract';
import { CLOSE, CLOSE_ABNORMAL } from '../../../../shared/online/hub-contract';
import type { HubConnection } from '../../../../shared/online/hub-status';
import type { QuietLog } from '../../../base/limits/quiet-log';
import type { Logger } from '../../../base/logging/log';
import type { CancelTimer, Timers } from '../../../base/timing/timers';
import type { PairedDevice } from '../device/paired-device';
import { encodeFrame, type OutgoingFrame } from '../frames/frame-text';
import type { Safe } from '../guarded';
import type { LinkError } from '../texts/hub-texts';
import type { HubTiming } from '../timing';
import type { HubSocket } from './hub-socket';
import { decide, type LinkCounts, type ReconnectDecision, type Retry } from './reconnect-policy';
import { describeEnd, type SocketEnd } from './socket-end';
import type { SocketMaker } from './socket-maker';
import type { Suppressions } from './suppressions';

export type LinkState = Exclude<HubConnection, 'paused'>;

export type HubLinkDeps = {
  device: Pick<PairedDevice, 'isPaired' | 'credentialsUnsaved' | 'read' | 'credentials' | 'retrySave' | 'forget'>;
  makeSocket: SocketMaker;
  suppressions: Pick<Suppressions, 'admit' | 'blame' | 'forgetSent' | 'clear'>;
  isInsecure: boolean;
  ownerMismatch(): boolean;
  timing: HubTiming;
  timers: Timers;
  now(): number;
  random(): number;
  log: Logger;
  quiet: QuietLog;
  safe: Safe;
};

/** Each keeps the link away, however much it is wanted. Of several, the first in this table is told. */
const HOLD_ERRORS = {
  owner_mismatch: 'err.ownerMismatch',
  account_inactive: 'err.accountInactive',
  suspended: 'err.suspended',
} as const satisfies Record<string, LinkError['key']>;
type Hold = keyof typeof HOLD_ERRORS;

const createLinkNews = (onListenerError: (error: unknown) => void) =>
  Object.freeze({
    text: createEvent<string>(onListenerError),
    /** The socket is gone, whoever closed it. */
    lost: createEvent<void>(onListenerError),
    /** Something in `facts` may have changed. */
    changed: createEvent<void>(onListenerError),
    revoked: createEvent<{ reason: string | null }>(onListenerError),
    accountInactive: createEvent<void>(onListenerError),
  });

const FRESH: LinkCounts = { attempt: 0, unclearAuth: 0 };
/** In these nothing but the user's own doing brings a link. */
const RESTING: readonly LinkState[] = ['unpaired', 'revoked', 'replaced'];

export class HubLink {
  readonly #deps: HubLinkDeps;
  readonly news = createLinkNews((err) => {
    this.#deps.quiet.warn('news', 'pendengar hub melempar error', { err: errName(err) });
  });
  #phase: 'made' | 'running' | 'stopped' = 'made';
  #state: LinkState;
  #error: LinkError | null = null;
  #socket: HubSocket | null = null;
  #socketSeq = 0;
  #counts = FRESH;
  /** The next attempt: after a backoff, or when an announced sleep has not come. */
  #retry: { at: number; cancel: CancelTimer } | null = null;
  readonly #holds = new Set<Hold>();

  #helloAt: number | null = null;
  #lastConnectedAt: number | null = null;
  #disconnectedAt: number | null = null;
  #linkLostAt: number | null = null;

  constructor(deps: HubLinkDeps) {
    this.#deps = deps;
    this.#state = deps.device.isPaired() ? 'disconnected' : 'unpaired';
  }

  facts() {
    return {
      state: this.#state,
      error: this.#holdError() ?? this.#error,
      lastConnectedAt: this.#lastConnectedAt,
      disconnectedAt: this.#disconnectedAt,
      nextRetryAt: this.#retry?.at ?? null,
      isAccountInactive: this.#holds.has('account_inactive'),
    };
  }

  /** The number of the link that has had its hello; null while there is none. */
  linkId(): number | null {
    return this.#helloAt === null ? null : (this.#socket?.id ?? null);
  }

  start(): void {
    if (this.#phase !== 'made') return;
    this.#phase = 'running';
    this.#connectNow();
  }

  /** No new link is opened; the one that stands still carries frames until `close`. */
  stop(): void {
    this.#phase = 'stopped';
    this.#holds.delete('suspended');
    this.#clearRetry();
  }

  close(): Promise<void> {
    return this.#dropSocket('app quit');
  }

  sendFrame = (frame: OutgoingFrame): boolean =>
    this.#socket !== null && this.#deps.suppressions.admit(frame.type) && this.#socket.send(encodeFrame(frame));

  /** For a frame that is never a suspect when the hub complains without naming one. */
  sendText = (text: string): boolean => this.#socket?.send(text) ?? false;

  /** Answers for how long a former link had been lost. The caller publishes the status. */
  takeHello(pingIntervalS: number | null): number | null {
    const { now, device, timing } = this.#deps;
    const gapMs = this.#linkLostAt === null ? null : now() - this.#linkLostAt;
    this.#state = 'connected';
    this.#helloAt = this.#lastConnectedAt = now();
    this.#disconnectedAt = this.#linkLostAt = null;
    this.#error = device.credentialsUnsaved() ? { key: 'err.credentialsNotSaved' } : null;
    // The backoff goes on until the link has lasted a while: a hub may greet and then drop us at once.
    this.#counts = { ...this.#counts, unclearAuth: 0 };
    this.#socket?.helloReceived(pingIntervalS === null ? timing.defaultWatchdogMs : pingIntervalS * 2_000);
    return gapMs;
  }

  /** Also takes the link back from another computer. */
  reconnect(): void {
    if (this.#phase !== 'running' || !this.#deps.device.isPaired()) return;
    this.#deps.log.info('sambung ulang diminta', { state: this.#state });
    this.#beginAnew('reconnect');
  }

  /** The device has new credentials. */
  onPaired(): void {
    this.#deps.suppressions.clear();
    this.#holds.delete('account_inactive');
    this.#error = this.#deps.device.credentialsUnsaved() ? { key: 'err.credentialsNotSaved' } : null;
    void this.#dropSocket('paired');
    this.#disconnectedAt = null;
    this.#beginAnew('paired');
  }

  /** False when the credentials could not be deleted: the device is then still paired. */
  async unpair(): Promise<boolean> {
    this.#holds.delete('suspended');
    const closing = this.#dropSocket('unpair');
    const isForgotten = this.#forgetDevice();
    if (isForgotten) {
      this.#disconnectedAt = null;
      this.#deps.log.info('perangkat dilepas dari hub');
      this.#rest('unpaired', null);
    } else this.#rest('disconnected', { key: 'err.unpairFailed' });
    await closing;
    return isForgotten;
  }

  /** Reads them once; a file that cannot be read has the same effect whoever finds it. */
  readCredentials() {
    const outcome = this.#deps.device.read();
    if (outcome === 'unreadable') {
      this.#forgetDevice();
      this.#rest('unpaired', { key: 'err.credentialsUnreadable' });
    }
    return outcome;
  }

  resumeAfterAccountActive(): void {
    if (!this.#holds.delete('account_inactive')) return;
    this.#deps.log.info('akun aktif lagi; menyambung ulang ke hub');
    this.#connectWithoutBackoff();
  }

  onOwnerChange() {
    const { ownerMismatch, log } = this.#deps;
    const isMismatch = ownerMismatch();
    if (isMismatch === this.#holds.has('owner_mismatch')) return;
    if (isMismatch) {
      log.warn('pemilik data lokal tidak cocok; koneksi hub ditahan sampai pengguna memutuskan');
      this.#holds.add('owner_mismatch');
      this.#holds.delete('suspended');
      void this.#dropSocket('owner mismatch');
      if (RESTING.includes(this.#state)) return;
      return this.#rest('disconnected', null);
    }
    this.#holds.delete('owner_mismatch');
    log.info('pemilik data lokal diputuskan; koneksi hub dilanjutkan');
    if (this.#state === 'disconnected') this.#connectWithoutBackoff();
  }

  /** Closes in order, so that the hub knows at once that this computer is away. */
  onSystemSuspend(kind: 'suspend' | 'shutdown'): void {
    if (this.#phase !== 'running' || RESTING.includes(this.#state)) return;
    const { log, timing, now } = this.#deps;
    log.info('sistem akan tidur; koneksi hub ditutup rapi', { kind, connected: this.#state === 'connected' });
    if (this.#socket) this.#disconnectedAt ??= now();
    void this.#dropSocket('suspend');
    this.#holds.add('suspended');
    this.#state = 'disconnected';
    this.#error = null;
    this.#scheduleRetry(timing.suspendSafetyMs, () => {
      log.info('sistem ternyata tidak tidur; menyambung ulang', { afterMs: timing.suspendSafetyMs });
      this.#holds.delete('suspended');
      this.#connectWithoutBackoff();
    });
    this.news.changed.emit();
  }

  onWake(kind: 'resume' | 'online') {
    if (this.#phase !== 'running') return;
    this.#holds.delete('suspended');
    if (this.#socket) return this.#socket.probe();
    if (this.#state !== 'disconnected') return;
    this.#deps.log.info('sistem/jaringan kembali; menyambung ulang segera', { kind });
    this.#connectWithoutBackoff();
  }

  #beginAnew(closeReason: string) {
    this.#holds.delete('suspended');
    this.#counts = FRESH;
    void this.#dropSocket(closeReason);
    this.#state = 'disconnected';
    this.#connectNow();
  }

  #connectWithoutBackoff() {
    this.#counts = { ...this.#counts, attempt: 0 };
    this.#connectNow();
  }

  #connectNow() {
    if (this.#phase === 'running' && !this.#socket) {
      if (!this.#holds.has('suspended')) this.#clearRetry(); // or nothing would end a sleep that never came
      if (!this.#isHeld()) this.#tryToOpen();
    }
    this.news.changed.emit();
  }

  /** Whose data it is may have changed without a word, so that is asked anew. */
  #isHeld(): boolean {
    if (this.#deps.ownerMismatch()) this.#holds.add('owner_mismatch');
    else this.#holds.delete('owner_mismatch');
    return this.#holds.size > 0;
  }

  #holdError(): LinkError | null {
    const hold = (Object.keys(HOLD_ERRORS) as Hold[]).find((name) => this.#holds.has(name));
    return hold && this.#state === 'disconnected' ? { key: HOLD_ERRORS[hold] } : null;
  }

  #tryToOpen() {
    const { device, isInsecure, makeSocket, log, safe } = this.#deps;
    const outcome = this.readCredentials();
    if (outcome === 'unreadable') return;
    if (outcome === 'unavailable') return this.#retryAfterFailure({ key: 'err.secureStorage' });
    if (outcome === 'missing') {
      return this.#rest('unpaired', this.#error?.key === 'err.credentialsUnreadable' ? this.#error : null);
    }
    if (device.retrySave() && this.#error?.key === 'err.credentialsNotSaved') this.#error = null;
    if (isInsecure) return this.#rest('disconnected', { key: 'err.insecureUrl' });

    const id = ++this.#socketSeq;
    const isCurrent = () => this.#socket?.id === id;
    try {
      this.#socket = makeSocket({
        id,
        token: device.credentials()!.token,
        onOpen: () => log.debug('WebSocket terbuka, menunggu hello', { conn: id }),
        onText: (text) => isCurrent() && this.news.text.emit(text),
        onEnd: (end) => isCurrent() && safe('end', () => this.#onEnd(end)),
      });
      this.#state = 'connecting';
    } catch (err) {
      log.error('gagal membuat WebSocket', { err });
      this.#retryAfterFailure({ key: 'err.network' });
    }
  }

  #onEnd(end: SocketEnd) {
    const { now, suppressions, log } = this.#deps;
    const connectedForMs = this.#helloAt === null ? 0 : now() - this.#helloAt;
    const suppressed = end.kind === 'close' && end.code === CLOSE.POLICY ? suppressions.blame(end.reason) : [];
    this.#detachSocket();
    if (this.#phase === 'stopped') return;
    this.#disconnectedAt ??= now();

    const summary = describeEnd(end);
    if (suppressed.length > 0) {
      log.error('hub menutup 1008 karena frame tambahan; frame itu dihentikan selama 30 menit', {
        end: summary,
        suppressed,
      });
    }
    // With the cause taken away, there is no reason for the long wait.
    const judged: SocketEnd = suppressed.length > 0 ? { kind: 'close', code: CLOSE_ABNORMAL, reason: '' } : end;
    this.#carryOut(this.#decide(judged, connectedForMs), summary);
  }

  #carryOut(decision: ReconnectDecision, end: object) {
    const { log } = this.#deps;
    switch (decision.action) {
      case 'replaced':
        log.warn('koneksi diambil alih aplikasi lain dengan token yang sama (4001); tidak menyambung ulang', { end });
        return this.#rest('replaced', { key: 'err.replaced' });
      case 'revoked': {
        log.warn('perangkat dicabut', { end, reason: decision.reason });
        this.#forgetDevice();
        // The account first asks whether its login still lives. An "unpaired" alone would have it pair at once.
        const tellFirst = () => this.news.revoked.emit({ reason: decision.closeReason });
        // A deleted account is told of by the account itself: nobody has removed this computer.
        if (decision.closeReason === ACCOUNT_DELETED_REASON) return this.#rest('unpaired', null, tellFirst);
        return this.#rest('revoked', { key: 'err.revoked' }, tellFirst);
      }
      case 'account_inactive':
        log.warn('hub menutup 4010: akun tidak aktif; tidak menyambung ulang otomatis', { end });
        this.#holds.add('account_inactive');
        this.#rest('disconnected', null);
        return this.news.accountInactive.emit();
      case 'retry': {
        const { attempt, unclearAuth, delayMs } = decision;
        if (decision.severe) log.error('koneksi hub ditutup karena kesalahan', { end, delayMs });
        else log.info('koneksi hub berakhir; menyambung ulang', { end, delayMs });
        this.#counts = { attempt, unclearAuth };
        this.#backOff(delayMs, decision.error ?? null);
        return this.news.changed.emit();
      }
    }
  }

  #decide(end: SocketEnd, connectedForMs: number) {
    const { timing, random, now } = this.#deps;
    return decide(end, { ...this.#counts, connectedForMs }, timing, random, now());
  }

  /** It failed before there was a socket. */
  #retryAfterFailure(error: LinkError) {
    const { attempt, delayMs } = this.#decide({ kind: 'failed', message: error.key }, 0) as Retry;
    this.#counts = { ...this.#counts, attempt };
    this.#disconnectedAt ??= this.#deps.now();
    this.#backOff(delayMs, error);
  }

  #backOff(delayMs: number, error: LinkError | null) {
    this.#state = 'disconnected';
    this.#error = error;
    this.#scheduleRetry(delayMs, () => this.#connectNow());
  }

  /** Stays in this state until something happens. */
  #rest(state: LinkState, error: LinkError | null, tellFirst = () => {}) {
    this.#clearRetry();
    this.#state = state;
    this.#error = error;
    tellFirst();
    this.news.changed.emit();
  }

  #scheduleRetry(delayMs: number, run: () => void) {
    const { timers, now, safe } = this.#deps;
    this.#clearRetry();
    const cancel = timers.after(delayMs, () => {
      this.#retry = null;
      safe('retry', run);
    });
    this.#retry = { at: now() + delayMs, cancel };
  }

  #clearRetry() {
    this.#retry?.cancel();
    this.#retry = null;
  }

  #forgetDevice(): boolean {
    this.#holds.delete('account_inactive');
    this.#counts = FRESH;
    return this.#deps.device.forget();
  }

  /** A close of our own reports no end, so the caller says what follows. */
  async #dropSocket(reason: string): Promise<void> {
    const socket = this.#socket;
    if (!socket) return;
    this.#detachSocket();
    await socket.dispose(1_000, reason, this.#deps.timing.closeWaitMs);
  }

  #detachSocket() {
    const { now, suppressions } = this.#deps;
    if (this.#helloAt !== null) {
      this.#disconnectedAt ??= now();
      this.#linkLostAt ??= now();
    }
    this.#socket = this.#helloAt = null;
    suppressions.forgetSent();
    this.news.lost.emit();
  }
}
