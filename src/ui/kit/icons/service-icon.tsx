// The icon of a service. Purely visual: its name always stands beside it or on the control around it.
import { memo } from 'react';
import { resolveServiceIconLook } from '../../logic/model/service-icon-look';
import { useResolvedTheme } from '../../logic/theme/use-theme';
import { useCatalogEntry } from '../../state/store/use-catalog-entry';
import { cn } from '../controls/class-names';

/**
 * Draws a service either as a letter on a coloured box or as an image. The caller gives only what
 * belongs to the service; theme and catalog entry are read by hooks inside, and
 * resolveServiceIconLook picks the look from all of these.
 */
export type ServiceIconProps = {
  type: string;
  name: string;
  /** The user's own picture for this service. */
  icon?: string | null;
  size?: number;
  className?: string;
};

export const ServiceIcon = memo(function ServiceIcon({ type, name, icon, size, className }: ServiceIconProps) {
  const theme = useResolvedTheme();
  const entry = useCatalogEntry(type);
  const look = resolveServiceIconLook({ type, name, icon, entry, theme });
  // Without a size both stay undefined, so no inline width or height is written and className has
  // to give the measure.
  const box = { width: size, height: size };

  // The letter grows with the box: size 36 gives a font of 21.6px.
  if (look.kind === 'letter') {
    return (
      <span
        aria-hidden
        className={cn(
          'inline-flex shrink-0 items-center justify-center rounded-[28%] font-semibold text-white',
          className,
        )}
        style={{ ...box, background: look.color, fontSize: size ? size * 0.6 : '0.6em', lineHeight: 1 }}
      >
        {look.letter}
      </span>
    );
  }
  return (
    <img
      src={look.src}
      alt=""
      aria-hidden
      draggable={false}
      className={cn('shrink-0 object-contain', look.kind === 'own' && 'rounded-[22%]', className)}
      style={box}
    />
  );
});
