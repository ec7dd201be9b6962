// The key for searching leads to the search over the conversations, also where an open one has taken their place.
import { type RefObject, useEffect } from 'react';
import { flushSync } from 'react-dom';
import { useOpenDialogs } from '../../../logic/view-host/overlay';
import { useHvChatShellStore } from '../../../state/chat/hv-chat-shell-store';
import { selectConversation } from '../store/selection';
import { isSinglePane } from './pane-width';

export function useSearchKey(area: RefObject<HTMLElement | null>) {
  useEffect(
    () =>
      useHvChatShellStore.subscribe(({ searches }, previous) => {
        if (searches === previous.searches || useOpenDialogs.getState() > 0) return;
        if (isSinglePane()) flushSync(() => selectConversation(null)); // a hidden field cannot take the focus
        area.current?.querySelector<HTMLElement>('[data-hvc-search]')?.focus();
      }),
    [area],
  );
}
