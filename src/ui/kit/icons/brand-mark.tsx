// The brand's mark, on its dark tile or alone.
import type { CSSProperties } from 'react';
import {
  DOT_FILL,
  MARK_BANDS,
  MARK_DOT_Y,
  MARK_MOTION,
  MARK_RIBBON,
  type MarkDetail,
  markDetailForSize,
  RIBBON_STOPS,
  RIBBON_VECTOR,
  TILE,
} from '../../../shared/app/brand-shapes';
import { cn } from '../controls/class-names';
import { useUniqueSvgId } from '../controls/unique-svg-id';
import { useMarkEpoch } from './mark-clock';
import './brand-mark.css';

export type LogoMarkProps = {
  size?: number;
  /** "tile" looks the same everywhere, "mark" follows the theme. */
  variant?: 'tile' | 'mark';
  animation?: 'none' | 'intro' | 'typing';
  detail?: MarkDetail;
  /** Without it the mark is decoration. */
  label?: string;
  className?: string;
};

/** For the style sheet, which holds the movements. */
function motionVariables(phaseMs: number, dots: number): CSSProperties {
  const { popDelayMs, popStaggerMs, popMs } = MARK_MOTION;
  const typeDelayMs = popDelayMs + Math.max(0, dots - 1) * popStaggerMs + popMs;
  return {
    '--mark-draw-delay': `${MARK_MOTION.drawDelayMs - phaseMs}ms`,
    '--mark-draw': `${MARK_MOTION.drawMs}ms`,
    '--mark-draw-ease': MARK_MOTION.drawEase,
    '--mark-pop-delay': `${popDelayMs - phaseMs}ms`,
    '--mark-pop': `${popMs}ms`,
    '--mark-pop-stagger': `${popStaggerMs}ms`,
    '--mark-pop-ease': MARK_MOTION.popEase,
    '--mark-type-delay': `${typeDelayMs - phaseMs}ms`,
    '--mark-type': `${MARK_MOTION.typePeriodMs}ms`,
    '--mark-type-stagger': `${MARK_MOTION.typeStaggerMs}ms`,
    '--mark-type-lift': `${-MARK_MOTION.typeLift}px`,
  } as CSSProperties;
}

export function LogoMark({
  size,
  variant = 'tile',
  animation = 'none',
  detail = size === undefined ? 'l' : markDetailForSize(size),
  label,
  className,
}: LogoMarkProps) {
  const id = useUniqueSvgId();
  const phaseMs = useMarkEpoch(animation !== 'none');
  const { stroke, dotRadius, dots } = MARK_BANDS[detail];
  const isTile = variant === 'tile';
  const paint = ({ onDark, onLight }: { onDark: string; onLight: string }) =>
    isTile ? onDark : `light-dark(${onLight}, ${onDark})`;

  return (
    <svg
      viewBox="0 0 100 100"
      role={label ? 'img' : undefined}
      aria-label={label}
      aria-hidden={!label}
      data-animation={animation}
      className={cn('hv-mark size-8 shrink-0', className)}
      style={{ ...(size && { width: size, height: size }), ...motionVariables(phaseMs, dots.length) }}
    >
      <defs>
        <linearGradient id={`${id}-ribbon`} {...RIBBON_VECTOR}>
          {RIBBON_STOPS.map((stop) => (
            <stop key={stop.at} offset={stop.at} style={{ stopColor: paint(stop) }} />
          ))}
        </linearGradient>
        <linearGradient id={`${id}-tile`} x1="0" y1="0" x2="1" y2="1">
          <stop offset="0" stopColor={TILE.gradient[0]} />
          <stop offset="1" stopColor={TILE.gradient[1]} />
        </linearGradient>
        <radialGradient id={`${id}-light`} cx="0.28" cy="0.18" r="0.75">
          <stop offset="0" stopColor={TILE.highlight.color} stopOpacity={TILE.highlight.opacity} />
          <stop offset="1" stopColor={TILE.highlight.color} stopOpacity="0" />
        </radialGradient>
      </defs>
      {isTile && <rect width="100" height="100" rx={TILE.radius} fill={`url(#${id}-tile)`} />}
      {isTile && detail === 'l' && (
        <>
          <rect width="100" height="100" rx={TILE.radius} fill={`url(#${id}-light)`} />
          <rect
            x={TILE.rim.width / 2}
            y={TILE.rim.width / 2}
            width={100 - TILE.rim.width}
            height={100 - TILE.rim.width}
            rx={TILE.radius - TILE.rim.width / 2}
            fill="none"
            stroke={TILE.rim.color}
            strokeOpacity={TILE.rim.opacity}
            strokeWidth={TILE.rim.width}
          />
        </>
      )}
      <path
        d={MARK_RIBBON}
        pathLength="100"
        fill="none"
        stroke={`url(#${id}-ribbon)`}
        strokeWidth={stroke}
        strokeLinecap="round"
        strokeLinejoin="round"
        className="hv-mark-ribbon"
      />
      {dots.map((x, index) => (
        <g key={x} className="hv-mark-dot" style={{ '--dot': index } as CSSProperties}>
          <circle cx={x} cy={MARK_DOT_Y} r={dotRadius} style={{ fill: paint(DOT_FILL) }} />
        </g>
      ))}
    </svg>
  );
}
