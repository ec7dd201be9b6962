// Which input to the picker counts as a decision of the person at the computer: one by itself, made after the picker
// was there to be read. A double click into a page must not approve what appears under it.
import type { InputNews, InputType } from '../../../../host/api';
import { SCREEN_SHARE_LIMITS } from '../../../../shared/sharing/call-contract';

const PICKER_INPUT_TYPES: ReadonlySet<InputType> = new Set(['mouseDown', 'keyDown', 'touchStart']);
const PICKER_INPUT_GRACE_MS = 500;
const PICKER_REPEAT_INPUT_MS = 500;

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
      if (isRepeat || !PICKER_INPUT_TYPES.has(type)) return;
      const at = now();
      const isAlone = at - previousAt >= PICKER_REPEAT_INPUT_MS;
      const isRead = readableSince !== null && at - readableSince >= PICKER_INPUT_GRACE_MS;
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
