// Brings one service's chat list to the hub: decides when the next frame may go and of which kind it is.
import {
  type INBOX_LIMITS,
  type InboxDesktopReason,
  type InboxFrame,
  inboxFrameProblems,
} from '../../../../shared/online/hub-frames';
import type { QuietLog } from '../../../base/limits/quiet-log';
import type { Logger } from '../../../base/logging/log';
import type { CancelTimer, Timers } from '../../../base/timing/timers';
import type { DevicePace } from './device-pace';
import type { InboxAckFrame } from './inbox-frames';
import { buildDelta, buildEmptyDelta, buildSnapshot, type FrameHead, type InboxUpdate } from './inbox-update';
import { type InboxView, viewScalarsEqual } from './inbox-view';

const NEVER = Number.NEGATIVE_INFINITY;
/** These take content away from the hub, so they do not wait for the end of a pause. */
const PRIVACY_REASONS: readonly (InboxDesktopReason | null)[] = [
  'permission',
  'reads_disabled',
  'transfer',
  'off_host',
  'not_logged_in',
];

export type InboxLimits = Readonly<Record<keyof typeof INBOX_LIMITS, number>>;

export type InboxSenderDeps = {
  /** False when the link did not take the frame. */
  send(frame: InboxFrame): boolean;
  toHub(localMs: number): number;
  newEpoch(): string;
  pace: DevicePace;
  limits: InboxLimits;
  timers: Timers;
  log: Logger;
  quietLog: QuietLog;
};

export type InboxSenderHooks = {
  /** Asked at the last moment. */
  maySend(): boolean;
  onSnapshotSent(): void;
};

export class InboxSender {
  readonly #account: string;
  readonly #deps: InboxSenderDeps;
  readonly #hooks: InboxSenderHooks;
  #epoch: string;
  #seq = 0;
  #observed: InboxView | null = null;
  #sent: InboxView | null = null;
  /** A required snapshot does not wait for the gap between snapshots. */
  #snapshot: 'none' | 'wanted' | 'required' = 'required';
  #isDue = false;
  #coalesceFrom: number | null = null;
  #timer: { dueAt: number; cancel: CancelTimer } | null = null;
  #lastFrameAt = NEVER;
  #lastSnapshotAt = NEVER;
  #lastSnapshotSeq = 0;

  constructor(account: string, deps: InboxSenderDeps, hooks: InboxSenderHooks) {
    this.#account = account;
    this.#deps = deps;
    this.#hooks = hooks;
    this.#epoch = deps.newEpoch();
  }

  get observed(): InboxView | null {
    return this.#observed;
  }

  get hasRecentSnapshot(): boolean {
    return this.#deps.timers.monotonicMs() - this.#lastSnapshotAt < this.#deps.limits.snapshotMinGapMs;
  }

  /** The list as it is now. Nothing of the one before is sent any more. */
  show(view: InboxView): void {
    const isOtherState = view.reason !== this.#observed?.reason;
    this.#observed = view;
    if (isOtherState) this.requestSnapshot(view.reason !== null);
    else this.#markDue();
  }

