// Gathers the signs of a call that one service gives, holds back what only flickers, and feeds them to its calls. A
// notification or a dialog starts the ringing; sound, title and popup only keep it going. Like the machine it owns no
// timer and may be called late.
import { CALL_LIMITS } from '../../../../shared/sharing/call-contract';
import { type Call, type CallChange, type CallInfo, type CallInput, CallMachine } from './call-machine';

const { debounceMs } = CALL_LIMITS;
/** A notification rings for so long while its page is silent... */
export const notifRingHoldMs = 30_000;
/** ...and once it was heard, until it has been silent for so long. */
export const ringSilenceMs = 3_000;

const LEVELS = ['ring', 'pc', 'mic', 'video', 'audible'] as const;
type Level = (typeof LEVELS)[number];
type Levels = Record<Level, boolean>;
const allOff = (): Levels => ({ ring: false, pc: false, mic: false, video: false, audible: false });

type NotificationRing = { id: string | null; holdUntil: number; wasHeard: boolean; silentSince: number | null };

/** Later knowledge adds to what was known, and never takes a name away. */
const mergeInfo = (known: CallInfo, news: CallInfo): CallInfo => ({
  kind: news.kind || known.kind,
  caller: news.caller ?? known.caller,
});
const ringFields = ({ kind, caller }: CallInfo): CallInfo => ({
  ...(kind && kind !== 'unknown' && { kind }),
  ...(caller && { caller }),
});

export class CallSignalAggregator {
  readonly #machine: CallMachine;
  readonly #raw = allOff();
  /** What the machine knows. */
  readonly #committed = allOff();
  /** Since when a level differs from what the machine knows. */
  readonly #pending = new Map<Level, number>();
  #notification: NotificationRing | null = null;
  #notificationInfo: CallInfo = {};
  #hasDialog = false;
  /** The dialog has outlived its call: it counts again once it was gone. */
  #isDialogSpent = false;
  #dialogInfo: CallInfo = {};
  #hasCallPopup = false;
  #titleRings = false;
  #wasRinging = false;
  #lastT = Number.NEGATIVE_INFINITY;
  #changes: CallChange[] = [];

  constructor(newId: () => string) {
    this.#machine = new CallMachine(newId);
  }

