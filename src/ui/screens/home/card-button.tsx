// A card that opens what it shows, with a light in its colour under the pointer.
import { type ReactNode, useId } from 'react';
import { cn } from '../../kit/controls/class-names';
import { withAlpha } from '../../logic/formatters/color';
import { CARD_CLASS } from './home-blocks';

/**
 * Wraps a whole card in one button and lights a corner in the given colour while the pointer is
 * over it. The label names the button and the content describes it. The light is hidden from
 * screen readers and lies behind the content, which is positioned and comes later.
 */
type CardButtonProps = { label: string; color: string; onClick: () => void; children: ReactNode };

export function CardButton({ label, color, onClick, children }: CardButtonProps) {
  // An aria-label replaces the content as the button's name, so the content is tied back in as its
  // description.
  const contentId = useId();
  return (
    <button
      type="button"
      aria-label={label}
      aria-describedby={contentId}
      onClick={onClick}
      className={cn(
        CARD_CLASS,
        'group relative flex w-full flex-col overflow-hidden text-left transition-[border-color,background-color,translate] duration-200 hover:border-line-strong hover:bg-surface-hover active:translate-y-px',
      )}
    >
      <span
        aria-hidden
        className="absolute -top-16 -right-16 size-40 rounded-full opacity-0 transition-opacity duration-300 group-hover:opacity-100"
        style={{ background: `radial-gradient(closest-side, ${withAlpha(color, 0.28)}, transparent)` }}
      />
      <span id={contentId} className="relative flex flex-1 flex-col justify-center">
        {children}
      </span>
    </button>
  );
}
