// What can be done with a conversation from the list.
import { Archive, ArchiveRestore, Bell, BellOff, LogOut, Pin, PinOff } from 'lucide-react';
import type { HvChatConversationView } from '../../../../shared/chat/chat-records';
import { MenuItem, MenuSeparator } from '../../../kit/controls/menu';
import { useHvChatTranslator } from '../../../texts/chat/chat-translator';
import { toggleArchived, toggleMuted, togglePinned } from '../store/conversations';
import { openChatDialog } from '../store/notices';

/**
 * Each entry reads the present flag and names the opposite action: a pinned conversation offers to
 * unpin. Only the id is handed to the toggles, not the wanted value. Their results are not awaited
 * here.
 */
export function ConversationMenu({ conversation }: { conversation: HvChatConversationView }) {
  const { t } = useHvChatTranslator();
  const { conversation_id: id, pinned, muted, archived, kind, state } = conversation;
  // Only a group can be left, and only while the account has neither left it nor been removed. Any
  // other state, such as `broken`, still allows it.
  const canLeave = kind === 'group' && state !== 'left' && state !== 'removed';
  // Leaving does not happen on the click: it opens a dialog with the conversation's id. The
  // separator belongs to that entry and disappears with it.
  return (
    <>
      <MenuItem icon={pinned ? <PinOff /> : <Pin />} onSelect={() => void togglePinned(id)}>
        {t(pinned ? 'details.unpin' : 'details.pin')}
      </MenuItem>
      <MenuItem icon={muted ? <Bell /> : <BellOff />} onSelect={() => void toggleMuted(id)}>
        {t(muted ? 'details.unmute' : 'details.mute')}
      </MenuItem>
      <MenuItem icon={archived ? <ArchiveRestore /> : <Archive />} onSelect={() => void toggleArchived(id)}>
        {t(archived ? 'details.unarchive' : 'details.archive')}
      </MenuItem>
      {canLeave && (
        <>
          <MenuSeparator />
          <MenuItem
            icon={<LogOut />}
            destructive
            onSelect={() => openChatDialog({ type: 'leave', conversationId: id })}
          >
            {t('details.leave')}
          </MenuItem>
        </>
      )}
    </>
  );
}
