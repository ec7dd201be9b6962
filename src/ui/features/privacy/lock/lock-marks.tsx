// The small pictures of the lock screens.
import { Lock, type LucideIcon } from 'lucide-react';
import type { ReactNode } from 'react';
import { cn } from '../../../kit/controls/class-names';
import { LogoMark } from '../../../kit/icons/brand-mark';

/**
 * The size only chooses the badge: 56 gets the larger one, 36 the smaller. The picture inside
 * needs the same size from the caller. All of it is hidden from screen readers, so nearby text
 * must carry the meaning.
 */
export const WithLockCircle = ({ size, children }: { size: number; children: ReactNode }) => (
  <div aria-hidden className="relative flex shrink-0">
    {children}
    <span
      className={cn(
        'absolute -right-1.5 -bottom-1 grid place-items-center rounded-full bg-[#334155] text-white ring-2 ring-canvas',
        size >= 48 ? 'size-5.5' : 'size-4',
      )}
    >
      <Lock className="size-[55%]" strokeWidth={2.6} />
    </span>
  </div>
);

export const LockedLogo = ({ size }: { size: number }) => (
  <WithLockCircle size={size}>
    <LogoMark size={size} animation="intro" />
  </WithLockCircle>
);

/**
 * The icon is hidden from screen readers because the text says the same.
 */
export const FooterLine = ({ Icon, children }: { Icon: LucideIcon; children: ReactNode }) => (
  <p className="flex items-center gap-1.5">
    <Icon aria-hidden className="size-3.5 shrink-0" />
    {children}
  </p>
);
