// How hard a new password is to guess, as four segments and a word.
import { cn } from '../controls/class-names';

export type PasswordStrengthMeterProps = {
  /** 0 (very weak) to 4 (very strong). */
  score: 0 | 1 | 2 | 3 | 4;
  /** Says the score in words. */
  label: string;
  /** False keeps its place, so that nothing jumps when the first letter is typed. */
  active?: boolean;
  testId?: string;
};

const COLORS = ['bg-danger-mark', 'bg-danger-mark', 'bg-warning-mark', 'bg-success-mark', 'bg-success-mark'] as const;

export const PasswordStrengthMeter = ({ score, label, active = true, testId }: PasswordStrengthMeterProps) => (
  <div
    data-score={score}
    data-active={active}
    data-testid={testId}
    aria-hidden={!active}
    className={cn('flex items-center gap-3', !active && 'invisible')}
  >
    <div className="flex flex-1 gap-1">
      {[0, 1, 2, 3].map((segment) => (
        <span
          key={segment}
          className={cn(
            'h-1 flex-1 rounded-full transition-colors duration-200',
            segment < Math.max(1, score) ? COLORS[score] : 'bg-pressed',
          )}
        />
      ))}
    </div>
    <span className="w-34 text-right text-micro text-muted">{label}</span>
  </div>
);
