// The initials of an account at the corner of its icon. The name beside or on the icon says the same in words.
import { cn } from '../../kit/controls/class-names';
import { useAppStore } from '../../state/store/app-store';
import { selectAccountInitials } from './account-initials';

export type AccountInitialsBadgeProps = {
  serviceId: string;
  size?: 'sm' | 'md';
  /** What it lies on. */
  ring?: 'frame' | 'canvas';
  className?: string;
  testId?: string;
};

export function AccountInitialsBadge({
  serviceId,
  size = 'md',
  ring = 'frame',
  className,
  testId = 'account-initials',
}: AccountInitialsBadgeProps) {
  const initials = useAppStore((state) => selectAccountInitials(state, serviceId));
  if (!initials) return null;
  return (
    <span
      aria-hidden
      data-testid={testId}
      className={cn(
        'pointer-events-none absolute -right-[3px] -bottom-[3px] flex items-center justify-center rounded-xs px-0.5 font-bold leading-none ring-2',
        size === 'sm' ? 'h-3 min-w-3 text-[7px]' : 'h-[13px] min-w-[13px] text-[7.5px]',
        ring === 'frame' ? 'ring-frame' : 'ring-canvas',
        className,
      )}
      style={{ background: initials.color, color: initials.ink }}
    >
      {initials.text}
    </span>
  );
}
