// One service, and what it may use.
import { Camera, Mic } from 'lucide-react';
import type { ListedMediaPermission } from '../../../../../../shared/services/media-permission';
import { Button } from '../../../../../kit/controls/button';
import { Spinner } from '../../../../../kit/controls/spinner';
import { ServiceIconTile } from '../../../../../kit/icons/service-icon-tile';
import { StatusBadge } from '../../../../../kit/icons/status-badge';
import { StatusDot } from '../../../../../kit/settings-widgets/status-dot';
import { useAppStore } from '../../../../../state/store/app-store';
import { formatDate } from '../../../../../texts/time-format';
import { useCallsTranslator } from '../../calls-translator';
import type { Revoke } from './media-permissions';

const KINDS = [
  { kind: 'audio', Icon: Mic, name: 'permissions.mic', inText: 'permissions.kindMic' },
  { kind: 'video', Icon: Camera, name: 'permissions.camera', inText: 'permissions.kindCamera' },
] as const;

export type MediaPermissionRowProps = {
  entry: ListedMediaPermission;
  revoking: Revoke | null;
  onRevoke: (entry: ListedMediaPermission, kind: 'audio' | 'video') => void;
};

export function MediaPermissionRow({ entry, revoking, onRevoke }: MediaPermissionRowProps) {
  const { t, lang } = useCallsTranslator();
  const { instanceId, serviceType, serviceName, grantedAt, inUse } = entry;
  const icon = useAppStore(({ services }) => services.find(({ id }) => id === instanceId)?.iconDataUrl);
  const name = serviceName || instanceId;
  return (
    <div data-testid="media-permission" className="flex flex-wrap items-center gap-x-3 gap-y-2 px-4 py-3">
      <ServiceIconTile type={serviceType} name={name} icon={icon} size={32} />
      <div className="min-w-0 flex-1 basis-40">
        <p className="truncate font-medium text-body-sm">{name}</p>
        <p className="text-caption text-muted">
          {grantedAt
            ? t('permissions.grantedAt', { time: formatDate(grantedAt, lang) })
            : t('permissions.grantedLegacy')}
        </p>
      </div>
      {inUse && (
        <StatusBadge tone="accent">
          <StatusDot tone="accent" pulse />
          {t('permissions.inUse')}
        </StatusBadge>
      )}
      {KINDS.filter(({ kind }) => entry[kind]).map(({ kind, Icon, name: kindName, inText }) => (
        <span
          key={kind}
          className="flex items-center gap-1.5 rounded-md border border-line py-0.5 pr-0.5 pl-2 text-caption"
        >
          <Icon aria-hidden className="size-3.5 text-muted" />
          {t('permissions.allowed', { kind: t(kindName) })}
          <Button
            variant="ghost"
            size="xs"
            aria-label={t('permissions.revokeKindLabel', { kind: t(inText), service: name })}
            disabled={revoking !== null}
            onClick={() => onRevoke(entry, kind)}
          >
            {revoking?.target === instanceId && revoking.kind === kind && <Spinner />}
            {t('permissions.revoke')}
          </Button>
        </span>
      ))}
    </div>
  );
}
