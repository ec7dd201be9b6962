// Tells the others that the user is typing, and that it is over.
import { useEffect, useState } from 'react';
import { useAccountSlot } from '../store/account-slot';
import { sendTyping } from '../store/typing';

const REPEAT_MS = 3_000;
const ENDS_AFTER_MS = 5_000;

function createNotices(tell: (isTyping: boolean) => void) {
  let toldAt = 0;
  let timer: ReturnType<typeof setTimeout> | undefined;

  function end() {
    clearTimeout(timer);
    if (toldAt > 0) tell(false);
    toldAt = 0;
  }

  return {
    end,
    typed(text: string) {
      if (text === '') {
        end();
        return;
      }
      if (Date.now() - toldAt > REPEAT_MS) {
        tell(true);
        toldAt = Date.now();
      }
      clearTimeout(timer);
      timer = setTimeout(end, ENDS_AFTER_MS);
    },
  };
}

/** For a composer that stays with one conversation. */
export function useTypingNotices(conversationId: string) {
  const slot = useAccountSlot();
  const [notices] = useState(() => createNotices((isTyping) => sendTyping(conversationId, isTyping, slot)));
  useEffect(() => notices.end, [notices]);
  return notices;
}
