// Keeps the one link to the hub up: when to connect, when to stay away, and what became of the last attempt.
import { CLOSE, CLOSE_ABNORMAL } from '../../../../shared/online/hub-contract';
import type { HubConnection } from '../../../../shared/online/hub-status';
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
  device: PairedDevice;
  makeSocket: SocketMaker;
  suppressions: Suppressions;
  isInsecure: boolean;
  ownerMismatch(): boolean;
  onText(text: string): void;
  /** The socket is gone, whoever closed it. */
  onLost(): void;
  /** Something in `facts` may have changed. */
  onChange(): void;
  onRevoked(reason: string | null): void;
  onAccountInactive(): void;
  timing: HubTiming;
  timers: Timers;
  now(): number;
  random(): number;
  log: Logger;
  safe: Safe;
};

const FRESH: LinkCounts = { attempt: 0, unclearAuthFailures: 0 };
/** In these nothing but the user's own doing brings a link. */
const RESTING: readonly LinkState[] = ['unpaired', 'revoked', 'replaced'];

export class HubLink {
  readonly #deps: HubLinkDeps;
  #phase: 'made' | 'running' | 'stopped' = 'made';
  #state: LinkState;
  #error: LinkError | null = null;
  #socket: HubSocket | null = null;
  #socketSeq = 0;
  #counts = FRESH;
  /** The next attempt: after a backoff, or when an announced sleep has not come. */
  #retry: { at: number; cancel: CancelTimer } | null = null;

  #helloAt: number | null = null;
  #lastConnectedAt: number | null = null;
  #disconnectedAt: number | null = null;
  #linkLostAt: number | null = null;

  // The three holds.
  #isSuspended = false;
  #isAccountInactive = false;
  #isOwnerBlocked = false;

  constructor(deps: HubLinkDeps) {
    this.#deps = deps;
    this.#state = deps.device.isPaired() ? 'disconnected' : 'unpaired';
  }

  facts() {
    return {
      state: this.#state,
      error: this.#error,
      lastConnectedAt: this.#lastConnectedAt,
      disconnectedAt: this.#disconnectedAt,
      nextRetryAt: this.#retry?.at ?? null,
      isAccountInactive: this.#isAccountInactive,
    };
  }

  /** The number of the link that has had its hello; null while there is none. */
  linkId(): number | null {
    return this.#helloAt === null ? null : (this.#socket?.id ?? null);
  }

