// Picks a reaction: six at once, or one of all.
import { Plus } from 'lucide-react';
import { useState } from 'react';
import { Button } from '../../../kit/controls/button';
import type { MenuRequest } from '../../../kit/controls/context-menu-area';
import { useHvChatTranslator } from '../../../texts/chat/chat-translator';
import { EmojiGrid, QUICK_REACTIONS } from '../composer/emoji-grid';
import { PointPopover } from '../pieces/point-popover';
import type { ChatMessage } from '../store/chat-store';
import { toggleReaction } from '../store/message-changes';

export type ReactionPickerProps = { message: ChatMessage; request: MenuRequest; onClose: () => void };

export function ReactionPicker({ message, request: { x, y, control }, onClose }: ReactionPickerProps) {
  const { t } = useHvChatTranslator();
  const [isExpanded, setIsExpanded] = useState(false);

  function pick(emoji: string) {
    void toggleReaction(message.conversation_id, message, emoji);
    onClose();
  }

  return (
    <PointPopover x={x} y={y} control={control} onClose={onClose}>
      {/* biome-ignore lint/a11y/useSemanticElements: a field set is for forms */}
      <div role="group" aria-label={t('msg.react')} className="flex gap-0.5">
        {QUICK_REACTIONS.map((emoji) => (
          <button
            key={emoji}
            type="button"
            onClick={() => pick(emoji)}
            className="flex size-9 items-center justify-center rounded-full text-[21px] leading-none transition-[scale] hover:scale-115 hover:bg-hover"
          >
            {emoji}
          </button>
        ))}
        <Button
          variant="ghost"
          size="icon"
          className="my-auto"
          aria-label={t('msg.moreEmoji')}
          aria-expanded={isExpanded}
          onClick={() => setIsExpanded(!isExpanded)}
        >
          <Plus aria-hidden />
        </Button>
      </div>
      {isExpanded && (
        <div className="mt-2 border-line border-t pt-2">
          <EmojiGrid onPick={pick} />
        </div>
      )}
    </PointPopover>
  );
}
