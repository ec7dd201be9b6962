// The order of messages in a thread, and how one finds its place.
import type { ChatMessage } from './chat-store';

/** What identifies a message's row on the screen, from the first moment of a send on. */
export const rowKey = ({ localKey, client_msg_id }: Pick<ChatMessage, 'localKey' | 'client_msg_id'>) =>
  localKey ?? client_msg_id;

/** What the server has not ordered yet stands at the end. */
export function compareMessages(a: ChatMessage, b: ChatMessage): number {
  if (a.seq !== null && b.seq !== null) return a.seq - b.seq;
  if (a.seq !== null || b.seq !== null) return a.seq === null ? 1 : -1;
  return a.sent_at_ms - b.sent_at_ms;
}

export const findMessage = (list: readonly ChatMessage[] | undefined, id: string) =>
  list?.findLast(({ client_msg_id }) => client_msg_id === id);

export function upsertMessage(list: readonly ChatMessage[], message: ChatMessage): readonly ChatMessage[] {
  const at = list.findLastIndex(({ client_msg_id }) => client_msg_id === message.client_msg_id);
  if (at < 0) {
    const last = list.at(-1);
    const isLast = !last || compareMessages(last, message) <= 0;
    return isLast ? [...list, message] : [...list, message].sort(compareMessages);
  }
  const { localKey } = list[at]!;
  const next = list.with(at, localKey === undefined ? message : { ...message, localKey });
  const isInOrder = (before: number) =>
    !next[before] || !next[before + 1] || compareMessages(next[before], next[before + 1]!) <= 0;
  return isInOrder(at - 1) && isInOrder(at) ? next : next.sort(compareMessages);
}

export const replaceMessage = (list: readonly ChatMessage[], id: string, change: (old: ChatMessage) => ChatMessage) =>
  list.map((message) => (message.client_msg_id === id ? change(message) : message));

export const withoutMessage = (list: readonly ChatMessage[], id: string) =>
  list.filter(({ client_msg_id }) => client_msg_id !== id);

export const firstSeq = (list: readonly ChatMessage[]): number => list.find(({ seq }) => seq !== null)?.seq ?? 0;
export const lastSeq = (list: readonly ChatMessage[]): number => list.findLast(({ seq }) => seq !== null)?.seq ?? 0;
