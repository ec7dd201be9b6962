// A large icon of a service whose page is away, with a badge that says why.
import type { ReactNode } from 'react';
import type { ServiceInstance } from '../../../shared/services/service';
import { withAlpha } from '../../logic/formatters/color';
import { ServiceIconTile } from './service-icon-tile';

export type ServiceVisualProps = {
  service: ServiceInstance;
  badge: ReactNode;
  badgeColor: string;
  /** The colour of a soft light behind it. */
  glow?: string;
};

export const ServiceVisual = ({ service, badge, badgeColor, glow }: ServiceVisualProps) => (
  <span aria-hidden className="relative inline-flex">
    {glow && (
      <span
        className="absolute top-1/2 left-1/2 size-50 -translate-1/2 rounded-full"
        style={{ background: `radial-gradient(closest-side, ${withAlpha(glow, 0.22)}, transparent)` }}
      />
    )}
    <ServiceIconTile
      type={service.type}
      name={service.name}
      icon={service.iconDataUrl}
      size={72}
      className="relative opacity-60 grayscale"
    />
    <span
      className="absolute -right-2 -bottom-2 flex size-7 items-center justify-center rounded-full text-white ring-4 ring-canvas [&_svg]:size-3.5"
      style={{ background: badgeColor }}
    >
      {badge}
    </span>
  </span>
);
