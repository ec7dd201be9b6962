// The newest messages of the open chat: whole for a read, or only their stamps for the send guard.
import type { Evidence, WhatsAppMessages } from '../../../shared/assistant/whatsapp-operations';
import type { WhatsAppSelectors } from '../../../shared/assistant/whatsapp-selectors';
import { bounded } from '../common/chat-list';
import { firstIndex, one } from '../common/find';
import { pageClock } from '../common/page-clock';
import { bubbleId, bubbleText, findBubblesWithDirection, stampOf, timeAndAuthorOf } from './bubbles';
import { chatTitle } from './open-chat';

const EVIDENCE_MAX = 50;
const ORDER_STAMPS_MAX = 200;

export function readMessages(sel: WhatsAppSelectors, limit: number): WhatsAppMessages {
  const bubbles = findBubblesWithDirection(sel);
  const messages = bubbles.slice(-Math.max(1, limit)).map(({ bubble, direction }) => ({
    direction,
    ...timeAndAuthorOf(sel, bubble),
    text: bubbleText(sel, bubble),
    id: bubbleId(sel, bubble),
  }));
  return { chat: chatTitle(sel), messages, total: bubbles.length, clock: pageClock() };
}

export function readEvidence(sel: WhatsAppSelectors, limit: number): Evidence {
  const earlier = findBubblesWithDirection(sel);
  const newest = earlier.splice(-bounded(limit, 1, EVIDENCE_MAX));
  return {
    bubbles: newest.map(({ bubble, direction }) => ({ dir: direction, stamp: stampOf(sel, bubble) })),
    orderStamps: earlier.slice(-ORDER_STAMPS_MAX).flatMap(({ bubble }) => stampOf(sel, bubble) ?? []),
    clock: pageClock(),
    idx: { message: one(sel.main) ? firstIndex(sel.message) : -1 },
  };
}
