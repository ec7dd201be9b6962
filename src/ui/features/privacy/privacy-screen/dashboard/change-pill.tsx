// The change of a day, in the colour of its direction.
import { TrendingDown, TrendingUp } from 'lucide-react';
import { cn } from '../../../../kit/controls/class-names';
import { changeDirection, directionClass, formatChange } from '../format/market-format';
import { usePrivacyScreenTranslator } from '../privacy-screen-translator';

/**
 * The keys must cover the directions that changeDirection can return, plus the flat used when it
 * returns none.
 */
const TINTS = { up: 'bg-success/12', down: 'bg-danger/12', flat: 'bg-foreground/7' } as const;

/**
 * Kept apart from the component so that the same look can be put on other elements.
 */
export const pillClass = (percent: number | null) =>
  cn(
    'inline-flex shrink-0 items-center gap-1 whitespace-nowrap rounded-sm px-1.5 py-px font-medium text-micro tabular-nums',
    directionClass(percent),
    TINTS[changeDirection(percent) ?? 'flat'],
  );

export function ChangePill({ percent, isLarge = false }: { percent: number | null; isLarge?: boolean }) {
  const { t, locale } = usePrivacyScreenTranslator();
  // An unknown change looks like no change: neutral tint and no icon.
  const direction = changeDirection(percent) ?? 'flat';
  // Colour and arrow say nothing to a screen reader, so a hidden text names the direction. Its
  // value stays empty because the number follows right after it.
  const Icon = { up: TrendingUp, down: TrendingDown, flat: null }[direction];
  return (
    <span className={cn(pillClass(percent), 'relative', isLarge && 'px-2 py-1 text-body-sm')}>
      {Icon && <Icon aria-hidden className={isLarge ? 'size-4' : 'size-3'} />}
      <span className="sr-only">{t(`market.${direction}`, { value: '' })}</span>
      {formatChange(percent, locale)}
    </span>
  );
}
