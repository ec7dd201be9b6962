// Holds incoming messages until the hub has acknowledged them, and sends them no faster than it takes them.
import { attempt } from '../../../../shared/base/attempt';
import { createQuietLog, type QuietLog } from '../../../base/limits/quiet-log';
import type { Logger } from '../../../base/logging/log';
import type { CancelTimer, Timers } from '../../../base/timing/timers';

const MAX_EVENTS = 500;
const PACE_WINDOW_MS = 60_000;

export type EventData = { service: string; account: string; chat: string; preview: string };
export type EventFrame = {
  v: 1;
  type: 'event';
  event_id: string;
  event: 'message.received';
  occurred_at: string;
  data: EventData;
};

export type EventOutboxDeps = {
  now: () => number;
  timers: Timers;
  /** Its monotonic clock is that of `timers`. */
  clock: { monoToHub(monotonicMs: number): number };
  /** False when the link did not take the frame. */
  send(frame: EventFrame): boolean;
  log: Logger;
  maxAgeMs: number;
};

/**
 * The time of queueing is held on both clocks, because `prune` compares each with its own.
 * `sentOnLink` is null until a link has taken the event; an id other than the current one means
 * that it has to be sent again.
 */
type QueuedEvent = {
  id: string;
  data: EventData;
  occurredMonoMs: number;
  queuedAt: number;
  queuedMonoMs: number;
  sentOnLink: number | null;
};

export class EventOutbox {
  readonly #deps: EventOutboxDeps;
  readonly #quietLog: QuietLog;
  #queue: QueuedEvent[] = [];
  #linkId: number | null = null;
  #perMinute = 60;
  /** The hub counts across links, so these outlive them. */
  #sendTimes: number[] = [];
  #cancelPacing: CancelTimer | null = null;

  constructor(deps: EventOutboxDeps) {
    this.#deps = deps;
    this.#quietLog = createQuietLog(deps.log, deps.timers.monotonicMs);
  }

  /**
   * The moment of the event is moved to the monotonic clock by its age: queued at 20,000 and 5,000
   * ms old, it occurred at 15,000. A time in the future counts as age 0. Pruning first keeps stale
   * events from pushing out newer ones.
   */
  enqueue(eventId: string, occurredAtLocal: number, data: EventData): void {
    this.prune();
    const queuedAt = this.#deps.now();
    const queuedMonoMs = this.#deps.timers.monotonicMs();
    const occurredMonoMs = queuedMonoMs - Math.max(0, queuedAt - occurredAtLocal);
    this.#queue.push({ id: eventId, data, occurredMonoMs, queuedAt, queuedMonoMs, sentOnLink: null });
    // Below the limit the number to delete is negative, which `splice` takes as none. With 501
    // events the first, the oldest, goes.
    const count = this.#queue.splice(0, this.#queue.length - MAX_EVENTS).length;
    if (count > 0) this.#quietLog.warn('full', 'outbox event penuh; event tertua dibuang', { count });
    this.#flush();
  }

  /**
   * With `enabled` false the events go on waiting although a link exists. The pace must be at
   * least 1, or `#flush` would look for a first send time in an empty list.
   */
  connected(linkId: number, enabled: boolean, perMinute: number): void {
    this.#linkId = enabled ? linkId : null;
    this.#perMinute = Math.max(1, perMinute);
    this.#flush();
  }

  /**
   * Stops the sending only. The queue stays for the next link, which gets every event not yet
   * acknowledged.
   */
  disconnected(): void {
    this.#linkId = null;
    this.#cancelPacing?.();
  }

