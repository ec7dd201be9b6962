// What people and conversations are called. Others choose these names: `raw…` is as they wrote it, for `CheckedName` to
// judge; everything else answers what may stand in a text.
import type { HvChatConversationView, HvChatMessageView } from '../../../../shared/chat/chat-records';
import { displayLabel } from '../../../../shared/chat/label-check';
import type { HvChatUser } from '../../../../shared/chat/server-answers';

export type ChatUsers = Readonly<Record<string, HvChatUser>>;
export type NameFallbacks = { readonly group: string; readonly person: string };
type Titled = Pick<HvChatConversationView, 'kind' | 'title' | 'peer_account_id'>;

/** Ring colours of avatars. */
export const MONOGRAM_HUES = [
  '#F59E0B',
  '#38BDF8',
  '#F472B6',
  '#A3E635',
  '#818CF8',
  '#FB923C',
  '#2DD4BF',
  '#E879F9',
] as const;

/** The same colour for the same id, always. */
export function hueOf(id: string): string {
  let hash = 0;
  for (let at = 0; at < id.length; at++) hash = (Math.imul(hash, 31) + id.charCodeAt(at)) | 0;
  return MONOGRAM_HUES[Math.abs(hash) % MONOGRAM_HUES.length]!;
}

export function monogramOf(name: string): string {
  const words = cleanName(name).split(/\s+/);
  const initials = [words[0], words.length > 1 ? words.at(-1) : ''].map((word) => [...(word ?? '')][0] ?? '');
  return initials.join('').toLocaleUpperCase() || '?';
}

const shownNames = new Map<string, string>();

/** Remembered: each key that is typed asks for the names of all messages on the screen. */
function cleanName(raw: string): string {
  const known = shownNames.get(raw);
  if (known !== undefined) return known;
  if (shownNames.size >= 5_000) shownNames.clear();
  const shown = displayLabel(raw).trim();
  shownNames.set(raw, shown);
  return shown;
}

export const rawNameOf = (users: ChatUsers, accountId: string | null | undefined, fallback: string): string =>
  (accountId && users[accountId]?.display_name) || fallback;

export const displayNameOf = (users: ChatUsers, accountId: string | null | undefined, fallback: string): string =>
  cleanName(rawNameOf(users, accountId, fallback)) || fallback;

export const rawTitle = ({ kind, title, peer_account_id }: Titled, users: ChatUsers, words: NameFallbacks): string =>
  kind === 'group' ? title?.trim() || words.group : rawNameOf(users, peer_account_id, words.person);

export const conversationTitle = (conversation: Titled, users: ChatUsers, words: NameFallbacks): string =>
  cleanName(rawTitle(conversation, users, words)) || (conversation.kind === 'group' ? words.group : words.person);

export const messageTime = ({
  server_time_ms,
  sent_at_ms,
}: Pick<HvChatMessageView, 'server_time_ms' | 'sent_at_ms'>): number => server_time_ms ?? sent_at_ms;

/** The list is sorted by it. */
export const conversationTime = ({
  last_message,
  created_at_ms,
}: Pick<HvChatConversationView, 'last_message' | 'created_at_ms'>): number =>
  last_message ? messageTime(last_message) : created_at_ms;
