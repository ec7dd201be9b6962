// A count, or a dot where the count does not matter.
import { unreadCountText } from '../../logic/formatters/short-texts';
import { cn } from '../controls/class-names';

/**
 * Draws unread messages as a pill with text or as a bare dot, both of which turn to a quieter
 * colour when muted.
 */
type Look = { isMuted?: boolean; isSmall?: boolean; className?: string };

/** Pops in again whenever its text changes. */
export function UnreadBadge({ count, isMuted = false, isSmall = false, className }: Look & { count: number }) {
  const text = unreadCountText(count);
  // Whether a count is shown at all is decided by unreadCountText: an empty text draws nothing.
  if (!text) return null;
  // A changed key makes React mount a new span, which restarts its CSS animation; counts that give
  // the same text keep the old one.
  return (
    <span
      key={text}
      data-testid="unread-count"
      className={cn(
        'unread-badge pointer-events-none flex items-center justify-center rounded-full px-1 font-semibold tabular-nums outline-2 outline-frame',
        isSmall ? 'h-4 min-w-4 text-[9.5px]' : 'h-[18px] min-w-[18px] text-[10.5px]',
        isMuted ? 'bg-[#64748b] text-white' : 'bg-badge text-white',
        className,
      )}
    >
      {text}
    </span>
  );
}

export const UnreadDot = ({ isMuted = false, className }: Look) => (
  <span
    data-testid="unread-dot"
    className={cn(
      'pointer-events-none size-2.5 rounded-full outline-2 outline-frame',
      isMuted ? 'bg-subtle' : 'bg-badge',
      className,
    )}
  />
);
