// Turns what is heard and seen of a service into its calls: each rings, is answered and ends. It owns no timer: the
// owner calls `advance` at `nextDeadline`. Each rule holds from its own moment on, however late that call comes.
import {
  CALL_LIMITS,
  type CallDirection,
  type CallEndedReason,
  type CallKind,
  type CallState,
} from '../../../../shared/sharing/call-contract';

/** Times are whole milliseconds of a clock that never goes back. */
export type Call = {
  /** Counts the calls of this machine. */
  readonly n: number;
  readonly id: string;
  readonly state: CallState;
  readonly kind: CallKind;
  readonly direction: CallDirection;
  readonly endedReason: CallEndedReason | null;
  readonly caller: string | null;
  /** Null for a call that never rang. */
  readonly ringStart: number | null;
  /**
   * Removal is counted from here. A late answer sets it back to null; a notice that the call was
   * missed leaves it as it is.
   */
  readonly endedAt: number | null;
  /**
   * Moves only with the state: learning the caller or the kind of a call does not touch it.
   */
  readonly stateSince: number;
};
export type CallChange = Pick<Call, 'kind' | 'direction' | 'endedReason' | 'caller'> & {
  readonly t: number;
  /** The call's `n`. */
  readonly call: number;
  readonly state: CallState | 'removed';
};

/** What is known of a call besides that it rings. */
export type CallInfo = { readonly kind?: CallKind | null; readonly caller?: string | null };
export type MediaLevels = {
  /** A peer connection sends. */
  readonly pc: boolean;
  readonly mic: boolean;
  readonly video: boolean;
  readonly audible: boolean;
};
export type CallInput = { readonly t: number } & (
  | ({ readonly type: 'ring'; readonly on: boolean } & CallInfo)
  | ({ readonly type: 'missed' } & CallInfo)
  | ({ readonly type: 'media' } & MediaLevels)
);

const { pcActiveMs, micActiveMs, audibleWindowMs, ringLostMs, ringTimeoutMs } = CALL_LIMITS;
const { answerWindowMs, activeLostMs, endedKeepMs } = CALL_LIMITS;

type NewCall = Pick<Call, 'state' | 'direction'> & Partial<Omit<Call, 'kind' | 'caller'>> & CallInfo;

/**
 * These two endings are provisional: a notice may still turn them into 'missed', and media may
 * still answer the call. As 'missed' is not among them, a second notice begins a call of its own.
 */
const isUnanswered = ({ endedReason }: Call) => endedReason === 'stopped_ringing' || endedReason === 'timeout';

export class CallMachine {
  readonly #newId: () => string;
  #calls: readonly Call[] = [];
  #count = 0;
  #lastT = Number.NEGATIVE_INFINITY;
  /**
   * Filled by `#report` and emptied by `input` and `advance`, so each change is handed out once.
   */
  #changes: CallChange[] = [];

  /**
   * The level last reported, not whether a call rings: it can stay true after the call has timed
   * out.
   */
  #isRinging = false;
  #ringOffAt: number | null = null;
  #media: MediaLevels = { pc: false, mic: false, video: false, audible: false };
  #pcOnSince: number | null = null;
  #micOnSince: number | null = null;
  #audibleOffAt: number | null = null;
  /** Neither connection nor microphone since then. */
  #presentOffAt: number | null = null;

  constructor(newId: () => string) {
    this.#newId = newId;
  }

  /** In the order in which they began. At most one rings and at most one is active. */
  get calls(): readonly Call[] {
    return this.#calls;
  }

  get isLive(): boolean {
    return this.#calls.some(({ state }) => state !== 'ended');
  }

  /** An input from the past counts as one of now. */
  input(input: CallInput): CallChange[] {
    // What fell due earlier must take effect first, with its own time, or the input would meet
    // calls that should already have ended.
    const t = this.#runTo(input.t);
    if (input.type === 'ring') this.#ring(t, input.on, input);
    else if (input.type === 'missed') this.#missed(t, input);
    else this.#hearMedia(t, input);
    this.#answerIfActive(t);
    return this.#changes.splice(0);
  }

  advance(t: number): CallChange[] {
    this.#runTo(t);
    return this.#changes.splice(0);
  }

