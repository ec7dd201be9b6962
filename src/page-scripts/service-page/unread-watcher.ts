// Reports the unread count of a page whenever it has settled on another one.
import type { UnreadReading } from './unread-counters';

const POLL_MS = 2_000;
const CHANGES_WAIT_MS = 100; // a page changes many things at once
const COUNT_STABLE_MS = 250;
const ZERO_STABLE_MS = 3_000; // pages count nothing while they load
const OBSERVED: MutationObserverInit = {
  subtree: true,
  childList: true,
  characterData: true,
  attributeFilter: ['class', 'aria-label', 'title'],
};

export type UnreadWatcherDeps = {
  read: () => UnreadReading;
  report: (reading: UnreadReading) => void;
  /** Where changes show at once. Found anew from time to time, since pages replace their parts. */
  findParts: () => ReadonlyArray<Element | null>;
  zeroStableMs?: number;
};

export function startUnreadWatcher({ read, report, findParts, zeroStableMs = ZERO_STABLE_MS }: UnreadWatcherDeps) {
  let reported = '';
  let candidate = '';
  let candidateSince = 0;
  let observed: ReadonlyArray<Element | null> = [];
  let timer = 0;
  let dueAt = Number.POSITIVE_INFINITY;

  function checkWithin(waitMs: number) {
    const time = performance.now() + waitMs;
    if (time >= dueAt) return;
    clearTimeout(timer);
    dueAt = time;
    timer = setTimeout(check, waitMs);
  }

  function check() {
    clearTimeout(timer);
    dueAt = Number.POSITIVE_INFINITY;
    const reading = read();
    const key = `${reading.count} ${reading.unit}`;
    if (key !== candidate) {
      candidate = key;
      candidateSince = performance.now();
    }
    if (key === reported) return;
    const leftMs = candidateSince + (reading.count > 0 ? COUNT_STABLE_MS : zeroStableMs) - performance.now();
    if (leftMs > 0) return checkWithin(leftMs);
    report(reading);
    reported = key;
  }

  const observer = new MutationObserver(() => checkWithin(CHANGES_WAIT_MS));
  function observe() {
    const parts = findParts();
    if (parts.every((part, index) => part === observed[index])) return;
    observer.disconnect();
    for (const part of parts) if (part) observer.observe(part, OBSERVED);
    observed = parts;
  }

  const poll = () => {
    observe();
    check();
  };
  setInterval(poll, POLL_MS);
  poll();
}