  start(): void {
    if (this.#phase !== 'made') return;
    this.#phase = 'running';
    this.#isOwnerBlocked = this.#deps.ownerMismatch();
    this.#connectNow();
  }

  /** No new link is opened; the one that stands still carries frames until `close`. */
  stop(): void {
    this.#phase = 'stopped';
    this.#clearSuspend();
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
    this.#error = device.isUnsaved() ? { key: 'err.credentialsNotSaved' } : null;
    // The backoff goes on until the link has lasted a while: a hub may greet and then drop us at once.
    this.#counts = { ...this.#counts, unclearAuthFailures: 0 };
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
    this.#isAccountInactive = false;
    this.#error = this.#deps.device.isUnsaved() ? { key: 'err.credentialsNotSaved' } : null;
    void this.#dropSocket('paired');
    this.#state = 'disconnected';
    this.#disconnectedAt = null;
    this.#beginAnew('paired');
  }

  /** False when the credentials could not be deleted: the device is then still paired. */
  async unpair(): Promise<boolean> {
    this.#clearSuspend();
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
    if (!this.#isAccountInactive) return;
    this.#isAccountInactive = false;
    this.#clearError('err.accountInactive');
    this.#deps.log.info('akun aktif lagi; menyambung ulang ke hub');
    this.#connectWithoutBackoff();
  }

  onOwnerChange() {
    const { ownerMismatch, log, onChange } = this.#deps;
    const isBlocked = ownerMismatch();
    if (isBlocked === this.#isOwnerBlocked) return;
    this.#isOwnerBlocked = isBlocked;
    if (isBlocked) {
      log.warn('pemilik data lokal tidak cocok; koneksi hub ditahan sampai pengguna memutuskan');
      this.#clearSuspend();
      void this.#dropSocket('owner mismatch');
      return this.#rest(RESTING.includes(this.#state) ? this.#state : 'disconnected', { key: 'err.ownerMismatch' });
    }
    this.#clearError('err.ownerMismatch');
    log.info('pemilik data lokal diputuskan; koneksi hub dilanjutkan');
    if (this.#state === 'disconnected') this.#connectWithoutBackoff();
    else onChange();
  }

  /** Closes in order, so that the hub knows at once that this computer is away. */
  onSystemSuspend(kind: 'suspend' | 'shutdown'): void {
    if (this.#phase !== 'running' || RESTING.includes(this.#state)) return;
    const { log, timing, now, onChange } = this.#deps;
    log.info('sistem akan tidur; koneksi hub ditutup rapi', { kind, connected: this.#state === 'connected' });
    this.#isSuspended = true;
    if (this.#socket) this.#disconnectedAt ??= now();
    void this.#dropSocket('suspend');
    this.#state = 'disconnected';
    if (!this.#isAccountInactive && !this.#isOwnerBlocked) this.#error = { key: 'err.suspended' };
    this.#scheduleRetry(timing.suspendSafetyMs, () => {
      log.info('sistem ternyata tidak tidur; menyambung ulang', { afterMs: timing.suspendSafetyMs });
      this.#clearSuspend();
      this.#connectWithoutBackoff();
    });
    onChange();
  }

  onWake(kind: 'resume' | 'online') {
    if (this.#phase !== 'running') return;
    this.#clearSuspend();
    if (this.#socket) return this.#socket.probe();
    if (this.#state !== 'disconnected') return;
    this.#deps.log.info('sistem/jaringan kembali; menyambung ulang segera', { kind });
    this.#connectWithoutBackoff();
  }

  #beginAnew(closeReason: string) {
    this.#clearSuspend();
    this.#clearRetry();
    this.#counts = FRESH;
    void this.#dropSocket(closeReason);
    this.#connectNow();
  }

  #connectWithoutBackoff() {
    this.#counts = { ...this.#counts, attempt: 0 };
    this.#connectNow();
  }

  #connectNow() {
    if (this.#phase === 'running' && !this.#socket && !this.#isAccountInactive && !this.#isSuspended) {
      this.#clearRetry();
      this.#tryToOpen();
    }
    this.#deps.onChange();
  }

  #tryToOpen() {
    const { device, isInsecure, ownerMismatch, makeSocket, onText, log, safe } = this.#deps;
    const outcome = this.readCredentials();
    if (outcome === 'unreadable') return;
    if (outcome === 'unavailable') return this.#retryAfterFailure({ key: 'err.secureStorage' });
    if (outcome === 'missing') {
      return this.#rest('unpaired', this.#error?.key === 'err.credentialsUnreadable' ? this.#error : null);
    }
    if (device.retrySave()) this.#clearError('err.credentialsNotSaved');
    if (isInsecure) return this.#rest('disconnected', { key: 'err.insecureUrl' });
    if (ownerMismatch()) {
      this.#isOwnerBlocked = true;
      return this.#rest('disconnected', { key: 'err.ownerMismatch' });
    }

    const id = ++this.#socketSeq;
    const isCurrent = () => this.#socket?.id === id;
    try {
      this.#socket = makeSocket({
        id,
        token: device.credentials()!.token,
        onOpen: () => log.debug('WebSocket terbuka, menunggu hello', { conn: id }),
        onText: (text) => isCurrent() && safe('frame', () => onText(text)),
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
    const { log, onChange, onRevoked, onAccountInactive } = this.#deps;
    switch (decision.action) {
      case 'replaced':
        log.warn('koneksi diambil alih aplikasi lain dengan token yang sama (4001); tidak menyambung ulang', { end });
        return this.#rest('replaced', { key: 'err.replaced' });
      case 'revoked':
        log.warn('perangkat dicabut', { end, reason: decision.reason });
        this.#forgetDevice();
        this.#rest('revoked', { key: 'err.revoked' });
        return onRevoked(decision.closeReason);
      case 'account_inactive':
        log.warn('hub menutup 4010: akun tidak aktif; tidak menyambung ulang otomatis', { end });
        this.#isAccountInactive = true;
        this.#rest('disconnected', { key: 'err.accountInactive' });
        return onAccountInactive();
      case 'retry': {
        const { attempt, unclearAuthFailures, delayMs } = decision;
        if (decision.severe) log.error('koneksi hub ditutup karena kesalahan', { end, delayMs });
        else log.info('koneksi hub berakhir; menyambung ulang', { end, delayMs });
        this.#counts = { attempt, unclearAuthFailures };
        this.#backOff(delayMs, decision.error ?? null);
        return onChange();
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
  #rest(state: LinkState, error: LinkError | null) {
    this.#clearRetry();
    this.#state = state;
    this.#error = error;
    this.#deps.onChange();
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

  #clearSuspend() {
    if (!this.#isSuspended) return;
    this.#isSuspended = false;
    this.#clearRetry();
    this.#clearError('err.suspended');
  }

  #clearError(key: LinkError['key']) {
    if (this.#error?.key === key) this.#error = null;
  }

  #forgetDevice(): boolean {
    this.#isAccountInactive = false;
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
    const { now, suppressions, onLost } = this.#deps;
    if (this.#helloAt !== null) {
      this.#disconnectedAt ??= now();
      this.#linkLostAt ??= now();
    }
    this.#socket = this.#helloAt = null;
    suppressions.forgetSent();
    onLost();
  }
}
