// What can be done with a message.
import { Ban, Copy, Flag, Pencil, Reply, Trash2 } from 'lucide-react';
import { copyToClipboard } from '../../../kit/controls/clipboard';
import { ContextMenu } from '../../../kit/controls/context-menu';
import type { MenuRequest } from '../../../kit/controls/context-menu-area';
import { MenuItem, MenuSeparator } from '../../../kit/controls/menu';
import { toast } from '../../../logic/toasts/toast-queue';
import { useHvChatTranslator } from '../../../texts/chat/chat-translator';
import { QUICK_REACTIONS } from '../composer/emoji-grid';
import { usePersonName } from '../pieces/use-person-name';
import { type ChatMessage, useHvChatClientStore } from '../store/chat-store';
import { beginEdit } from '../store/drafts';
import { canDeleteMessage } from '../store/message-changes';
import { openChatDialog } from '../store/notices';

export type MessageMenuProps = {
  message: ChatMessage;
  request: MenuRequest;
  onReply: () => void;
  onReact: () => void;
};

export function MessageMenu({ message, request, onReply, onReact }: MessageMenuProps) {
  const { t } = useHvChatTranslator();
  const { conversation_id: conversationId, client_msg_id: messageId, sender_account_id: accountId, text } = message;
  const isActive = useHvChatClientStore(({ conversations }) => conversations[conversationId]?.state === 'active');
  const isOwn = useHvChatClientStore(({ status }) => message.outgoing || accountId === status.accountId);
  const isBlocked = useHvChatClientStore(({ blocks }) => blocks.includes(accountId));
  const name = usePersonName(accountId);
  const canChange = isOwn && message.kind === 'text' && !message.localOnly && isActive;

  async function copy() {
    if (await copyToClipboard(text ?? '')) toast.success(t('msg.copied'));
  }
  const remove = (forAll: boolean) => openChatDialog({ type: 'deleteMessage', conversationId, messageId, forAll });

  return (
    <ContextMenu request={request}>
      <MenuItem icon={<Reply />} onSelect={onReply}>
        {t('msg.reply')}
      </MenuItem>
      <MenuItem icon={QUICK_REACTIONS[0]} onSelect={onReact}>
        {t('msg.react')}
      </MenuItem>
      {text && (
        <MenuItem icon={<Copy />} onSelect={copy}>
          {t('msg.copy')}
        </MenuItem>
      )}
      {canChange && (
        <MenuItem icon={<Pencil />} onSelect={() => beginEdit(conversationId, message)}>
          {t('msg.edit')}
        </MenuItem>
      )}
      <MenuSeparator />
      {canChange && (
        <MenuItem icon={<Trash2 />} destructive onSelect={() => remove(true)}>
          {t('msg.deleteAll')}
        </MenuItem>
      )}
      {canDeleteMessage(message) && (
        <MenuItem icon={<Trash2 />} destructive onSelect={() => remove(false)}>
          {t('msg.deleteLocal')}
        </MenuItem>
      )}
      {!isOwn && (
        <>
          <MenuItem
            icon={<Ban />}
            destructive
            onSelect={() => openChatDialog({ type: 'block', accountId, blocked: !isBlocked, conversationId })}
          >
            {t(isBlocked ? 'msg.unblock' : 'msg.block', { name })}
          </MenuItem>
          <MenuItem
            icon={<Flag />}
            destructive
            onSelect={() => openChatDialog({ type: 'report', conversationId, accountId, messageId })}
          >
            {t('msg.report')}
          </MenuItem>
        </>
      )}
    </ContextMenu>
  );
}
