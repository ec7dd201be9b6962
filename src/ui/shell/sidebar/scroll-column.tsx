// The part of the sidebar that scrolls. It fades where there is more, and says so where that needs attention.
import { ChevronDown, ChevronUp, CircleAlert } from 'lucide-react';
import { type ReactNode, useState } from 'react';
import { cn } from '../../kit/controls/class-names';
import { Tooltip } from '../../kit/controls/tooltip';
import { prefersReducedMotion } from '../../logic/theme/use-theme';
import { useTranslator } from '../../texts/ui-translator';
import { type ScrollHint, useScrollSurroundings } from './scroll-surroundings';

const FADE = 10;
const FADE_UNDER_HINT = { above: 34, below: 28 } as const;

type Side = keyof typeof FADE_UNDER_HINT;

const TEXTS = {
  above: { unread: 'sidebar.moreAbove', problems: 'sidebar.problemsAbove', label: 'sidebar.moreAboveLabel' },
  below: { unread: 'sidebar.moreBelow', problems: 'sidebar.problemsBelow', label: 'sidebar.moreBelowLabel' },
} as const;

type HintProps = { side: Side; hint: ScrollHint; isTight: boolean; onSelect: () => void };

function HintButton({ side, hint: { unread, problems }, isTight, onSelect }: HintProps) {
  const { t, tp, num } = useTranslator();
  const keys = TEXTS[side];
  const text = [unread > 0 && tp(keys.unread, unread), problems > 0 && tp(keys.problems, problems)]
    .filter(Boolean)
    .join(' · ');
  const Arrow = side === 'above' ? ChevronUp : ChevronDown;
  return (
    <Tooltip content={text} side="right" sideOffset={isTight ? 10 : 6}>
      <button
        type="button"
        tabIndex={-1} // the arrow keys lead to the same services
        aria-label={`${text}. ${t(keys.label)}`}
        data-testid={`scroll-hint-${side}`}
        onClick={onSelect}
        className="flex h-[22px] animate-fade-in items-center gap-0.5 rounded-full border border-line-strong bg-raised px-1.5 font-semibold text-[11px] text-foreground tabular-nums shadow-mid transition-colors hover:bg-surface-hover"
      >
        {!isTight && <Arrow aria-hidden className="-ml-0.5 size-3 text-muted" />}
        {unread > 0 && num(unread)}
        {problems > 0 && unread > 0 && <span className="ml-0.5 size-1.5 rounded-full bg-danger-mark" />}
        {problems > 0 && unread === 0 && (
          <span className="flex items-center gap-0.5 text-danger">
            <CircleAlert aria-hidden className="size-3" />
            {num(problems)}
          </span>
        )}
      </button>
    </Tooltip>
  );
}

const fadeOf = (side: Side, hint: ScrollHint | null, hasMore: boolean) => {
  if (hint) return FADE_UNDER_HINT[side];
  return hasMore ? FADE : 0;
};

type ScrollColumnProps = {
  isTight: boolean;
  children: ReactNode;
  /** Follows the rest, but stays in sight. */
  footer: ReactNode;
};

export function ScrollColumn({ isTight, children, footer }: ScrollColumnProps) {
  const [area, setArea] = useState<HTMLElement | null>(null);
  const { hasAbove, hasBelow, above, below } = useScrollSurroundings(area);
  const top = fadeOf('above', above, hasAbove);
  const bottom = fadeOf('below', below, hasBelow);
  const mask = `linear-gradient(transparent, #000 ${top}px calc(100% - ${bottom}px), transparent)`;

  const show = ({ targetId }: ScrollHint) =>
    area?.querySelector(`[data-service-id="${CSS.escape(targetId)}"]`)?.scrollIntoView({
      block: 'nearest',
      behavior: prefersReducedMotion() ? 'instant' : 'smooth',
    });

  return (
    <div className="relative flex min-h-0 w-full flex-1 flex-col">
      {above && (
        <div className="absolute inset-x-0 top-1 z-1 flex justify-center">
          <HintButton side="above" hint={above} isTight={isTight} onSelect={() => show(above)} />
        </div>
      )}
      <div
        ref={setArea}
        className={cn(
          'no-scrollbar min-h-0 scroll-py-10 overflow-y-auto overflow-x-hidden overscroll-contain',
          !footer && 'flex-1',
        )}
        style={top > 0 || bottom > 0 ? { maskImage: mask } : undefined}
      >
        <div className={cn('flex flex-col items-center py-2')}>{children}</div>
      </div>
      {below && (
        <div className="flex h-7 shrink-0 items-center justify-center">
          <HintButton side="below" hint={below} isTight={isTight} onSelect={() => show(below)} />
        </div>
      )}
      {footer && <div className={cn('flex shrink-0 justify-center pb-2', !below && '-mt-2')}>{footer}</div>}
    </div>
  );
}
