// One transfer in a list of the settings.
import { ArrowDownToLine, ArrowUpFromLine } from 'lucide-react';
import type { ReactNode } from 'react';
import type { TransferDirection } from '../../../../../shared/online/transfer-status';
import { cn } from '../../../../kit/controls/class-names';
import { TONE_BOX, TONE_TEXT, type Tone } from '../../../../kit/controls/tone';

/**
 * Shows two names at most and counts the rest: A and B give "A, B", while A, B, C and D give "A, B
 * +2". An empty list gives an empty string.
 */
export const shortNameList = (names: readonly string[]) =>
  names.slice(0, 2).join(', ') + (names.length > 2 ? ` +${names.length - 2}` : '');

/**
 * The icon is hidden from screen readers, so the direction also has to be told in the text of the
 * row.
 */
export function DirectionMark({ direction, tone }: { direction: TransferDirection; tone: Tone }) {
  const Icon = direction === 'incoming' ? ArrowDownToLine : ArrowUpFromLine;
  return (
    <span
      className={cn(
        'flex size-8 shrink-0 items-center justify-center rounded-lg border',
        TONE_BOX[tone],
        TONE_TEXT[tone],
      )}
    >
      <Icon aria-hidden className="size-4" />
    </span>
  );
}

type TransferRowProps = { mark: ReactNode; title: ReactNode; children: ReactNode; trailing: ReactNode };

/**
 * `min-w-0` lets the middle column shrink below the width of its text, without which the title
 * would not be cut off. When space runs out, the wrap moves the trailing part to a line of its
 * own.
 */
export const TransferRow = ({ mark, title, children, trailing }: TransferRowProps) => (
  <div className="flex flex-wrap items-center gap-3 px-4 py-3">
    {mark}
    <div className="flex min-w-0 flex-1 basis-48 flex-col gap-1 text-caption text-muted">
      <p className="truncate font-medium text-body-sm text-foreground">{title}</p>
      {children}
    </div>
    <div className="flex items-center gap-2">{trailing}</div>
  </div>
);
