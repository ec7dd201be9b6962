// Sends whose answer is still out. Nobody else touches their messages meanwhile.
import type { HvChatPendingItem } from '../../../../shared/chat/hvchat-events';
import { perGeneration } from './generation';

/** What the core's queue has told of such a send since it began: events can overtake the answer. */
export type QueueReport = HvChatPendingItem | 'gone' | null;

const flights = perGeneration(() => new Map<string, { conversationId: string; report: QueueReport }>());

export const isInFlight = (id: string) => flights().has(id);

export const beginFlight = (id: string, conversationId: string) =>
  void flights().set(id, { conversationId, report: null });

export function endFlight(id: string): QueueReport {
  const report = flights().get(id)?.report ?? null;
  flights().delete(id);
  return report;
}

/** `pending` is all that the queue holds of the conversation now. */
export function noteQueue(conversationId: string, pending: readonly HvChatPendingItem[]) {
  for (const [id, flight] of flights()) {
    if (flight.conversationId !== conversationId) continue;
    const item = pending.find(({ client_msg_id }) => client_msg_id === id);
    flight.report = item ?? (flight.report === null ? null : 'gone');
  }
}
