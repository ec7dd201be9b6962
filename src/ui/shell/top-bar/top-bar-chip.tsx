// A small button in the bar that shows a setting of the service and leads to it.
import type { ReactNode } from 'react';
import { cn } from '../../kit/controls/class-names';
import { TONE_BOX, TONE_TEXT, type Tone } from '../../kit/controls/tone';
import { Tooltip } from '../../kit/controls/tooltip';

export type TopBarChipProps = {
  /** Says in full what the setting does. */
  label: string;
  tone: Tone;
  icon: ReactNode;
  onClick: () => void;
  children?: ReactNode;
  testId?: string;
};

export const TopBarChip = ({ label, tone, icon, onClick, children, testId }: TopBarChipProps) => (
  <Tooltip content={label} sideOffset={6}>
    <button
      type="button"
      aria-label={label}
      data-testid={testId}
      onClick={onClick}
      className={cn(
        'flex h-6 min-w-6 shrink-0 items-center justify-center gap-1 rounded-full border px-1.5 font-medium text-micro',
        'transition-[filter,background-color] duration-150 hover:brightness-110 [&_svg]:size-3.5 [&_svg]:shrink-0',
        TONE_BOX[tone],
        TONE_TEXT[tone],
      )}
    >
      {icon}
      {children}
    </button>
  </Tooltip>
);
