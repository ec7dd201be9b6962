// One watched service. It is observed while its gate is open; otherwise it is held, and the hub is told only why.
import type { InboxObservation, InboxObserver, InboxWatchHandle } from '../../../../shared/assistant/inbox-observation';
import { attempt } from '../../../../shared/base/attempt';
import { errName } from '../../../../shared/base/error-name';
import type { InboxDesktopReason } from '../../../../shared/online/hub-frames';
import type { CancelTimer } from '../../../base/timing/timers';
import type { InboxAckFrame } from './inbox-frames';
import { InboxSender, type InboxSenderDeps } from './inbox-sender';
import { applyObservation, unavailableView } from './inbox-view';

const START_RETRY_MS = 60_000;

export type InboxStreamDeps = InboxSenderDeps & {
  observer(): InboxObserver | null | undefined;
  /** Null when the service's chat list may be read. */
  gate(account: string): InboxDesktopReason | null | undefined;
  now(): number;
  /** Logs a failure of the work instead of passing it on. */
  guarded(what: string, work: () => void): void;
};

export class InboxStream {
  readonly #account: string;
  readonly #deps: InboxStreamDeps;
  readonly #sender: InboxSender;
  #handle: InboxWatchHandle | null = null;
  #heldFor: InboxDesktopReason | null = null;
  #startFailedAt = Number.NEGATIVE_INFINITY;
  #cancelSafety: CancelTimer | null = null;

  constructor(account: string, deps: InboxStreamDeps) {
    this.#account = account;
    this.#deps = deps;
    this.#sender = new InboxSender(account, deps, {
      maySend: () => this.#heldFor !== null || this.#passGate(),
      onSnapshotSent: () => this.#armSafety(),
    });
  }

  get heldFor(): InboxDesktopReason | null {
    return this.#heldFor;
  }

  start(): void {
    this.#deps.log.info('kotak masuk mulai ditonton', { account: this.#account });
    const observer = this.#passGate() && this.#findObserver();
    if (observer) this.#observe(observer);
  }

  stop(reason: string): void {
    this.#stopObserving();
    this.#sender.stop();
    this.#deps.log.info('kotak masuk berhenti ditonton', { account: this.#account, reason });
  }

  recheck(): void {
    const { timers, log } = this.#deps;
    if (!this.#passGate()) return;
    const reason = this.#heldFor;
    if (reason === null) {
      this.#askObserver((handle) => handle.recheck(), 'pengamat kotak masuk gagal memeriksa ulang');
      return;
    }
    const observer = this.#findObserver();
    if (!observer || (reason === 'error' && timers.monotonicMs() - this.#startFailedAt < START_RETRY_MS)) return;
    this.#sender.startOver();
    this.#heldFor = null;
    log.info('kotak masuk dilanjutkan', { account: this.#account, reason });
    this.#observe(observer);
  }

  /** Unless said otherwise, it keeps its distance from a snapshot that has just gone out. */
  requestSnapshot(isRequired = !this.#sender.hasRecentSnapshot): void {
    this.#sender.requestSnapshot(isRequired);
    if (!this.#sender.observed) this.#askForSnapshot();
  }

  /** Answers whether the hub still wants this stream. */
  handleAck(ack: InboxAckFrame): boolean {
    const { log, quietLog, pace, timers, limits } = this.#deps;
    const { account, status, seq, message } = ack;
    if (!this.#sender.isOfThisEpoch(ack)) {
      log.debug('inbox_ack epoch lama diabaikan', { account });
    } else if (status === 'no_watch') {
      log.info('hub: tidak ada lease untuk akun ini; pengamat dihentikan', { account });
      return false;
    } else if (status === 'invalid') {
      quietLog.warn(`invalid:${account}`, 'hub menolak sebagian isi frame inbox', { account, seq, message });
    } else if (status === 'rate_limited') {
      const pauseMs = ack.retry_after_ms ?? limits.retryAfterDefaultMs;
      pace.pause(timers.monotonicMs() + pauseMs); // the hub counts for the whole link
      if (this.#sender.isOvertaken(ack)) return true;
      const text = 'hub membatasi laju frame inbox; dikirim ulang sebagai snapshot';
      quietLog.warn(`limited:${account}`, text, { account, pauseMs });
      this.requestSnapshot(true);
    } else if (!this.#sender.isOvertaken(ack)) {
      quietLog.info(`resync:${account}`, 'hub minta snapshot ulang', { account });
      this.requestSnapshot(false);
    }
    return true;
  }

  sendEmptyDelta = (): boolean => this.#sender.sendEmptyDelta();

  #gate = () =>
    attempt(
      () => this.#deps.gate(this.#account) ?? null,
      () => 'permission' as const,
    );

  /** Holds the stream when its gate is closed. */
  #passGate(): boolean {
    const reason = this.#gate();
    if (reason) this.#hold(reason);
    return reason === null;
  }

  /** Holds the stream when nobody can observe it. */
  #findObserver(): InboxObserver | null {
    const found = attempt(
      () => {
        const observer = this.#deps.observer();
        return observer?.supports(this.#account) ? observer : null;
      },
      () => null,
    );
    if (!found) this.#hold('unsupported');
    return found;
  }

  #observe(observer: InboxObserver) {
    const { guarded, quietLog, timers } = this.#deps;
    const account = this.#account;
    try {
      const sink = (observation: InboxObservation) => guarded('observation', () => this.#take(observation));
      this.#handle = observer.start(account, sink, { gate: this.#gate });
      if (this.#heldFor) this.#stopObserving();
      else this.#armSafety();
    } catch (error) {
      quietLog.warn(`start:${account}`, 'pengamat kotak masuk gagal dimulai', { account, error: errName(error) });
      this.#startFailedAt = timers.monotonicMs();
      this.#hold('error');
    }
  }

  #take(observation: InboxObservation) {
    if (this.#heldFor || !this.#passGate()) return;
    const view = applyObservation(this.#sender.observed, observation);
    if (view) this.#sender.show(view);
    else this.#askForSnapshot();
  }

  #hold(reason: InboxDesktopReason) {
    if (this.#heldFor === reason) return;
    this.#heldFor = reason;
    this.#stopObserving();
    this.#sender.show(unavailableView(reason, this.#deps.now()));
    if (reason === 'permission' || reason === 'reads_disabled') {
      this.#deps.log.info('kotak masuk ditahan gerbang lokal', { account: this.#account, reason });
    }
  }

  #stopObserving() {
    this.#cancelSafety?.();
    this.#askObserver((handle) => handle.stop(), 'pengamat kotak masuk gagal dihentikan');
    this.#handle = null;
  }

  /** Should the two lists have drifted apart unnoticed, a snapshot now and then mends it. */
  #armSafety() {
    this.#cancelSafety?.();
    if (!this.#handle) return;
    this.#cancelSafety = this.#deps.timers.after(this.#deps.limits.safetySnapshotMs, () => {
      this.#sender.requestSnapshot(true);
      this.#askForSnapshot();
      this.#armSafety();
    });
  }

  #askForSnapshot() {
    this.#askObserver((handle) => handle.requestSnapshot(), 'pengamat kotak masuk gagal diminta snapshot');
  }

  #askObserver(ask: (handle: InboxWatchHandle) => void, failure: string) {
    const account = this.#account;
    attempt(
      () => this.#handle && ask(this.#handle),
      (error) => this.#deps.quietLog.warn(`${failure}:${account}`, failure, { account, error: errName(error) }),
    );
  }
}
