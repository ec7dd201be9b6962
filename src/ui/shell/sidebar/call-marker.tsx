// A ring around the tile of a service in which somebody calls; it pulses until the call is answered.
import { Phone } from 'lucide-react';
import { cn } from '../../kit/controls/class-names';

const GAP = 3;

export type CallMarkerProps = {
  state: 'ringing' | 'active';
  /** Of the tile's corners. */
  radius: number;
  isSmall: boolean;
};

export const CallMarker = ({ state, radius, isSmall }: CallMarkerProps) => (
  <span
    aria-hidden
    data-call={state}
    className="pointer-events-none absolute"
    style={{ inset: -GAP - 1 }} // the tile's own border counts too
  >
    <span
      className={cn(
        'absolute inset-0 border-2 border-success-mark',
        state === 'ringing' ? 'keep-motion animate-pulse' : 'opacity-60',
      )}
      style={{ borderRadius: radius + GAP }}
    />
    <span
      className={cn(
        'absolute -bottom-1 left-1/2 flex -translate-x-1/2 items-center justify-center rounded-full bg-[#059669] text-white outline-2 outline-frame',
        isSmall ? 'size-3' : 'size-3.5',
      )}
    >
      <Phone className="size-[62%]" strokeWidth={2.8} />
    </span>
  </span>
);
