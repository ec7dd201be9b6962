// Which chat the address's fragment asks for: "#@name", "#?tgaddr=tg://resolve?…" or "#<peer id>".
import type { Chat } from '../model/chat';

/** Null: it asks for none. Undefined: for one that does not exist. */
export function resolveFragment(fragment: string, chats: Chat[]): Chat | null | undefined {
  const wanted = fragment.slice(1);
  const byName = (name: string) => chats.find(({ username }) => username !== '' && username === name.toLowerCase());
  if (wanted.startsWith('@')) return byName(wanted.slice(1));
  if (/^-?\d+$/.test(wanted)) return chats.find(({ peerId }) => peerId === wanted);
  const [, query] = new URLSearchParams(wanted).get('tgaddr')?.match(/^tg:\/\/resolve\?(.*)/) ?? [];
  if (query === undefined) return null;
  const asked = new URLSearchParams(query);
  return chats.find(({ phone }) => phone !== '' && phone === asked.get('phone')) ?? byName(asked.get('domain') ?? '');
}
