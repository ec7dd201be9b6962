// A box inside a screen or dialog that explains, warns or reports.
import type { ReactNode } from 'react';
import { cn } from './class-names';
import { TONE_BOX, TONE_ICON, TONE_TEXT, type Tone } from './tone';

export type CalloutProps = {
  tone?: Exclude<Tone, 'accent'>;
  icon?: ReactNode;
  title?: ReactNode;
  children?: ReactNode;
  action?: ReactNode;
  /** It appears while the screen is open, so screen readers should say it. */
  live?: boolean;
  testId?: string;
  className?: string;
};

export function Callout({ tone = 'info', icon, title, children, action, live, testId, className }: CalloutProps) {
  const Icon = TONE_ICON[tone];
  const isUrgent = tone === 'danger' || tone === 'warning';
  return (
    <div
      role={live ? (isUrgent ? 'alert' : 'status') : undefined}
      data-tone={tone}
      data-testid={testId}
      className={cn('flex gap-3 rounded-lg border px-3.5 py-3 text-body-sm', TONE_BOX[tone], className)}
    >
      <span className={cn('mt-px shrink-0 [&_svg]:size-4', TONE_TEXT[tone])}>{icon ?? <Icon aria-hidden />}</span>
      <div className="min-w-0 flex-1">
        {title && (
          <p className={cn('font-semibold', tone === 'neutral' ? 'text-foreground' : TONE_TEXT[tone])}>{title}</p>
        )}
        {children && <div className="text-muted">{children}</div>}
        {action && <div className="mt-2.5 flex flex-wrap gap-2">{action}</div>}
      </div>
    </div>
  );
}
