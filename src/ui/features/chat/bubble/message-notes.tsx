// What stands under a bubble: reactions, doubts about the sender, and a send that failed.
import { CircleAlert } from 'lucide-react';
import { Button } from '../../../kit/controls/button';
import { cn } from '../../../kit/controls/class-names';
import { useHvChatTranslator } from '../../../texts/chat/chat-translator';
import { type ChatMessage, useHvChatClientStore } from '../store/chat-store';
import { toggleReaction } from '../store/message-changes';
import { openChatDialog } from '../store/notices';
import { retryChatMessage } from '../store/sending';

type NoteProps = { message: ChatMessage; tabIndex: number };

export function ReactionsRow({ message, tabIndex }: NoteProps) {
  const { tp } = useHvChatTranslator();
  const me = useHvChatClientStore(({ status }) => status.accountId ?? '');
  return (
    <div data-part="reactions" className="-mt-1 relative flex flex-wrap gap-1 px-1.5">
      {message.reactions.map(({ emoji, account_ids }) => {
        const isMine = account_ids.includes(me);
        return (
          <button
            key={emoji}
            type="button"
            tabIndex={tabIndex}
            aria-pressed={isMine}
            aria-label={tp('msg.reactionCount', account_ids.length, { emoji })}
            onClick={() => void toggleReaction(message.conversation_id, message, emoji)}
            className={cn(
              'flex h-6 items-center gap-1 rounded-full border px-2 text-caption shadow-low',
              isMine
                ? 'border-accent bg-surface text-accent-text'
                : 'border-line-strong bg-surface hover:bg-surface-hover',
            )}
          >
            {emoji}
            {account_ids.length > 1 && <b className="font-semibold text-micro">{account_ids.length}</b>}
          </button>
        );
      })}
    </div>
  );
}

/** The sender's new key has not been accepted. */
export function PendingNote({ message, name, tabIndex }: NoteProps & { name: string }) {
  const { t } = useHvChatTranslator();
  const { sender_account_id: accountId, conversation_id: conversationId } = message;
  return (
    <div className="mt-1 max-w-[420px] px-1 text-caption text-warning">
      <p>{t('msg.pendingNote', { name })}</p>
      <div className="flex gap-3">
        <Button
          variant="link"
          size="xs"
          tabIndex={tabIndex}
          onClick={() => openChatDialog({ type: 'safety', accountId })}
        >
          {t('msg.pendingCheck')}
        </Button>
        <Button
          variant="link"
          size="xs"
          tabIndex={tabIndex}
          onClick={() => openChatDialog({ type: 'acceptIdentity', accountId, conversationId })}
        >
          {t('msg.pendingAccept')}
        </Button>
      </div>
    </div>
  );
}

export function FailedNote({ message, canSend }: { message: ChatMessage; canSend: boolean }) {
  const { t } = useHvChatTranslator();
  const isTooLarge = message.failure === 'too_large';
  const isUnsure = message.localOnly && message.maybeStored;
  return (
    <div role="status" className="mt-0.5 flex items-center justify-end gap-1.5 px-1 text-caption text-danger">
      <CircleAlert aria-hidden className="size-3.5 shrink-0" />
      {t(isTooLarge ? 'msg.failedTooLarge' : isUnsure ? 'msg.failedUnsure' : 'msg.failed')}
      {!isTooLarge && canSend && (
        <Button variant="link" size="xs" onClick={() => void retryChatMessage(message.conversation_id, message)}>
          {t('common.retry')}
        </Button>
      )}
    </div>
  );
}
