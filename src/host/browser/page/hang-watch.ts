// Finds pages that no longer answer. The browser does not tell it of embedded pages, so those that people see are
// asked now and then. A page that waits for an answer of ours, or for the server of its next document, is not hung.
import type { ProtocolTarget } from '../protocol/protocol';

export type WatchedPage = {
  target: ProtocolTarget | null;
  isShown: boolean;
  isWaiting: boolean;
  report(isHung: boolean): void;
};

const ASK_EVERY_MS = 5_000;
const LIMIT_MS = 8_000;

export function createHangWatch({ pages }: { pages: () => Iterable<WatchedPage> }) {
  const asked = new Map<ProtocolTarget, { since: number; isTold: boolean }>();
  let timer: NodeJS.Timeout | undefined;
  let lookedAt = 0;

  function look() {
    const now = performance.now();
    // While we stood still ourselves, no answer could be heard: it may be here in a moment.
    const lateMs = Math.max(now - lookedAt - ASK_EVERY_MS, 0);
    lookedAt = now;
    for (const open of asked.values()) open.since += lateMs;
    for (const { target, isShown, isWaiting, report } of pages()) {
      if (!target || target.isGone) continue;
      const open = asked.get(target);
      if (!open) {
        if (isShown && !isWaiting) ask(target, now, report);
      } else if (isWaiting) open.since = now;
      else if (!open.isTold && now - open.since >= LIMIT_MS) {
        open.isTold = true;
        report(true);
      }
    }
  }

  function ask(target: ProtocolTarget, since: number, report: (isHung: boolean) => void) {
    const question = { since, isTold: false };
    asked.set(target, question);
    target
      .send('Runtime.evaluate', { expression: '1' })
      .catch(() => {}) // it has gone, or changed its process: both end the question
      .finally(() => {
        asked.delete(target);
        if (question.isTold && !target.isGone) report(false);
      });
  }

  return Object.freeze({
    start() {
      lookedAt = performance.now();
      timer = setInterval(look, ASK_EVERY_MS).unref();
    },
    stop: () => clearInterval(timer),
  });
}