  requestSnapshot(isRequired: boolean): void {
    if (this.#snapshot !== 'required') this.#snapshot = isRequired ? 'required' : 'wanted';
    this.#markDue();
  }

  /** Forgets the list; the next one opens a new epoch. */
  startOver(): void {
    this.stop();
    this.#beginEpoch();
  }

  stop(): void {
    this.#timer?.cancel();
    this.#timer = null;
    this.#observed = null;
    this.#sent = null;
    this.#isDue = false;
    this.#coalesceFrom = null;
  }

  /** At once, whatever the pace. False unless both sides have a list. */
  sendEmptyDelta(): boolean {
    if (this.#observed?.reason !== null || this.#sent?.reason !== null) return false;
    if (!this.#deps.send(buildEmptyDelta(this.#nextHead(this.#sent), this.#sent))) return false;
    this.#seq++;
    return true;
  }

  isOfThisEpoch = ({ epoch }: InboxAckFrame) => epoch === null || epoch === this.#epoch;
  /** A later snapshot has already mended what the hub complains of. */
  isOvertaken = ({ seq }: InboxAckFrame) => seq !== null && seq < this.#lastSnapshotSeq;

  #beginEpoch() {
    this.#epoch = this.#deps.newEpoch();
    this.#seq = 0;
    this.#lastSnapshotSeq = 0;
    this.#sent = null;
    this.#snapshot = 'required';
  }

  #needsSnapshot(seen: InboxView) {
    return this.#snapshot !== 'none' || seen.reason !== null || this.#sent?.reason !== null;
  }

  #dueAt(seen: InboxView, nowMs: number): number {
    const { limits, pace } = this.#deps;
    const times = [nowMs, this.#lastFrameAt + 1_000 / limits.maxFramesPerSecPerService, pace.nextSlot()];
    if (!this.#needsSnapshot(seen)) {
      this.#coalesceFrom ??= nowMs;
      times.push(this.#coalesceFrom + limits.coalesceMs);
    } else if (this.#snapshot !== 'required') {
      times.push(this.#lastSnapshotAt + limits.snapshotMinGapMs);
    }
    const isPrivacyCut = PRIVACY_REASONS.includes(seen.reason) && seen.reason !== this.#sent?.reason;
    if (!isPrivacyCut) times.push(pace.pausedUntil());
    return Math.max(...times);
  }

  #markDue() {
    this.#isDue = true;
    if (!this.#observed) return;
    const { timers } = this.#deps;
    const nowMs = timers.monotonicMs();
    const dueAt = this.#dueAt(this.#observed, nowMs);
    if (this.#timer && this.#timer.dueAt <= dueAt) return;
    this.#timer?.cancel();
    this.#timer = { dueAt, cancel: timers.after(Math.ceil(dueAt - nowMs), () => this.#flush()) };
  }

  #flush() {
    this.#timer = null;
    const seen = this.#observed;
    if (!seen || !this.#isDue) return;
    const nowMs = this.#deps.timers.monotonicMs();
    if (this.#dueAt(seen, nowMs) > nowMs) return this.#markDue();
    if (!this.#hooks.maySend()) return;

    const update = this.#build(seen);
    const isSendable = update !== null && this.#isValid(update.frame);
    if (isSendable && !this.#deps.send(update.frame)) return;
    this.#isDue = false;
    this.#coalesceFrom = null;
    if (isSendable) this.#noteSent(update, nowMs);
  }

  #nextHead(seen: InboxView): FrameHead {
    const at = new Date(this.#deps.toHub(seen.at)).toISOString();
    return { account: this.#account, epoch: this.#epoch, seq: this.#seq + 1, at };
  }

  #build(seen: InboxView): InboxUpdate | null {
    const head = this.#nextHead(seen);
    const sent = this.#sent;
    if (sent && !this.#needsSnapshot(seen)) return buildDelta(head, sent, seen);
    const isKnown = this.#snapshot === 'none' && sent !== null && viewScalarsEqual(sent, seen);
    return isKnown ? null : buildSnapshot(head, seen);
  }

  #isValid(frame: InboxFrame): boolean {
    const problems = inboxFrameProblems(frame);
    if (problems.length === 0) return true;
    const paths = problems.slice(0, 3).map((problem) => problem.split(':')[0]);
    const { account, kind } = frame;
    this.#deps.quietLog.warn('frame', 'frame inbox tidak sah tidak dikirim', { account, kind, paths });
    return false;
  }

  #noteSent({ frame, sent, wantedRows }: InboxUpdate, nowMs: number) {
    const { pace, limits, log, quietLog } = this.#deps;
    const { account, kind, state, seq } = frame;
    const rows = frame.chats.length;
    this.#seq = seq;
    this.#sent = sent;
    this.#lastFrameAt = nowMs;
    pace.count(nowMs);
    log.debug('frame inbox dikirim', { account, kind, state, rows, seq });

    if (kind === 'snapshot') {
      this.#snapshot = 'none';
      this.#lastSnapshotAt = nowMs;
      this.#lastSnapshotSeq = seq;
      this.#hooks.onSnapshotSent();
    }
    if (rows < wantedRows) {
      const message =
        kind === 'snapshot'
          ? 'frame inbox melebihi 64 KiB; baris bawah dipangkas'
          : 'delta inbox melebihi 64 KiB; sebagian baris ditunda';
      quietLog.warn(`${kind}:${account}`, message, { account, rows, wantedRows });
    }
    const isEpochFull = seq >= limits.seqMax;
    if (isEpochFull) this.#beginEpoch();
    if (isEpochFull || (kind === 'delta' && rows < wantedRows)) this.#markDue();
  }
}
