// A small pill that says how something is doing.
import type { ReactNode } from 'react';
import type { ActivityStatus } from '../../../shared/assistant/activity-entry';
import type { HubConnection } from '../../../shared/online/hub-status';
import { cn } from '../controls/class-names';

/**
 * Colours a pill by its tone. This table is the one source of tones: BadgeTone is taken from its
 * keys, and the two maps below turn activity and hub states into tones that a caller can hand to
 * StatusBadge.
 */
const TONES = {
  neutral: 'bg-pressed text-muted',
  accent: 'bg-accent-soft text-accent-text',
  success: 'bg-success-soft text-success',
  warning: 'bg-warning-soft text-warning',
  danger: 'bg-danger-soft text-danger',
  info: 'bg-info-soft text-info',
} as const;
export type BadgeTone = keyof typeof TONES;

/**
 * Record demands a tone for each status, so a status added to ActivityStatus does not compile
 * until it is listed here.
 */
export const ACTIVITY_STATUS_TONES: Record<ActivityStatus, BadgeTone> = {
  received: 'neutral',
  running: 'accent',
  succeeded: 'success',
  failed: 'danger',
  rejected: 'warning',
};

/**
 * Paused, disconnected and replaced look alike; only revoked is shown as danger.
 */
export const hubConnectionTone: Record<HubConnection, BadgeTone> = {
  unpaired: 'neutral',
  connecting: 'accent',
  connected: 'success',
  paused: 'warning',
  disconnected: 'warning',
  replaced: 'warning',
  revoked: 'danger',
};

export type StatusBadgeProps = { tone?: BadgeTone; children: ReactNode; className?: string; testId?: string };

export const StatusBadge = ({ tone = 'neutral', children, className, testId }: StatusBadgeProps) => (
  <span
    data-tone={tone}
    data-testid={testId}
    className={cn(
      'inline-flex shrink-0 items-center gap-1 whitespace-nowrap rounded-full px-2 py-0.5 font-medium text-micro [&_svg]:size-3',
      TONES[tone],
      className,
    )}
  >
    {children}
  </span>
);
