// Says above the field what is being answered or edited.
import { Pencil, Reply, X } from 'lucide-react';
import { Button } from '../../../kit/controls/button';
import { useHvChatTranslator } from '../../../texts/chat/chat-translator';
import { displayNameOf } from '../format/chat-names';
import { type ChatMessage, type ComposerMode, useHvChatClientStore } from '../store/chat-store';

export type ComposerContextProps = { mode: ComposerMode; target: ChatMessage; onCancel: () => void };

export function ComposerContext({ mode, target, onCancel }: ComposerContextProps) {
  const { t } = useHvChatTranslator();
  const name = useHvChatClientStore(({ users, status }) =>
    target.sender_account_id === status.accountId
      ? t('common.you')
      : displayNameOf(users, target.sender_account_id, t('list.unknownPerson')),
  );
  const isEdit = mode.mode === 'edit';
  const Icon = isEdit ? Pencil : Reply;
  return (
    <div className="flex items-center gap-2.5 border-line border-b px-3 py-1.5 text-caption">
      <Icon aria-hidden className="size-4 shrink-0 text-accent-text" />
      <div className="min-w-0 flex-1">
        <b className="block truncate font-semibold">
          {isEdit ? t('composer.editing') : t('composer.replyingTo', { name })}
        </b>
        <span dir="auto" className="block truncate text-muted">
          {target.text ?? t('msg.deleted')}
        </span>
      </div>
      <Button variant="ghost" size="icon-xs" aria-label={t('composer.cancelContext')} onClick={onCancel}>
        <X aria-hidden />
      </Button>
    </div>
  );
}
