// Which input to the picker counts as a decision of the person at the computer: one by itself, made after the picker
// was there to be read. A double click into a page must not approve what appears under it.
import type { InputNews, InputType } from '../../../../host/api';
import { SCREEN_SHARE_LIMITS } from '../../../../shared/sharing/call-contract';

const DECISIONS: ReadonlySet<InputType> = new Set(['mouseDown', 'keyDown', 'touchStart']);
const READING_MS = 500;
const REPEAT_MS = 500;

export function createPickerInput(now: () => number) {
  let readableSince: number | null = null;
  let previousAt = Number.NEGATIVE_INFINITY;
  let decidedAt: number | null = null;
  let usedAt: number | null = null;

  const isFresh = () => decidedAt !== null && now() - decidedAt <= SCREEN_SHARE_LIMITS.pickerInputMs;

  return Object.freeze({
    /** The picker was shown, or has the focus again. */
    begin() {
      readableSince = now();
    },
    leave() {
      readableSince = null;
      decidedAt = null;
    },
    note({ type, isRepeat, isInjected }: InputNews) {
      if (isRepeat || !DECISIONS.has(type)) return;
      const at = now();
      const isAlone = at - previousAt >= REPEAT_MS;
      const isRead = readableSince !== null && at - readableSince >= READING_MS;
      previousAt = at;
      decidedAt = isAlone && isRead && !isInjected ? at : null;
    },
    isFresh,
    /** True once for each decision. */
    take(): boolean {
      if (!isFresh() || decidedAt === usedAt) return false;
      usedAt = decidedAt;
      return true;
    },
  });
}
