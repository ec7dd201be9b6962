// What a message answers. Pressing it shows the original.
import { useHvChatTranslator } from '../../../texts/chat/chat-translator';
import { displayNameOf } from '../format/chat-names';
import { type ChatMessage, useHvChatClientStore } from '../store/chat-store';

export type MessageQuoteProps = {
  /** Undefined while the original is not loaded. */
  target: ChatMessage | undefined;
  onJump: (target: ChatMessage) => void;
  tabIndex: number;
};

export function MessageQuote({ target, onJump, tabIndex }: MessageQuoteProps) {
  const { t } = useHvChatTranslator();
  const name = useHvChatClientStore(({ users, status }) => {
    if (!target) return t('msg.quoteUnknown');
    if (target.sender_account_id === status.accountId) return t('common.you');
    return displayNameOf(users, target.sender_account_id, t('list.unknownPerson'));
  });
  const text = () => {
    if (!target) return t('msg.quoteNotLoaded');
    return target.kind === 'deleted' ? t('msg.deleted') : (target.text ?? t('msg.undecryptable'));
  };
  return (
    <button
      type="button"
      data-part="quote"
      disabled={!target}
      tabIndex={tabIndex}
      onClick={(event) => {
        event.stopPropagation();
        if (target) onJump(target);
      }}
      className="mb-1 block h-10 w-full rounded-sm border-accent border-l-2 bg-hover px-2 py-0.5 text-left text-caption leading-[18px]"
    >
      <b className="block truncate font-semibold">
        <bdi>{name}</bdi>
      </b>
      <span dir="auto" className="block truncate text-muted">
        {text()}
      </span>
    </button>
  );
}
