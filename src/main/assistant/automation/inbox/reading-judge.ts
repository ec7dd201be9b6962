// Judges the readings of one chat list: which are believed, what they say, and when the reader counts as broken.
import type { InboxSink } from '../../../../shared/assistant/inbox-observation';
import { type ChatListReading, isScrolledDown } from '../../../../shared/assistant/page-operations';
import { isRecord } from '../../../../shared/base/identifiers';
import type { InboxDesktopReason } from '../../../../shared/online/hub-frames';
import type { Logger } from '../../../base/logging/log';
import type { Timers } from '../../../base/timing/timers';
import { isChatList } from './chat-list-page';
import type { InboxRowTracker } from './row-tracker';
import type { UnreadSummary } from './unread-summary';

export type ReadingJudgeDeps = {
  account: string;
  tracker: InboxRowTracker;
  sink: InboxSink;
  /** `matched` tells which selectors still fit. */
  reportHealth(isOk: boolean, matched?: ChatListReading['idx']): void;
  timing: { errorAfter: number; healthRepeatMs: number; freshMs: number };
  now: () => number;
  timers: Pick<Timers, 'monotonicMs'>;
  log: Logger;
};

export class ReadingJudge {
  readonly #deps: ReadingJudgeDeps;
  /** What the sink was told last. */
  #last: 'ok' | InboxDesktopReason | null = null;
  #latest: Pick<ChatListReading, 'doc' | 'mono' | 'gen'> | null = null;
  // Both count only what comes in a row.
  #failures = 0;
  #broken = 0;
  #lastHealthAt = Number.NEGATIVE_INFINITY;
  /** When the latest reading was accepted; long ago when it was not. */
  #acceptedAt = Number.NEGATIVE_INFINITY;

  constructor(deps: ReadingJudgeDeps) {
    this.#deps = deps;
  }

  /** The page's count of changes, as far as it has been read. */
  get gen(): number {
    return this.#latest?.gen ?? -1;
  }

  /** The list need not be read again before it changes. Now and then it is: the page may have missed a change. */
  get isFresh(): boolean {
    return this.#deps.timers.monotonicMs() - this.#acceptedAt < this.#deps.timing.freshMs;
  }

  unavailable(reason: InboxDesktopReason): void {
    this.#acceptedAt = Number.NEGATIVE_INFINITY;
    if (reason === this.#last) return;
    const { account, tracker, sink, now, log } = this.#deps;
    this.#last = reason;
    tracker.requestSnapshot();
    log.info('kotak masuk tidak tersedia', { account, reason });
    const nothing = { unread: null, unreadUnit: 'unknown', complete: false, chats: [] } as const;
    sink({ kind: 'snapshot', state: 'unavailable', reason, at: now(), ...nothing });
  }

  failed(reason: string): void {
    if (++this.#failures >= this.#deps.timing.errorAfter) this.#giveUp('daftar chat tidak terbaca', { reason });
  }

  take(answer: unknown, summarize: (reading: ChatListReading) => UnreadSummary): void {
    if (isRecord(answer) && answer.unchanged === true) this.#failures = 0;
    else if (!isChatList(answer)) this.failed('bentuk');
    else if (this.#advance(answer)) this.#judge(answer, summarize);
  }

  /** False for a reading that a later one has overtaken. */
  #advance({ doc, mono, gen }: ChatListReading): boolean {
    const before = this.#latest?.doc === doc ? this.#latest : null;
    if (before && mono < before.mono) return false;
    this.#latest = { doc, mono, gen: gen >= 0 ? gen : (before?.gen ?? -1) };
    return true;
  }

  #judge(reading: ChatListReading, summarize: (reading: ChatListReading) => UnreadSummary) {
    const { login, searching, rows, rowsSeen, painted, listShown, idx } = reading;
    this.#acceptedAt = Number.NEGATIVE_INFINITY;
    if (login !== 'logged_in') {
      this.#failures = 0;
      this.unavailable(login === 'loading' ? 'loading' : 'not_logged_in');
      return;
    }
    if (searching) return; // the rows are the search's results
    if (rowsSeen === 0 && !(painted && listShown)) {
      this.#failures = this.#broken = 0;
      this.unavailable(painted ? 'loading' : 'hibernated');
      return;
    }

    const summary = summarize(reading);
    const isConsistent = rowsSeen === 0 ? summary.unread === 0 : rows.length > 0;
    if (isConsistent) this.#accept(reading, summary);
    else if (++this.#broken >= this.#deps.timing.errorAfter) {
      this.#giveUp('selector daftar chat tidak cocok', { rowsSeen }, idx);
    }
  }

  #accept({ rows, scroll, at, idx }: ChatListReading, { unread, unit, complete }: UnreadSummary) {
    const { account, tracker, sink, reportHealth, timers, log } = this.#deps;
    this.#failures = this.#broken = 0;
    if (this.#last === 'error') reportHealth(true, idx);
    if (this.#last !== 'ok') log.info('kotak masuk diamati', { account });
    this.#last = 'ok';
    this.#acceptedAt = timers.monotonicMs();

    const observation = tracker.apply({
      rows,
      unread,
      unreadUnit: unit,
      complete,
      at,
      isScrolled: isScrolledDown(scroll),
    });
    if (!observation) return;
    const removed = observation.kind === 'delta' ? observation.removed.length : undefined;
    log.debug('pengamatan kotak masuk', { account, kind: observation.kind, rows: observation.chats.length, removed });
    sink(observation);
  }

  #giveUp(message: string, details: { reason: string } | { rowsSeen: number }, matched?: ChatListReading['idx']) {
    const { account, reportHealth, timing, timers, log } = this.#deps;
    const isNews = this.#last !== 'error';
    if (isNews || timers.monotonicMs() - this.#lastHealthAt >= timing.healthRepeatMs) {
      this.#lastHealthAt = timers.monotonicMs();
      reportHealth(false, matched);
    }
    if (isNews) log.warn(message, { account, ...details });
    this.unavailable('error');
  }
}