  /** When something may change by itself. */
  nextDeadline(): number | null {
    // Each deadline here belongs to a rule in `#applyTimeRules`, and the two must change together.
    // A rule without its deadline would run late; a deadline that no rule settles would come up
    // again a millisecond later, over and over.
    const { pc, mic } = this.#media;
    const ringing = this.#find('ringing');
    const deadlines = this.#calls.flatMap(({ endedAt }) => (endedAt === null ? [] : endedAt + endedKeepMs));
    if (ringing) deadlines.push(ringing.ringStart! + ringTimeoutMs);
    if (ringing && !this.#isRinging && this.#ringOffAt !== null) deadlines.push(this.#ringOffAt + ringLostMs);
    // While a call is active, media can only end it, not begin another, so the deadlines for
    // answering are left out.
    if (this.#find('active')) {
      if (this.#presentOffAt !== null) deadlines.push(this.#presentOffAt + activeLostMs);
    } else {
      if (pc) deadlines.push(this.#pcOnSince! + pcActiveMs);
      // The question is whether sound will still count at that later moment. With the microphone
      // on from 0 and sound until 2 s, the call is due at 10 s, when the sound is 8 s old and
      // still inside its window.
      const micAt = mic ? this.#notBeforeNext(this.#micOnSince! + micActiveMs) : null;
      if (micAt !== null && this.#wasHeardAt(micAt)) deadlines.push(micAt);
    }
    return deadlines.length === 0 ? null : this.#notBeforeNext(Math.min(...deadlines));
  }

  /**
   * Keeps a deadline after the last moment handled, so that the loop in `#runTo` moves forward.
   */
  #notBeforeNext = (t: number) => Math.max(t, this.#lastT + 1);
  #find = (state: CallState) => this.#calls.find((call) => call.state === state);

  #runTo(wanted: number): number {
    // A time that is not finite counts as the last one known, and fractions are cut off.
    const t = Number.isFinite(wanted) ? Math.max(Math.floor(wanted), this.#lastT) : this.#lastT;
    // Asked anew after each step, because one rule can create the next deadline: a call that rings
    // at 0 and is next looked at after 120 s ends at 75 s and is removed at 105 s, both reported
    // with those times.
    for (let due = this.nextDeadline(); due !== null && due <= t; due = this.nextDeadline()) {
      this.#applyTimeRules(due);
      this.#lastT = due;
    }
    this.#lastT = t;
    return t;
  }

  #applyTimeRules(t: number) {
    // The loop keeps walking the array it started with, since a removal puts a new array in place
    // instead of altering this one.
    for (const call of this.#calls) {
      if (call.endedAt === null || t - call.endedAt < endedKeepMs) continue;
      this.#calls = this.#calls.filter((other) => other !== call);
      this.#report(t, call, 'removed');
    }
    const ringing = this.#find('ringing');
    // Tested before the lost ring, so the time-out wins a tie: a ring that falls at 72 s is lost
    // at 75 s, just when the time-out is due.
    if (ringing && t - ringing.ringStart! >= ringTimeoutMs) this.#end(t, ringing, 'timeout');
    else if (ringing && this.#ringOffAt !== null && t - this.#ringOffAt >= ringLostMs) {
      this.#end(t, ringing, 'stopped_ringing');
    }
    const active = this.#find('active');
    if (active && this.#presentOffAt !== null && t - this.#presentOffAt >= activeLostMs) this.#end(t, active, 'ended');
    this.#answerIfActive(t);
  }

  #ring(t: number, on: boolean, { kind, caller }: CallInfo) {
    const wasOn = this.#isRinging;
    this.#isRinging = on;
    if (!on) {
      // Only the fall of the level counts; a repeated "off" must not push the end of the call
      // further away.
      if (wasOn) this.#ringOffAt = t;
      return;
    }
    this.#ringOffAt = null;
    const ringing = this.#find('ringing');
    if (ringing) {
      const known = { kind: kind && kind !== 'unknown' ? kind : ringing.kind, caller: caller ?? ringing.caller };
      // A ring that goes on and tells nothing new causes no change.
      if (known.kind !== ringing.kind || known.caller !== ringing.caller) this.#change(t, ringing, known);
    } else if (!wasOn) {
      // Reached only when the level rises. A page that still rings after the time-out therefore
      // begins no second call until it has been silent once.
      this.#begin(t, { state: 'ringing', direction: 'incoming', kind, caller, ringStart: t });
    }
  }

  #missed(t: number, { kind, caller }: CallInfo) {
    const ringing = this.#find('ringing');
    const last = this.#calls.at(-1);
    if (ringing) this.#end(t, ringing, 'missed');
    else if (last && isUnanswered(last)) this.#change(t, last, { endedReason: 'missed' });
    else this.#begin(t, { state: 'ended', direction: 'incoming', kind, caller, endedReason: 'missed', endedAt: t });
  }

  #hearMedia(t: number, { pc, mic, video, audible }: MediaLevels) {
    const before = this.#media;
    this.#media = { pc, mic, video, audible };
    // A level that stays on keeps its first moment, so repeated reports do not restart the wait; a
    // gap does.
    this.#pcOnSince = pc ? (this.#pcOnSince ?? t) : null;
    this.#micOnSince = mic ? (this.#micOnSince ?? t) : null;
    if (before.audible && !audible) this.#audibleOffAt = t;
    if (pc || mic) this.#presentOffAt = null;
    else if (before.pc || before.mic) this.#presentOffAt = t;

    const active = this.#find('active');
    // Video is only ever gained: switching the camera off does not turn the call back into a voice
    // call.
    if (active && video && active.kind !== 'video') this.#change(t, active, { kind: 'video' });
  }

  /** A microphone alone may have been forgotten, so it counts only together with sound from the page. */
  #isMediaActive(t: number): boolean {
    if (this.#pcOnSince !== null && t - this.#pcOnSince >= pcActiveMs) return true;
    return this.#micOnSince !== null && t - this.#micOnSince >= micActiveMs && this.#wasHeardAt(t);
  }
  /**
   * May be asked about a future moment; sound that is on now is then taken to last.
   */
  #wasHeardAt = (t: number) =>
    this.#media.audible || (this.#audibleOffAt !== null && t - this.#audibleOffAt <= audibleWindowMs);

  #answerIfActive(t: number) {
    if (this.#find('active') || !this.#isMediaActive(t)) return;
    const last = this.#calls.at(-1);
    // Some pages stop ringing a good while before the connection stands.
    const isLateAnswer = last && isUnanswered(last) && last.ringStart !== null && t - last.ringStart <= answerWindowMs;
    // A call that still rings goes before one that has ended. After a ring at 0 and a time-out at
    // 75 s, media that count from 82 s revive the same call, but from 91 s they begin a new one.
    const answered = this.#find('ringing') ?? (isLateAnswer ? last : undefined);
    const kind = this.#media.video || answered?.kind === 'video' ? 'video' : 'voice';
    if (!answered) this.#begin(t, { state: 'active', direction: 'unknown', kind });
    else this.#change(t, answered, { state: 'active', kind, endedReason: null, endedAt: null, stateSince: t });
  }

  /**
   * `kind` and `caller` are taken out first because a null or undefined among `facts`, which are
   * spread last, would overwrite the defaults.
   */
  #begin(t: number, { kind, caller, ...facts }: NewCall) {
    const call: Call = {
      n: ++this.#count,
      id: this.#newId(),
      kind: kind ?? 'unknown',
      caller: caller ?? null,
      endedReason: null,
      ringStart: null,
      endedAt: null,
      stateSince: t,
      ...facts,
    };
    this.#calls = [...this.#calls, call];
    this.#report(t, call, call.state);
  }

  #end(t: number, call: Call, endedReason: CallEndedReason) {
    this.#change(t, call, { state: 'ended', endedReason, endedAt: t, stateSince: t });
  }

  /**
   * Finds the call by identity, so it must be the object now in `#calls`; an outdated copy would
   * be reported but not stored.
   */
  #change(t: number, call: Call, facts: Partial<Call>) {
    const changed = { ...call, ...facts };
    this.#calls = this.#calls.map((other) => (other === call ? changed : other));
    this.#report(t, changed, changed.state);
  }

  #report(t: number, { n, kind, direction, endedReason, caller }: Call, state: CallChange['state']) {
    this.#changes.push({ t, call: n, state, kind, direction, endedReason, caller });
  }
}
