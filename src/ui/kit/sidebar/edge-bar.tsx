// The short bar at the window's edge beside a tile: long for what is open, a stub for what has something new.
import { cn } from '../controls/class-names';

const STUB_HEIGHT = 8;

/** `item` is the height of the tile, which begins where the bar's parent begins. */
export function EdgeBar({ item, isOpen }: { item: number; isOpen: boolean }) {
  const height = isOpen ? Math.round(0.64 * item) : STUB_HEIGHT;
  return (
    <span
      aria-hidden
      className={cn(
        'pointer-events-none absolute left-0 w-[3.5px] rounded-r-full transition-[height,top] duration-200 ease-out',
        isOpen ? 'bg-accent' : 'bg-muted',
      )}
      style={{ height, top: (item - height) / 2 }}
    />
  );
}
