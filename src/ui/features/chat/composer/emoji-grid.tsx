// The emoji that can be picked, in rows of eight. The arrow keys go through them.
import type { KeyboardEvent } from 'react';
import { useHvChatTranslator } from '../../../texts/chat/chat-translator';

const COLUMNS = 8;

export const EMOJI_PICKS = [
  ...['👍', '❤️', '😂', '😮', '😢', '🙏', '🔥', '🎉'],
  ...['👏', '😊', '😁', '🤣', '😅', '😉', '😍', '🥰'],
  ...['😘', '😎', '🤔', '🙂', '😴', '😭', '😡', '🤝'],
  ...['👌', '🙌', '💪', '✨', '⭐', '💯', '✅', '❌'],
  ...['⚠️', '👀', '💡', '📌', '📦', '🚚', '💰', '🛒'],
  ...['☕', '🍚', '🎂', '🌙', '☀️', '🌧️', '🇮🇩', '🤲'],
];
export const QUICK_REACTIONS = EMOJI_PICKS.slice(0, 6);

const STEPS: Readonly<Record<string, number>> = {
  ArrowRight: 1,
  ArrowLeft: -1,
  ArrowDown: COLUMNS,
  ArrowUp: -COLUMNS,
};

export function EmojiGrid({ onPick }: { onPick: (emoji: string) => void }) {
  const { t } = useHvChatTranslator();

  function move(event: KeyboardEvent<HTMLElement>) {
    const buttons = [...event.currentTarget.querySelectorAll('button')];
    const at = buttons.indexOf(document.activeElement as HTMLButtonElement);
    const step = STEPS[event.key];
    if (at < 0 || step === undefined) return;
    event.preventDefault();
    buttons[Math.min(buttons.length - 1, Math.max(0, at + step))]?.focus();
  }

  return (
    // biome-ignore lint/a11y/useSemanticElements: a field set is for forms
    <div role="group" aria-label={t('composer.emoji')} onKeyDown={move} className="grid grid-cols-8 gap-0.5">
      {EMOJI_PICKS.map((emoji, at) => (
        <button
          key={emoji}
          type="button"
          tabIndex={at === 0 ? 0 : -1}
          onClick={() => onPick(emoji)}
          className="flex size-8 items-center justify-center rounded-sm text-[19px] leading-none hover:bg-hover"
        >
          {emoji}
        </button>
      ))}
    </div>
  );
}
