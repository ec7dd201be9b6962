// The chat at work: the conversations, the open one, and its details, in one, two or three panes.
import { type CSSProperties, type KeyboardEvent, type RefObject, useEffect, useRef } from 'react';
import { focusQuietly } from '../../../logic/view-host/quiet-focus';
import { ConversationDetails } from '../details/conversation-details';
import { ChatDialogRouter } from '../dialogs/chat-dialog-router';
import { ConversationList } from '../list/conversation-list';
import { chatState, setChatState, useHvChatClientStore } from '../store/chat-store';
import { openChatDialog } from '../store/notices';
import { selectConversation } from '../store/selection';
import { ThreadView } from '../thread/thread-view';
import { EmptyThread } from './empty-thread';
import { areDetailsShown, isSinglePane, isWide, useDetailsShown, useDockedDetails, useSinglePane } from './pane-width';
import { useFocusRescue, useFocusWhenOpened } from './use-focus-rescue';
import { useSearchKey } from './use-search-key';

const backToList = () => selectConversation(null);

export function WorkLayout({ lastOpening }: { lastOpening: RefObject<number | null> }) {
  const selectedId = useHvChatClientStore((state) => state.selectedId);
  const isSingle = useSinglePane();
  const isDocked = useDockedDetails();
  const hasDetails = useDetailsShown();
  const area = useRef<HTMLDivElement>(null);
  useFocusWhenOpened(area, lastOpening);
  useFocusRescue(area);
  useSearchKey(area);

  useEffect(() => {
    // Opened details would cover the whole of a narrow window.
    if (isSingle && chatState().detailsPref) setChatState({ detailsPref: null });
  }, [isSingle]);

  useEffect(() => {
    // A found message was opened, and the list that it stood in has made room: the keyboard goes on from here.
    const { activeElement } = document;
    if (activeElement?.closest('[hidden]') && area.current?.contains(activeElement)) focusQuietly(area.current);
  }, [isSingle, selectedId]);

  function onKeyDown(event: KeyboardEvent<HTMLElement>) {
    if (event.nativeEvent.isComposing) return; // Escape then only ends the writing of a character
    if (event.key === 'Escape' && event.currentTarget.contains(event.target as Node)) {
      if (areDetailsShown() && !isWide()) setChatState({ detailsPref: false });
      else if (chatState().selectedId !== null && isSinglePane()) backToList();
    }
    if ((event.ctrlKey || event.metaKey) && !event.altKey && event.key.toLowerCase() === 'n') {
      event.preventDefault();
      // Keys of an open dialog come here too, and what was typed in it must not go.
      if (!chatState().dialog) openChatDialog({ type: 'newChat' });
    }
  }

  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: keys that hold for all that lies in it
    <div
      ref={area}
      tabIndex={-1}
      onKeyDown={onKeyDown}
      className="relative flex min-h-0 flex-1 outline-none"
      style={{ '--hvc-list-width': isSingle ? '100%' : '344px' } as CSSProperties}
    >
      <ConversationList hidden={isSingle && selectedId !== null} />
      {selectedId !== null && (
        <ThreadView key={selectedId} conversationId={selectedId} single={isSingle} onBack={backToList} />
      )}
      {selectedId === null && !isSingle && <EmptyThread />}
      {selectedId !== null && hasDetails && <ConversationDetails id={selectedId} docked={isDocked} />}
      <ChatDialogRouter />
    </div>
  );
}
