// Sends the viewer's messages in their order, slowly enough that the desktop drops none. What has to wait is merged.
import { LIVE_VIEW_INPUT_RATES, LIVE_VIEW_LIMITS } from '../../../../../shared/sharing/live-view-limits';
import {
  type LiveViewChannel,
  liveViewRateCategory,
  type LiveViewViewerMessage as Message,
} from '../../../../../shared/sharing/live-view-viewer-message';

/** Of the desktop's rates and bursts: messages that left evenly may arrive together. */
const RATE_SHARE = 0.8;
const BURST_MS = 750;

export function clampWheel(delta: number) {
  return Math.max(-LIVE_VIEW_LIMITS.wheelMaxDelta, Math.min(LIVE_VIEW_LIMITS.wheelMaxDelta, delta));
}

function merge(last: Message | undefined, next: Message): Message | null {
  if (last?.t === 'text' && next.t === 'text') {
    return last.s.length + next.s.length <= LIVE_VIEW_LIMITS.textMaxChars ? { t: 'text', s: last.s + next.s } : null;
  }
  if (last?.t === 'w' && next.t === 'w') {
    return { ...next, dx: clampWheel(last.dx + next.dx), dy: clampWheel(last.dy + next.dy) };
  }
  if (last?.t === 'm' && next.t === 'm') return last.a === 'move' && next.a === 'move' ? next : null;
  return last?.t === next.t && (next.t === 'viewport' || next.t === 'prefs') ? next : null;
}

export function createOutbox(deliver: (channel: LiveViewChannel, text: string) => void) {
  const waiting: Message[] = [];
  /** For each kind: when all that was sent would have gone out at an even pace. */
  const busyUntil = new Map<string, number>();
  let timer: ReturnType<typeof setTimeout> | undefined;

  function drain() {
    timer = undefined;
    for (let message = waiting[0]; message; message = waiting[0]) {
      const kind = liveViewRateCategory(message);
      const now = performance.now();
      const due = Math.max(now, busyUntil.get(kind) ?? now);
      if (due - now > BURST_MS) {
        timer = setTimeout(drain, Math.ceil(due - now - BURST_MS));
        return;
      }
      busyUntil.set(kind, due + 1_000 / (LIVE_VIEW_INPUT_RATES[kind] * RATE_SHARE));
      deliver(kind === 'move' || kind === 'wheel' ? 'move' : 'input', JSON.stringify(waiting.shift()));
    }
  }

  return Object.freeze({
    send(message: Message) {
      const merged = merge(waiting.at(-1), message);
      if (merged) waiting.pop();
      waiting.push(merged ?? message);
      if (timer === undefined) drain();
    },
    isBehind: () => waiting.length > 0,
    stop() {
      clearTimeout(timer);
      waiting.length = 0;
    },
  });
}
