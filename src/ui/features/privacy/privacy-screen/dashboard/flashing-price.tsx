// A price that lights up for a moment when it changes.
import { useEffect, useRef } from 'react';
import { cn } from '../../../../kit/controls/class-names';
import { trendColor } from '../charts/chart-drawing';

function usePriceFlash(value: number) {
  const ref = useRef<HTMLSpanElement>(null);
  // Starts with the first value, so nothing flashes on mount.
  const shown = useRef(value);
  useEffect(() => {
    const before = shown.current;
    // Stored before the comparison, so that the next change is measured from this value.
    shown.current = value;
    if (before === value) return;
    const backgroundColor = [`color-mix(in srgb, ${trendColor(before, value)} 26%, transparent)`, 'transparent'];
    const flash = ref.current?.animate({ backgroundColor }, { duration: 900, easing: 'ease-out' });
    // Ends a flash still running when the next value comes or the element goes, so flashes do not
    // pile up.
    return () => flash?.cancel();
  }, [value]);
  return ref;
}

export const FlashingPrice = ({
  value,
  className,
  children,
}: {
  value: number;
  className: string;
  children: string;
}) => (
  <span ref={usePriceFlash(value)} className={cn('-mx-1 whitespace-nowrap rounded-xs px-1 tabular-nums', className)}>
    {children}
  </span>
);