  /** Every status is final. */
  ack(eventId: string, status: string, message?: string | null): void {
    // Comes before the status is looked at, so that a status unknown here cannot leave an event to
    // be sent over and over. An id that is not queued changes nothing.
    this.#keep(({ id }) => id !== eventId);
    if (['accepted', 'duplicate', 'no_subscriber'].includes(status)) {
      this.#deps.log.debug('event_ack', { status });
    } else if (status === 'invalid') {
      this.#quietLog.warn(status, 'hub menolak event (invalid)', { message: message?.slice(0, 300) });
    } else if (status === 'rate_limited') {
      this.#quietLog.warn(status, 'hub membuang event karena batas laju');
    } else {
      this.#quietLog.info('unknown', 'event_ack dengan status tidak dikenal (dianggap final)', {
        status: status.slice(0, 64),
      });
    }
  }

  /** Answers how many events of other services were dropped. */
  retainAccounts(accounts: ReadonlySet<string>): number {
    const count = this.#keep(({ data }) => accounts.has(data.account));
    if (count > 0) this.#deps.log.info('event dari layanan tanpa izin baca dibuang', { count });
    return count;
  }

  /**
   * `#sendTimes` stays, since frames already sent still count toward the pace.
   */
  clear(): void {
    this.#queue = [];
    this.#cancelPacing?.();
  }

  /** Both clocks are asked: the time of day may be set back, and the monotonic one may stand still during sleep. */
  prune(): number {
    const { now, timers, maxAgeMs, log } = this.#deps;
    const [nowMs, monoMs] = [now(), timers.monotonicMs()];
    // The larger of the two ages decides. After a sleep of 11 minutes the time of day says 660,000
    // ms even if the monotonic clock says 0, and with a limit of 600,000 the event goes.
    const count = this.#keep((event) => Math.max(nowMs - event.queuedAt, monoMs - event.queuedMonoMs) <= maxAgeMs);
    if (count > 0) log.info('event kedaluwarsa dibuang dari outbox', { count });
    return count;
  }

  size(): number {
    return this.#queue.length;
  }

  #keep(isWanted: (event: QueuedEvent) => boolean): number {
    const before = this.#queue.length;
    this.#queue = this.#queue.filter(isWanted);
    return before - this.#queue.length;
  }

  /**
   * Sends in order what this link has not had yet, and leaves it queued until `ack`. The pending
   * timer is cancelled first, so at most one is ever waiting, whoever called.
   */
  #flush() {
    this.#cancelPacing?.();
    const linkId = this.#linkId;
    if (linkId === null) return;
    this.prune();
    const { now, clock, send } = this.#deps;
    const nowMs = now();
    // Times later than now appear when the clock is set back. Kept, they would hold up sending
    // until the clock had caught up with them.
    this.#sendTimes = this.#sendTimes.filter((at) => at > nowMs - PACE_WINDOW_MS && at <= nowMs);

    for (const event of this.#queue.filter(({ sentOnLink }) => sentOnLink !== linkId)) {
      if (this.#sendTimes.length >= this.#perMinute) {
        // Waits until the oldest send leaves the window, and slightly longer. With a pace of 2 and
        // two frames sent just now that is 60,010 ms. If the pace has been lowered and too many
        // sends still count then, the next flush simply waits again.
        this.#flushAfter(Math.max(50, this.#sendTimes[0]! + PACE_WINDOW_MS - nowMs + 10));
        return;
      }
      const occurred_at = new Date(clock.monoToHub(event.occurredMonoMs)).toISOString();
      const { id: event_id, data } = event;
      // A refused frame is neither marked nor counted, and no timer is set. It goes with the next
      // flush, after a new event or a new link.
      if (!send({ v: 1, type: 'event', event_id, event: 'message.received', occurred_at, data })) return;
      event.sentOnLink = linkId;
      this.#sendTimes.push(nowMs);
    }
  }

  #flushAfter(delayMs: number) {
    const { timers, log } = this.#deps;
    // Nobody awaits a timer's callback, so an error in it is logged here.
    this.#cancelPacing = timers.after(delayMs, () =>
      attempt(
        () => this.#flush(),
        (error) => log.error('gagal mengirim outbox event', { error }),
      ),
    );
  }
}
