// How much is new, as a pill beside a name. On an icon stands an `UnreadBadge` instead.
import { unreadCountText } from '../../logic/formatters/short-texts';
import { cn } from '../controls/class-names';

export type CountPillProps = { count: number; isMuted?: boolean; isMention?: boolean; className?: string };

export const CountPill = ({ count, isMuted = false, isMention = false, className }: CountPillProps) =>
  count > 0 && (
    <span
      className={cn(
        'flex h-5 min-w-5 shrink-0 items-center justify-center rounded-full px-1.5 font-semibold text-micro tabular-nums',
        'bg-badge text-white',
        className,
        isMuted && 'bg-pressed text-muted',
      )}
    >
      {isMention && '@'}
      {unreadCountText(count)}
    </span>
  );
