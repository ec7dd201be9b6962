// Writes errors of the main window's page into the log: a few a minute, and without what may be somebody's number.
import type { UiErrorReport } from '../../../shared/bridge/ui-error-report';
import type { Logger } from '../../base/logging/log';
import type { Timers } from '../../base/timing/timers';

const MAX_REPORTS = 5;
const PERIOD_MS = 60_000;

const PHONE_LIKE = /(?<![\d+])\+?\d(?:[ .-]?\d){6,}(?!\d)/g;
const END = String.raw`(?:[)\s]|$)`;
const BEFORE_COLUMN = /:\d+:$/;
const AFTER_COLUMN = new RegExp(`^${END}`);
const AFTER_LINE = new RegExp(String.raw`^:\d+${END}`);

/** Line and column of a stack can be as long as a phone number; without them a report is worth little. */
export function maskPhoneLike(text: string): string {
  return text.replace(PHONE_LIKE, (match, offset: number) => {
    const before = text.slice(Math.max(0, offset - 32), offset);
    const after = text.slice(offset + match.length);
    const isColumn = BEFORE_COLUMN.test(before) && AFTER_COLUMN.test(after);
    const isLine = before.endsWith(':') && AFTER_LINE.test(after);
    return isColumn || isLine ? match : '[angka disamarkan]';
  });
}

export function createUiErrorLog({ log, timers }: { log: Pick<Logger, 'error'>; timers: Pick<Timers, 'monotonicMs'> }) {
  let acceptedAt: readonly number[] = [];
  let dropped = 0;

  return Object.freeze({
    report({ source, message, stack }: UiErrorReport): void {
      acceptedAt = acceptedAt.filter((at) => timers.monotonicMs() - at < PERIOD_MS);
      if (acceptedAt.length >= MAX_REPORTS) {
        dropped++;
        return;
      }
      acceptedAt = [...acceptedAt, timers.monotonicMs()];
      log.error('galat antarmuka (renderer UI)', {
        source,
        message: maskPhoneLike(message),
        ...(stack !== undefined && { stack: maskPhoneLike(stack) }),
        ...(dropped > 0 && { droppedBefore: dropped }),
      });
      dropped = 0;
    },
  });
}
