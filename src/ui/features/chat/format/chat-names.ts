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
  const words = displayLabel(name).trim().split(/\s+/);
  const initials = [words[0], words.length > 1 ? words.at(-1) : ''].map((word) => [...(word ?? '')][0] ?? '');
  return initials.join('').toLocaleUpperCase() || '?';
}

export const rawNameOf = (users: ChatUsers, accountId: string | null | undefined, fallback: string): string =>
  (accountId && users[accountId]?.display_name) || fallback;

export const displayNameOf = (users: ChatUsers, accountId: string | null | undefined, fallback: string): string =>
  displayLabel(rawNameOf(users, accountId, fallback)).trim() || fallback;

export const rawTitle = ({ kind, title, peer_account_id }: Titled, users: ChatUsers, words: NameFallbacks): string =>
  kind === 'group' ? title?.trim() || words.group : rawNameOf(users, peer_account_id, words.person);

export const conversationTitle = (conversation: Titled, users: ChatUsers, words: NameFallbacks): string =>
  displayLabel(rawTitle(conversation, users, words)).trim() ||
  (conversation.kind === 'group' ? words.group : words.person);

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
