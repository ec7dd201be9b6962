// A service's icon on a tile of its own.
import { withAlpha } from '../../logic/formatters/color';
import { cn } from '../controls/class-names';
import { ServiceIcon, type ServiceIconProps } from './service-icon';

export type ServiceIconTileProps = ServiceIconProps & {
  /** A colour that shines below the tile. */
  glow?: string;
};

export function ServiceIconTile({ size = 36, glow, className, ...icon }: ServiceIconTileProps) {
  return (
    <span
      className={cn(
        'inline-flex shrink-0 items-center justify-center rounded-[30%] border border-line bg-raised shadow-low',
        className,
      )}
      style={{
        width: size,
        height: size,
        boxShadow: glow && `0 ${size * 0.2}px ${size * 0.6}px ${-size * 0.15}px ${withAlpha(glow, 0.5)}`,
      }}
    >
      <ServiceIcon {...icon} size={Math.round(size * 0.58)} />
    </span>
  );
}
