// Finds whom the writer is about to mention, and who is mentioned in the end.
import type { HvChatUser } from '../../../../shared/chat/server-answers';

const MAX_SUGGESTIONS = 6;

/** The word behind an "@" that the caret stands in; `start` is the place of the "@". */
export function mentionQueryAt(text: string, caret: number): { start: number; query: string } | null {
  const found = /(?:^|[\s([{])@([A-Za-z0-9_]*)$/.exec(text.slice(0, caret));
  const word = found?.[1];
  return word === undefined ? null : { start: caret - word.length - 1, query: word.toLowerCase() };
}

export const suggestMembers = (members: readonly HvChatUser[], query: string): HvChatUser[] =>
  members
    .filter(
      ({ username, display_name }) =>
        username !== null && (username.startsWith(query) || display_name.toLowerCase().includes(query)),
    )
    .slice(0, MAX_SUGGESTIONS);

/** Only as a whole name: "@sari" is not mentioned by "@sari_w". */
export const mentionsName = (text: string, username: string) =>
  new RegExp(`(?<![A-Za-z0-9_])@${username}(?![A-Za-z0-9_])`, 'i').test(text);
