// A small light that shows how the link to the hub is doing.
import { type LucideIcon, MonitorSmartphone, Pause, Plug, ShieldX, Sparkles, WifiOff } from 'lucide-react';
import type { HubConnection } from '../../../shared/online/hub-status';
import { cn } from '../controls/class-names';

type OrbLook = {
  /** The two ends of its gradient; none draws a dashed outline. */
  core: readonly [string, string] | null;
  glow?: string;
  motion?: 'spin' | 'breathe' | 'pulse';
  Glyph: LucideIcon;
};

const LOOKS: Record<HubConnection, OrbLook> = {
  unpaired: { core: null, Glyph: Plug },
  connecting: { core: ['#8b5cf6', '#6366f1'], glow: 'rgb(139 92 246 / 0.55)', motion: 'spin', Glyph: Sparkles },
  connected: { core: ['#10b981', '#06b6d4'], glow: 'rgb(16 185 129 / 0.55)', motion: 'breathe', Glyph: Sparkles },
  paused: { core: ['#f59e0b', '#eab308'], Glyph: Pause },
  replaced: { core: ['#fb923c', '#f97316'], glow: 'rgb(249 115 22 / 0.45)', Glyph: MonitorSmartphone },
  revoked: { core: ['#fb7185', '#e11d48'], glow: 'rgb(225 29 72 / 0.45)', Glyph: ShieldX },
  disconnected: { core: ['#94a3b8', '#64748b'], glow: 'rgb(148 163 184 / 0.4)', motion: 'pulse', Glyph: WifiOff },
};

/** It moves when the state is new, and then rests: a glow that never stops has the whole window drawn for ever. */
const GLOW_MOTION = {
  breathe: 'animate-breathe [animation-iteration-count:6]',
  pulse: 'animate-pulse [animation-iteration-count:10]',
  spin: undefined,
} as const;
const RING = 'conic-gradient(transparent 0deg, #a78bfa 140deg, #22d3ee 260deg, transparent 360deg)';
const RING_MASK = 'radial-gradient(closest-side, transparent 86%, black 88%)';

export type HubOrbProps = { connection: HubConnection; size?: number; className?: string };

export function HubOrb({ connection, size = 26, className }: HubOrbProps) {
  const { core, glow, motion, Glyph } = LOOKS[connection];
  return (
    <span
      aria-hidden
      data-connection={connection}
      className={cn('relative inline-flex shrink-0 items-center justify-center', className)}
      style={{ width: size, height: size }}
    >
      {glow && (
        <span
          className={cn('absolute -inset-[3px] rounded-full blur-glow', motion && GLOW_MOTION[motion])}
          style={{ background: glow }}
        />
      )}
      {motion === 'spin' && (
        <span
          className="keep-motion absolute -inset-0.5 animate-spin rounded-full"
          style={{ background: RING, maskImage: RING_MASK }}
        />
      )}
      <span
        className={cn(
          'relative flex size-full items-center justify-center rounded-full',
          core
            ? 'text-white shadow-[inset_0_1px_1px_rgb(255_255_255/0.35),inset_0_-1px_2px_rgb(0_0_0/0.25)]'
            : 'border-[1.5px] border-subtle border-dashed text-muted',
        )}
        style={{ background: core ? `linear-gradient(135deg, ${core[0]}, ${core[1]})` : undefined }}
      >
        <Glyph size={size * 0.48} strokeWidth={2.4} />
      </span>
    </span>
  );
}
