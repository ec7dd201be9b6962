// Works out the frame that brings the hub's chat list up to the one that was seen.
import { jsonBytes } from '../../../../shared/base/schema-rules';
import { INBOX_LIMITS, type InboxChat, type InboxFrame } from '../../../../shared/online/hub-frames';
import { cleanInboxOrder, type InboxView, idsOf, rowEqual, rowsById, viewScalarsEqual } from './inbox-view';

export type FrameHead = Pick<InboxFrame, 'account' | 'epoch' | 'seq' | 'at'>;

export type InboxUpdate = {
  frame: InboxFrame;
  /** What the hub holds once it has the frame. */
  sent: InboxView;
  /** So many rows should have gone; the frame has fewer when they did not fit. */
  wantedRows: number;
};

type Change = Pick<InboxFrame, 'kind' | 'chats' | 'removed' | 'order'>;

function frameOf({ account, epoch, seq, at }: FrameHead, sent: InboxView, change: Change): InboxFrame {
  const { reason, unread, unit, complete } = sent;
  const { kind, chats, removed, order } = change;
  const state = reason === null ? 'ok' : 'unavailable';
  const head = { v: 1, type: 'inbox', account, epoch, seq, kind } as const;
  return { ...head, state, reason, unread, unread_unit: unit, complete, at, chats, removed, order };
}

/** Leaves rows out from the bottom until the frame fits. */
function fitRows(rows: readonly InboxChat[], carry: (chats: InboxChat[]) => Omit<InboxUpdate, 'wantedRows'>) {
  const chats = [...rows];
  for (;;) {
    const update = carry([...chats]);
    let excess = jsonBytes(update.frame) - INBOX_LIMITS.maxFrameBytes;
    if (excess <= 0 || chats.length === 0) return { ...update, wantedRows: rows.length };
    while (excess > 0 && chats.length > 0) {
      const row = chats.pop()!;
      excess -= jsonBytes(row) + row.id.length + 4; // its id stands in the order too
    }
  }
}

export const buildSnapshot = (head: FrameHead, seen: InboxView): InboxUpdate =>
  fitRows(seen.rows, (chats) => {
    const sent = { ...seen, rows: chats, complete: seen.complete && chats.length === seen.rows.length };
    return { sent, frame: frameOf(head, sent, { kind: 'snapshot', chats, removed: [], order: idsOf(chats) }) };
  });

export const buildEmptyDelta = (head: FrameHead, held: InboxView): InboxFrame =>
  frameOf(head, held, { kind: 'delta', chats: [], removed: [], order: null });

/** Null when the hub already has it all. */
export function buildDelta(head: FrameHead, held: InboxView, seen: InboxView): InboxUpdate | null {
  const [heldById, seenById] = [rowsById(held.rows), rowsById(seen.rows)];
  const removed = idsOf(held.rows).filter((id) => !seenById.has(id));
  const kept = held.rows.filter(({ id }) => seenById.has(id));
  const changed = seen.rows.filter((row) => !rowEqual(row, heldById.get(row.id)));

  const update = fitRows(changed, (chats) => {
    const byId = rowsById([...kept, ...chats]);
    const rows = seen.rows.flatMap(({ id }) => byId.get(id) ?? []);
    const implied = cleanInboxOrder(idsOf(held.rows), byId, idsOf(chats));
    const order = rows.every(({ id }, index) => id === implied[index]) ? null : idsOf(rows);
    const sent = { ...seen, rows, complete: seen.complete && chats.length === changed.length };
    return { sent, frame: frameOf(head, sent, { kind: 'delta', chats, removed, order }) };
  });
  const isEmpty = changed.length + removed.length === 0 && update.frame.order === null;
  return isEmpty && viewScalarsEqual(update.sent, held) ? null : update;
}
