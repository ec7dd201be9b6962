// Tells the hub of this computer's calls. Each frame holds all of them, and is repeated while one goes on: the hub
// forgets a call that it hears no more of.
import { attempt } from '../../../../shared/base/attempt';
import { CALL_LIMITS, callerProblem } from '../../../../shared/sharing/call-contract';
import { type CallFrame, type CallWire, callFrameProblems } from '../../../../shared/sharing/call-frame';
import { createQuietLog, type QuietLog } from '../../../base/limits/quiet-log';
import type { Logger } from '../../../base/logging/log';
import type { CancelTimer, Timers } from '../../../base/timing/timers';
import { fitFrame, withBelievableStart, withoutCaller } from './fit-call-frame';

const MIN_INTERVAL_MS = 1_000 / CALL_LIMITS.framesPerSecond;

export type CallsHubSyncDeps = {
  /** False when the link did not take the frame. */
  send(frame: CallFrame): boolean;
  /** Both sides handle calls. */
  enabled(): boolean;
  /** The user lets the dashboard see this computer. */
  gate(): boolean;
  snapshot(): readonly CallWire[] | null | undefined;
  /** Nothing for a service that the hub must not hear of. */
  account(account: string): { webRead: boolean } | null | undefined;
  now: () => number;
  timers: Timers;
  log: Logger;
};

/** Of the latest frame of a link. */
type Sent = { seq: number; signature: string; calls: readonly CallWire[]; atMonoMs: number };

const orNothing = <Answer>(ask: () => Answer) => attempt(ask, () => null);

const signatureOf = (calls: readonly CallWire[]) =>
  JSON.stringify(
    calls.map(({ id, account, service, state, kind, direction, ended_reason, caller }) => [
      [id, account, service],
      [state, kind, direction, ended_reason, caller],
    ]),
  );

export class CallsHubSync {
  readonly #deps: CallsHubSyncDeps;
  readonly #quietLog: QuietLog;
  readonly #counts = { framesSent: 0, dropped: 0 };
  #isConnected = false;
  #last: Sent | null = null;
  #cancelFlush: CancelTimer | null = null;
  #cancelResend: CancelTimer | null = null;

  constructor(deps: CallsHubSyncDeps) {
    this.#deps = deps;
    this.#quietLog = createQuietLog(deps.log, deps.timers.monotonicMs);
  }

  connected(): void {
    this.disconnected();
    this.#isConnected = true;
    this.#last = null;
    this.#flush();
  }

  disconnected(): void {
    this.#isConnected = false;
    this.#cancelResend?.();
    this.#cancelFlush?.();
    this.#cancelFlush = null;
  }

  /** The calls or a gate may have changed. */
  changed(): void {
    if (!this.#isConnected || this.#cancelFlush) return;
    const { timers } = this.#deps;
    const waitMs = () => (this.#last ? this.#last.atMonoMs + MIN_INTERVAL_MS - timers.monotonicMs() : 0);
    if (waitMs() <= 0) {
      this.#flush();
      return;
    }
    this.#cancelFlush = timers.after(Math.ceil(waitMs()), () => {
      this.#cancelFlush = null;
      this.#flush();
    });
  }

  stats() {
    const last = this.#last;
    return { enabled: this.#isEnabled(), seq: last?.seq ?? 0, lastCount: last?.calls.length ?? -1, ...this.#counts };
  }

  #isEnabled() {
    return this.#isConnected && orNothing(this.#deps.enabled) === true;
  }

  /** The calls that may leave this computer now. */
  #current(): CallWire[] {
    const { gate, snapshot, account } = this.#deps;
    const calls = (orNothing(gate) && orNothing(snapshot)) || [];
    const allowed = calls.flatMap((call) => {
      const rights = orNothing(() => account(call.account));
      if (!rights) return [];
      return rights.webRead && call.caller && !callerProblem(call.caller) ? call : withoutCaller(call);
    });
    return allowed.slice(0, CALL_LIMITS.maxCalls);
  }

  #flush(isRepeat = false) {
    if (!this.#isEnabled()) return;
    const { send, timers, log } = this.#deps;
    const calls = this.#current();
    const signature = signatureOf(calls);
    if (calls.length === 0 && !this.#last?.calls.length) return;
    if (!isRepeat && signature === this.#last?.signature) return;

    const frame = this.#build(calls);
    if (!frame || !orNothing(() => send(frame))) return;
    this.#last = { seq: frame.seq, signature, calls: frame.calls, atMonoMs: timers.monotonicMs() };
    this.#counts.framesSent++;
    log.debug('frame call dikirim', { seq: frame.seq, count: frame.calls.length });

    this.#cancelResend?.();
    if (frame.calls.some(({ state }) => state !== 'ended')) {
      this.#cancelResend = timers.every(CALL_LIMITS.resendMs, () => this.#flush(true));
    }
  }

  #build(current: readonly CallWire[]): CallFrame | null {
    const seq = (this.#last?.seq ?? 0) + 1;
    if (seq > CALL_LIMITS.seqMax) {
      this.#quietLog.warn('seq', 'seq frame call mencapai batas; menunggu koneksi baru');
      return null;
    }
    const atMs = this.#deps.now();
    const calls = current.map((call) => withBelievableStart(call, atMs));
    const whole: CallFrame = { v: 1, type: 'call', seq, at: new Date(atMs).toISOString(), calls };
    const frame = fitFrame(whole);
    if (frame === whole) return frame;

    const details = { count: calls.length, problems: callFrameProblems(whole).slice(0, 3) };
    if (frame) {
      this.#quietLog.warn('cut', 'frame call dipangkas agar sah (≤ 4 KiB)', { ...details, left: frame.calls.length });
    } else {
      this.#counts.dropped++;
      this.#quietLog.warn('invalid', 'frame call tidak sah tidak dikirim', details);
    }
    return frame;
  }
}
