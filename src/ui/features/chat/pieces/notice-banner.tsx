// A notice above a list of messages or conversations.
import { ShieldAlert } from 'lucide-react';
import type { ReactNode } from 'react';
import { cn } from '../../../kit/controls/class-names';
import { TONE_BOX, TONE_TEXT } from '../../../kit/controls/tone';

/**
 * Draws a strip with an icon, an optional title, a text and optional actions, coloured by its
 * tone.
 */
export type NoticeBannerProps = {
  tone: 'danger' | 'warning';
  title?: ReactNode;
  children: ReactNode;
  actions?: ReactNode;
  className?: string;
};

/**
 * The tone also sets the role: screen readers speak an alert at once, while a status waits for a
 * pause. Classes of the caller come last, after those of the tone.
 */
export const NoticeBanner = ({ tone, title, children, actions, className }: NoticeBannerProps) => (
  <div
    role={tone === 'danger' ? 'alert' : 'status'}
    className={cn('flex items-start gap-2.5 border-b px-4 py-2.5 text-body-sm', TONE_BOX[tone], className)}
  >
    <ShieldAlert aria-hidden className={cn('mt-0.5 size-4 shrink-0', TONE_TEXT[tone])} />
    <div className="min-w-0 flex-1">
      {title && <p className="font-semibold">{title}</p>}
      <p className="text-muted">{children}</p>
      {actions && <div className="mt-2 flex flex-wrap gap-2">{actions}</div>}
    </div>
  </div>
);
