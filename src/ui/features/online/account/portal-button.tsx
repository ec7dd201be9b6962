// Opens a page of the portal in the browser. On a slow network that takes seconds, and a second click would open another.
import type { LucideIcon } from 'lucide-react';
import type { ReactNode } from 'react';
import type { PortalTarget } from '../../../../shared/online/account-contract';
import { Button, type ButtonSize } from '../../../kit/controls/button';
import { Spinner } from '../../../kit/controls/spinner';
import { useRunning } from '../../../kit/controls/use-running';
import { openAccountPortal } from './account-actions';

export type PortalButtonProps = { page: PortalTarget; size?: ButtonSize; icon?: LucideIcon; children: ReactNode };

export function PortalButton({ page, size = 'sm', icon: Icon, children }: PortalButtonProps) {
  const [running, run] = useRunning<'open'>();
  return (
    <Button size={size} disabled={running !== null} onClick={() => void run('open', () => openAccountPortal(page))}>
      {running ? <Spinner /> : Icon && <Icon aria-hidden />}
      {children}
    </Button>
  );
}
