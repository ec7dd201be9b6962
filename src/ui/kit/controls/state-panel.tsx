// The panel that stands in the place of a page: what is the matter, and what the user can do about it.
import type { ReactNode } from 'react';
import { cn } from './class-names';

const TILE_TONES = {
  neutral: 'bg-hover text-muted',
  warning: 'bg-warning-soft text-warning',
  danger: 'bg-danger-soft text-danger',
} as const;

export type StatePanelProps = {
  title: ReactNode;
  body?: ReactNode;
  /** Drawn on a tile in the colour of the tone. */
  icon?: ReactNode;
  tone?: keyof typeof TILE_TONES;
  /** Instead of the icon. */
  visual?: ReactNode;
  /** What goes on meanwhile. */
  status?: ReactNode;
  /** The buttons. */
  action?: ReactNode;
  /** Across the full width. */
  details?: ReactNode;
};

export const StatePanel = ({ tone = 'neutral', ...panel }: StatePanelProps) => (
  <div className="h-full overflow-y-auto">
    <div className="mx-auto flex min-h-full max-w-[460px] animate-fade-in flex-col items-center justify-center px-6 py-8 text-center">
      {panel.visual ?? (
        <span className={cn('flex size-14 items-center justify-center rounded-2xl [&_svg]:size-6.5', TILE_TONES[tone])}>
          {panel.icon}
        </span>
      )}
      <div className="mt-5 max-w-full" role="status">
        <h2 className="text-balance font-semibold text-title [overflow-wrap:anywhere]">{panel.title}</h2>
        {panel.body && <p className="mt-1.5 text-body text-muted [overflow-wrap:anywhere]">{panel.body}</p>}
      </div>
      {panel.status && <div className="mt-4 flex max-w-full justify-center">{panel.status}</div>}
      {panel.action && <div className="mt-5 flex flex-wrap items-center justify-center gap-2">{panel.action}</div>}
      {panel.details && <div className="mt-6 w-full text-left">{panel.details}</div>}
    </div>
  </div>
);
