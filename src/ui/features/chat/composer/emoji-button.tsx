// Opens the emoji above the field.
import { Smile } from 'lucide-react';
import { Popover } from 'radix-ui';
import { useRef, useState } from 'react';
import { Button } from '../../../kit/controls/button';
import { useHvChatTranslator } from '../../../texts/chat/chat-translator';
import { POPOVER_CLASS } from '../pieces/point-popover';
import { EmojiGrid } from './emoji-grid';

/** `onClose`: it was closed without a choice. */
export function EmojiButton({ onPick, onClose }: { onPick: (emoji: string) => void; onClose: () => void }) {
  const { t } = useHvChatTranslator();
  const [isOpen, setIsOpen] = useState(false);
  const hasPicked = useRef(false);

  function pick(emoji: string) {
    hasPicked.current = true;
    setIsOpen(false);
    onPick(emoji);
  }

  return (
    <Popover.Root open={isOpen} onOpenChange={setIsOpen}>
      <Popover.Trigger asChild>
        <Button variant="ghost" size="icon" aria-label={t('composer.emoji')}>
          <Smile aria-hidden />
        </Button>
      </Popover.Trigger>
      <Popover.Portal>
        <Popover.Content
          side="top"
          align="start"
          sideOffset={10}
          collisionPadding={12}
          className={POPOVER_CLASS}
          onCloseAutoFocus={(event) => {
            event.preventDefault();
            if (!hasPicked.current) onClose();
            hasPicked.current = false;
          }}
        >
          <EmojiGrid onPick={pick} />
        </Popover.Content>
      </Popover.Portal>
    </Popover.Root>
  );
}
