// The sign of live view, with a dot: green while somebody watches, amber while the PIN is awaited.
import { MonitorSmartphone } from 'lucide-react';
import { StatusDot } from '../../../../kit/settings-widgets/status-dot';

export const LiveMark = ({ isActive }: { isActive: boolean }) => (
  <span className="relative flex shrink-0 text-accent-text">
    <MonitorSmartphone aria-hidden className="size-4" />
    <span className="absolute -top-1 -right-1 flex">
      <StatusDot tone={isActive ? 'success' : 'warning'} pulse={isActive} />
    </span>
  </span>
);
