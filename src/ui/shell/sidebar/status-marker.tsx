// The small mark at the corner of a service's tile that tells its state. The colour says it too, for a quick look.
import { ArrowRightLeft, BellOff, Clock, Lock, LogIn, type LucideIcon, Moon, Power } from 'lucide-react';
import { cn } from '../../kit/controls/class-names';
import type { ServiceFacts } from './service-facts';

const QUIET = 'border border-line-strong bg-raised';

const MARKERS = {
  error: { look: 'bg-[#e11d48] text-white', Glyph: null },
  disabled: { look: 'bg-subtle text-frame', Glyph: Power },
  hibernated: { look: 'bg-[#64748b] text-white', Glyph: Moon },
  'signed-out': { look: 'bg-[#b45309] text-white', Glyph: LogIn },
  muted: { look: `${QUIET} text-muted`, Glyph: BellOff },
  transfer: { look: 'bg-[#0e7490] text-white', Glyph: ArrowRightLeft },
  locked: { look: 'bg-[#475569] text-white', Glyph: Lock },
  snoozed: { look: `${QUIET} text-warning`, Glyph: Clock },
} as const satisfies Record<string, { look: string; Glyph: LucideIcon | null }>;
export type StatusMarkerKind = keyof typeof MARKERS;

type MarkerFacts = Pick<ServiceFacts, 'status' | 'isLocked' | 'snoozedUntil'>;

/** There is room for one: what keeps the service from working comes first. */
export function resolveStatusMarker({ status, isLocked, snoozedUntil }: MarkerFacts): StatusMarkerKind | null {
  if (status === 'disabled' || status === 'transfer' || status === 'error') return status;
  if (isLocked) return 'locked';
  if (status === 'hibernated' || status === 'signed-out') return status;
  if (snoozedUntil !== null && status !== 'muted') return 'snoozed';
  return status === 'muted' ? 'muted' : null;
}

export function StatusMarker({ kind, className }: { kind: StatusMarkerKind; className?: string }) {
  const { look, Glyph } = MARKERS[kind];
  return (
    <span
      data-marker={kind}
      className={cn('flex items-center justify-center rounded-full outline-2 outline-frame', look, className)}
    >
      {Glyph ? <Glyph strokeWidth={2.8} className="size-[62%]" /> : <b className="text-[10px] leading-none">!</b>}
    </span>
  );
}
