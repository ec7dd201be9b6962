// One of two ways to go on, side by side.
import type { LucideIcon } from 'lucide-react';
import type { ReactNode } from 'react';
import { SettingsSubsectionHead } from '../../../kit/settings-widgets/settings-section';

/**
 * Draws a framed card with an icon, a heading and the caller's controls below. It fills the height
 * it is given, and the automatic top margin pushes the controls to the bottom, so they line up in
 * neighbouring cards of equal height even when one text is longer.
 */
type ActionCardProps = { Icon: LucideIcon; title: string; body: string; info?: string; children: ReactNode };

export const ActionCard = ({ Icon, title, body, info, children }: ActionCardProps) => (
  <div className="flex h-full flex-col rounded-lg border border-line bg-surface p-4 shadow-low">
    <span className="mb-3 flex size-9 items-center justify-center rounded-lg bg-accent-soft text-accent-text">
      <Icon aria-hidden className="size-4.5" />
    </span>
    <SettingsSubsectionHead title={title} description={body} info={info} />
    <div className="mt-auto pt-2">{children}</div>
  </div>
);
