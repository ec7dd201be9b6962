// Who is typing. A mark ends by itself: the news that somebody stopped may never come.
import { chatState, setChatState } from './chat-store';
import { afterDelay, perGeneration } from './generation';
import { invokeForSlot } from './requests';

const TYPING_TTL_MS = 7_000;
const MIN_SWEEP_MS = 200;

/**
 * One flag serves all conversations of a generation, so at most one sweep is planned at a time.
 */
const sweep = perGeneration(() => ({ isPlanned: false }));

export function sendTyping(conversationId: string, active: boolean, slot: string | null = chatState().slot) {
  void invokeForSlot(slot, 'setTyping', conversationId, active);
}

export function applyTyping(conversationId: string, accountId: string, active: boolean) {
  // Only a start is refused; a stop still removes a mark set before the block.
  if (active && chatState().blocks.includes(accountId)) return;
  setChatState(({ typing }) => {
    // The account's old mark is taken out first, so a repeated start just moves its end.
    const { [accountId]: _, ...others } = typing[conversationId] ?? {};
    const marks = active ? { ...others, [accountId]: Date.now() + TYPING_TTL_MS } : others;
    return { typing: { ...typing, [conversationId]: marks } };
  });
  // The 50 ms more let the mark run out before the sweep looks at it.
  if (active) planSweep(TYPING_TTL_MS + 50);
}

function planSweep(ms: number) {
  if (sweep().isPlanned) return;
  sweep().isPlanned = true;
  afterDelay(ms, () => {
    // Cleared before the sweep, or planSweep inside expireTyping would return at once and later
    // marks would stay.
    sweep().isPlanned = false;
    expireTyping();
  });
}

function expireTyping() {
  const now = Date.now();
  const left = Object.entries(chatState().typing)
    .map(([id, marks]) => [id, Object.entries(marks).filter(([, until]) => until > now)] as const)
    .filter(([, marks]) => marks.length > 0);
  setChatState({ typing: Object.fromEntries(left.map(([id, marks]) => [id, Object.fromEntries(marks)])) });
  const next = Math.min(...left.flatMap(([, marks]) => marks.map(([, until]) => until)));
  // Without marks the minimum is Infinity, hence the check. A mark that ends in 120 ms is swept
  // after 200.
  if (left.length > 0) planSweep(Math.max(MIN_SWEEP_MS, next - now));
}
