// Counts the messages that arrive while the reader is further up, and says each new one to screen readers, once.
import { useEffect, useRef, useState } from 'react';
import { clipCodePoints } from '../../../../shared/base/cut-text';
import { useHvChatTranslator } from '../../../texts/chat/chat-translator';
import { displayNameOf } from '../format/chat-names';
import { type Arrival, chatState, useHvChatClientStore } from '../store/chat-store';

const SNIPPET_CHARS = 200;
const MAX_SPOKEN = 10;
/**
 * One shared array, so that a thread without arrivals gives the same reference at each render and
 * the effect below does not run again for it.
 */
const NONE: readonly Arrival[] = [];
/** What is said of a message without a text. */
const KIND_TEXTS = { deleted: 'msg.deleted', undecryptable: 'msg.undecryptable', system: 'list.groupUpdate' } as const;

export type Announcement = { readonly number: number; readonly text: string };

export function useArrivals(conversationId: string, isAtEnd: () => boolean) {
  const { t } = useHvChatTranslator();
  const arrivals = useHvChatClientStore((state) => state.threads[conversationId]?.arrivals ?? NONE);
  const handled = useRef(arrivals.at(-1)?.number ?? 0); // an opened thread announces nothing
  const [count, setCount] = useState(0);
  const [announcements, setAnnouncements] = useState<readonly Announcement[]>([]);

  // Relies on the numbers rising along the array: the last fresh one becomes the new mark. With 7
  // handled and 6, 7, 8, 9 in the store, 8 and 9 are fresh and the mark moves to 9, so a second
  // run finds nothing.
  useEffect(() => {
    const fresh = arrivals.filter(({ number }) => number > handled.current);
    if (fresh.length === 0) return;
    handled.current = fresh.at(-1)!.number;
    // Only the count depends on where the reader stands; the announcement below is made at the end
    // of the thread too.
    if (!isAtEnd()) setCount((before) => before + fresh.length);

    // The block is checked first, so that neither the name nor the text of a blocked sender is
    // spoken.
    const textOf = ({ message }: Arrival) => {
      if (message.from_blocked) return t('msg.blocked');
      if (message.kind !== 'text') return t(KIND_TEXTS[message.kind]);
      const snippet = clipCodePoints(message.text ?? '', SNIPPET_CHARS);
      const name = displayNameOf(chatState().users, message.sender_account_id, '');
      // With an empty name, the trim takes off the space before the bracket.
      const label = message.identity_pending ? `${name} (${t('msg.pending')})`.trim() : name;
      return label ? `${label}: ${snippet}` : snippet;
    };
    const spoken = fresh.map((arrival) => ({ number: arrival.number, text: textOf(arrival) }));
    setAnnouncements((before) => [...before, ...spoken].slice(-MAX_SPOKEN));
  }, [arrivals]);

  return { count, clearCount: () => setCount(0), announcements };
}