  get calls(): readonly Call[] {
    return this.#machine.calls;
  }
  get isNotificationRinging(): boolean {
    return this.#notification !== null;
  }
  /** The page must stay awake. */
  get busy(): boolean {
    const { pc, mic, ring } = this.#raw;
    return this.#machine.isLive || pc || mic || ring || this.#notification !== null;
  }
  /** A look into the page may tell more: a ringtone is sound without a connection that sends. */
  get suspicious(): boolean {
    const { audible, pc } = this.#raw;
    const isRinging = this.#notification !== null || this.#hasDialog || this.#committed.ring || this.#rings();
    return isRinging || (audible && !pc);
  }
  nextDeadline(): number | null {
    return earliest(this.#ownDeadline(), this.#machine.nextDeadline());
  }

  // Each answers what it has changed, and what had fallen due before.

  advance(t: number): CallChange[] {
    return this.#run(t, () => {});
  }

  setMedia(t: number, { pc, mic, video }: { pc: boolean; mic: boolean; video: boolean }): CallChange[] {
    return this.#run(t, (now) => {
      this.#set('pc', pc, now);
      this.#set('mic', mic, now);
      this.#set('video', video, now);
    });
  }

  setAudible(t: number, isAudible: boolean): CallChange[] {
    return this.#run(t, (now) => {
      this.#set('audible', isAudible, now);
      const ring = this.#notification;
      if (ring && isAudible) this.#notification = { ...ring, wasHeard: true, silentSince: null };
      else if (ring?.wasHeard) this.#notification = { ...ring, silentSince: ring.silentSince ?? now };
      this.#updateRing(now);
    });
  }

  /** What a look into the page has found. */
  setDom(t: number, isSeen: boolean, info: CallInfo = {}): CallChange[] {
    return this.#run(t, (now) => {
      if (!isSeen) this.#isDialogSpent = false;
      this.#hasDialog = isSeen && !this.#isDialogSpent;
      this.#dialogInfo = this.#hasDialog ? mergeInfo(this.#dialogInfo, info) : {};
      this.#updateRing(now);
      if (this.#hasDialog) this.#refresh(now, info);
    });
  }

  setPopupCall(t: number, isOpen: boolean): CallChange[] {
    return this.#run(t, (now) => {
      this.#hasCallPopup = isOpen;
      this.#updateRing(now);
    });
  }

  setTitleRinging(t: number, isRinging: boolean): CallChange[] {
    return this.#run(t, (now) => {
      this.#titleRings = isRinging;
      this.#updateRing(now);
    });
  }

  /** Rings at once: a notification does not flicker. */
  notifIncoming(t: number, id: string | null, info: CallInfo = {}): CallChange[] {
    return this.#run(t, (now) => {
      const holdUntil = now + notifRingHoldMs;
      this.#notification = { id, holdUntil, wasHeard: this.#raw.audible, silentSince: null };
      this.#notificationInfo = info;
      if (this.#committed.ring) {
        this.#updateRing(now);
        this.#refresh(now, info);
      } else {
        this.#pending.delete('ring');
        this.#raw.ring = true;
        this.#commitRing(now, true);
      }
    });
  }

  notifMissed(t: number, info: CallInfo = {}): CallChange[] {
    return this.#run(t, (now) => {
      this.#endNotification();
      this.#feed({ t: now, type: 'missed', ...ringFields(info) });
      this.#updateRing(now);
    });
  }

  notifClosed(t: number, id: string): CallChange[] {
    return this.#run(t, (now) => {
      if (this.#notification?.id !== id) return;
      this.#endNotification();
      this.#updateRing(now);
    });
  }

  /** The service's page is gone or shows another document. Its media are reported anew. */
  resetPageSources(t: number): CallChange[] {
    return this.#run(t, (now) => {
      this.#endNotification();
      this.#hasDialog = false;
      this.#isDialogSpent = false;
      this.#dialogInfo = {};
      this.#titleRings = false;
      this.#updateRing(now);
    });
  }

  #run(wanted: number, act: (now: number) => void): CallChange[] {
    const now = Number.isFinite(wanted) ? Math.max(Math.floor(wanted), this.#lastT) : this.#lastT;
    this.#processUpTo(now);
    act(now);
    this.#processUpTo(now);
    this.#lastT = now;
    return this.#changes.splice(0);
  }

  /** What it said belongs to its own call, not to the next one. */
  #endNotification() {
    this.#notification = null;
    this.#notificationInfo = {};
  }

  #rings = () => this.#machine.calls.some(({ state }) => state === 'ringing');

  #ownDeadline(): number | null {
    const deadlines = [...this.#pending.values()].map((since) => since + debounceMs);
    if (this.#notification && !this.#raw.audible) deadlines.push(this.#notification.holdUntil);
    if (this.#notification?.silentSince != null) deadlines.push(this.#notification.silentSince + ringSilenceMs);
    return deadlines.length === 0 ? null : Math.max(this.#lastT, Math.min(...deadlines));
  }

  #processUpTo(t: number) {
    for (;;) {
      const own = this.#ownDeadline();
      const machines = this.#machine.nextDeadline();
      const next = earliest(own, machines);
      if (next === null || next > t) return;
      if (next === own) this.#processOwn(next);
      else this.#handle(next, this.#machine.advance(next));
      this.#lastT = Math.max(this.#lastT, next);
    }
  }

  #processOwn(t: number) {
    const ring = this.#notification;
    const isHoldOver = ring !== null && !this.#raw.audible && t >= ring.holdUntil;
    if (isHoldOver || (ring?.silentSince != null && t - ring.silentSince >= ringSilenceMs)) {
      this.#endNotification();
      this.#updateRing(t);
    }
    const due = LEVELS.filter((level) => (this.#pending.get(level) ?? Number.POSITIVE_INFINITY) + debounceMs <= t);
    for (const level of due) {
      this.#pending.delete(level);
      if (level === 'ring') this.#commitRing(t, this.#raw.ring);
      else this.#committed[level] = this.#raw[level];
    }
    if (due.some((level) => level !== 'ring')) {
      const { pc, mic, video, audible } = this.#committed;
      this.#feed({ t, type: 'media', pc, mic, video, audible });
    }
  }

  #set(level: Level, isOn: boolean, t: number) {
    this.#raw[level] = isOn;
    if (this.#committed[level] === isOn) this.#pending.delete(level);
    else if (!this.#pending.has(level)) this.#pending.set(level, t);
  }

  #updateRing(t: number) {
    const isKeptUp = this.#rings() && (this.#raw.audible || this.#titleRings || this.#hasCallPopup);
    this.#set('ring', this.#notification !== null || this.#hasDialog || isKeptUp, t);
  }

  #commitRing(t: number, on: boolean) {
    this.#committed.ring = on;
    const info = on ? ringFields(mergeInfo(this.#dialogInfo, this.#notificationInfo)) : {};
    this.#feed({ t, type: 'ring', on, ...info });
  }

  #refresh(t: number, info: CallInfo) {
    const fields = ringFields(info);
    if (this.#committed.ring && Object.keys(fields).length > 0) this.#feed({ t, type: 'ring', on: true, ...fields });
  }

  #feed(input: CallInput) {
    this.#handle(input.t, this.#machine.input(input));
  }

  /** After each ringing call the level falls, so that the next one can be told from it. */
  #handle(t: number, changes: readonly CallChange[]) {
    if (changes.length === 0) return;
    this.#changes.push(...changes);
    const isRinging = this.#rings();
    if (!isRinging && (this.#wasRinging || changes.some(({ state }) => state === 'ringing'))) {
      this.#endNotification();
      if (this.#hasDialog) {
        this.#hasDialog = false;
        this.#isDialogSpent = true;
        this.#dialogInfo = {};
      }
    }
    this.#wasRinging = isRinging;
    this.#updateRing(t);
  }
}

const earliest = (a: number | null, b: number | null) => (a === null || b === null ? (a ?? b) : Math.min(a, b));
