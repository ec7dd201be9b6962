// The hub's copy of one service's chat list, and how a frame of the desktop changes it.
import * as v from 'valibot';
import { INBOX_DESKTOP_REASONS } from '../../shared/online/hub-frames';
import { label, listOf, matching, ServiceName, Time, text, UnreadCount, Uuid, whole } from '../frame/rules';

const MAX_CHATS = 50;

const ChatId = matching(/^[\w-]{8,32}$/);
const ChatRule = v.strictObject({
  id: ChatId,
  chat: label(256),
  unread: UnreadCount,
  preview: v.nullable(text(0, 280)),
  time: v.nullable(text(0, 64)),
  mine: v.optional(v.boolean()),
  muted: v.optional(v.boolean()),
});

const isDistinct = (ids: string[]) => new Set(ids).size === ids.length;

export const InboxFrameRule = v.pipe(
  v.strictObject({
    v: v.literal(1),
    type: v.literal('inbox'),
    account: ServiceName,
    epoch: Uuid,
    seq: whole(1, 2 ** 31 - 1),
    kind: v.picklist(['snapshot', 'delta']),
    state: v.picklist(['ok', 'unavailable']),
    reason: v.nullable(v.picklist(INBOX_DESKTOP_REASONS)),
    unread: v.nullable(UnreadCount),
    unread_unit: v.picklist(['chats', 'messages', 'unknown']),
    complete: v.boolean(),
    at: Time,
    chats: listOf(ChatRule, MAX_CHATS),
    removed: listOf(ChatId, MAX_CHATS),
    order: v.nullable(listOf(ChatId, MAX_CHATS)),
  }),
  v.check(({ kind, state, reason, chats, removed, order }) => {
    const ids = chats.map(({ id }) => id);
    if ((reason === null) !== (state === 'ok') || ![ids, removed, order ?? []].every(isDistinct)) return false;
    if (kind === 'delta') return true;
    const isWhole = order?.length === ids.length && order.every((id) => ids.includes(id));
    return isWhole && removed.length === 0 && (state === 'ok' || ids.length === 0);
  }),
);

export type InboxFrame = v.InferOutput<typeof InboxFrameRule>;
/** `chats` are in the list's order. */
export type InboxCopy = Omit<InboxFrame, 'v' | 'type' | 'kind' | 'removed' | 'order'>;

/** Null when the frame is a delta that does not follow on the copy. */
export function applyInboxFrame(copy: InboxCopy | null, frame: InboxFrame): InboxCopy | null {
  const { v: _version, type: _type, kind, removed, order, ...rest } = frame;
  const follows = copy?.epoch === frame.epoch && copy.seq + 1 === frame.seq;
  if (kind === 'delta' && !follows) return null;

  // A map keeps the old rows in their places and puts new ones last: the order that is meant when none is given.
  const kept = kind === 'delta' ? copy!.chats.filter(({ id }) => !removed.includes(id)) : [];
  const rows = new Map([...kept, ...frame.chats].map((chat) => [chat.id, chat]));
  const ids = new Set([...(order ?? []), ...rows.keys()]);
  return rows.size > MAX_CHATS ? null : { ...rest, chats: [...ids].flatMap((id) => rows.get(id) ?? []) };
}
