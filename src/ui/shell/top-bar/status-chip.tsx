// The mark of a state in which the service needs something, or is away.
import { ArrowLeftRight, CircleAlert, LockKeyhole, type LucideIcon, Moon, Power, UserRound } from 'lucide-react';
import { StatusBadge } from '../../kit/icons/status-badge';
import { serviceStatusLabel } from '../../logic/model/service-status';
import { useAppStore } from '../../state/store/app-store';
import { useTranslator } from '../../texts/ui-translator';
import { TOPBAR_STATUS_STYLES, type TopBarStatus } from './active-service';

const ICONS: Record<TopBarStatus, LucideIcon> = {
  hibernated: Moon,
  error: CircleAlert,
  disabled: Power,
  'signed-out': UserRound,
  transfer: ArrowLeftRight,
  'service-locked': LockKeyhole,
};

export function StatusChip({ serviceId, status }: { serviceId: string; status: TopBarStatus }) {
  const translator = useTranslator();
  const label = useAppStore(({ states }) =>
    status === 'service-locked'
      ? translator.t('status.serviceLocked')
      : serviceStatusLabel(translator, status, states[serviceId]),
  );
  const Icon = ICONS[status];
  return (
    <StatusBadge tone={TOPBAR_STATUS_STYLES[status]} testId="status-chip">
      <Icon aria-hidden />
      <span className="@max-[860px]:sr-only">{label}</span>
    </StatusBadge>
  );
}
