// The picture of a command: its service, or else its type, with its status on the corner.
import { Ban, CircleCheck, CircleX, Clock, LoaderCircle } from 'lucide-react';
import type { ActivityEntry, ActivityStatus } from '../../../shared/assistant/activity-entry';
import { useAppStore } from '../../state/store/app-store';
import { cn } from '../controls/class-names';
import { activityTypeIcon } from '../icons/activity-type-icons';
import { ServiceIconTile } from '../icons/service-icon-tile';

const STATUS_LOOKS = {
  received: [Clock, 'text-muted'],
  running: [LoaderCircle, 'animate-spin text-accent-text'],
  succeeded: [CircleCheck, 'text-success-mark'],
  failed: [CircleX, 'text-danger-mark'],
  rejected: [Ban, 'text-warning-mark'],
} as const;

function ActivityStatusIcon({ status }: { status: ActivityStatus }) {
  const [Icon, look] = STATUS_LOOKS[status];
  return <Icon className={cn('absolute -right-1 -bottom-1 size-4 rounded-full bg-surface p-px', look)} />;
}

export function ActivityTile({ entry, size }: { entry: ActivityEntry; size: number }) {
  const service = useAppStore(({ services }) => services.find(({ id }) => id === entry.serviceId));
  const TypeIcon = activityTypeIcon(entry.type);
  return (
    <span aria-hidden className="relative flex shrink-0" style={{ width: size, height: size }}>
      {service ? (
        <ServiceIconTile type={service.type} name={service.name} icon={service.iconDataUrl} size={size} />
      ) : (
        <span className="flex size-full items-center justify-center rounded-[30%] border border-line bg-sunken text-muted">
          <TypeIcon className="size-4" />
        </span>
      )}
      <ActivityStatusIcon status={entry.status} />
    </span>
  );
}
