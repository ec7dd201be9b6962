// What the service may use of this computer.
import { Camera, Mic } from 'lucide-react';
import { useCallback, useEffect, useState } from 'react';
import type { ListedMediaPermission } from '../../../shared/services/media-permission';
import type { ServiceInstance } from '../../../shared/services/service';
import { Button } from '../../kit/controls/button';
import { StatusBadge } from '../../kit/icons/status-badge';
import { LoadingRows } from '../../kit/settings-widgets/loading-rows';
import { SettingRow } from '../../kit/settings-widgets/setting-row';
import { SettingsSection } from '../../kit/settings-widgets/settings-section';
import { attempt, reportFailure } from '../../logic/actions/attempt';
import { serviceAction } from '../../logic/actions/services';
import { toast } from '../../logic/toasts/toast-queue';
import { getBridge } from '../../state/bridge/bridge';
import { formatDate } from '../../texts/time-format';
import { getTranslator, useTranslator } from '../../texts/ui-translator';

const DEVICES = [
  ['audio', Mic],
  ['video', Camera],
] as const;
type Device = (typeof DEVICES)[number][0];

type Permissions = 'loading' | 'failed' | { granted: ListedMediaPermission | null; refused: Record<Device, boolean> };

export function DevicePermissions({ service }: { service: ServiceInstance }) {
  const { t } = useTranslator();
  const [permissions, refresh] = useMediaPermissions(service.id);

  async function revoke(device: Device) {
    try {
      const { stillInUse } = await getBridge().invoke('media:permissions:revoke', service.id, device);
      const text = getTranslator();
      if (stillInUse) {
        toast.warning(text.t('serviceSettings.devices.stillInUse'), {
          action: {
            label: text.t('serviceSettings.reload'),
            onClick: () => void serviceAction('services:reload', service.id),
          },
        });
      } else toast.success(text.t('serviceSettings.devices.revoked'));
    } catch (error) {
      reportFailure('serviceSettings.devices.revokeFailed', error);
    }
    await refresh();
  }

  async function askAgain() {
    await attempt('toast.error', 'media:permissions:askAgain', service.id);
    await refresh();
  }

  return (
    <SettingsSection title={t('serviceSettings.devices.title')} description={t('serviceSettings.devices.body')}>
      {permissions === 'loading' && (
        <div className="p-4">
          <LoadingRows />
        </div>
      )}
      {permissions === 'failed' && (
        <p role="alert" className="flex items-center gap-3 px-4 py-3 text-body-sm text-muted">
          <span className="flex-1">{t('serviceSettings.devices.loadFailed')}</span>
          <Button size="sm" onClick={() => void refresh()}>
            {t('common.retry')}
          </Button>
        </p>
      )}
      {typeof permissions === 'object' &&
        DEVICES.map(([device, Icon]) => (
          <DeviceRow
            key={device}
            label={t(`serviceSettings.devices.${device}`)}
            icon={<Icon aria-hidden className="size-4 text-muted" />}
            permission={permissions.granted?.[device] ? permissions.granted : null}
            isRefused={permissions.refused[device]}
            onRevoke={() => void revoke(device)}
            onAskAgain={() => void askAgain()}
          />
        ))}
    </SettingsSection>
  );
}

/** The permissions of one service, read anew whenever the tab comes up. */
function useMediaPermissions(serviceId: string): [Permissions, () => Promise<void>] {
  const [permissions, setPermissions] = useState<Permissions>('loading');
  const refresh = useCallback(async () => {
    try {
      const [all, refused] = await Promise.all([
        getBridge().invoke('media:permissions:list'),
        getBridge().invoke('media:permissions:refused', serviceId),
      ]);
      setPermissions({ granted: all.find(({ instanceId }) => instanceId === serviceId) ?? null, refused });
    } catch {
      setPermissions('failed');
    }
  }, [serviceId]);
  useEffect(() => void refresh(), [refresh]);
  return [permissions, refresh];
}

type DeviceRowProps = {
  label: string;
  icon: React.ReactNode;
  permission: ListedMediaPermission | null;
  isRefused: boolean;
  onRevoke: () => void;
  onAskAgain: () => void;
};

function DeviceRow({ label, icon, permission, isRefused, onRevoke, onAskAgain }: DeviceRowProps) {
  const { t, lang } = useTranslator();
  const { grantedAt = null, inUse = false } = permission ?? {};
  const allowed = grantedAt
    ? t('serviceSettings.devices.allowedSince', { date: formatDate(grantedAt, lang) })
    : t('serviceSettings.devices.allowed');
  const missing = t(isRefused ? 'serviceSettings.devices.refused' : 'serviceSettings.devices.notAllowed');
  return (
    <SettingRow
      label={
        <span className="flex items-center gap-2">
          {icon}
          {label}
          {inUse && <StatusBadge tone="accent">{t('serviceSettings.devices.inUse')}</StatusBadge>}
        </span>
      }
      description={permission ? allowed : missing}
      control={
        permission || isRefused
          ? ({ labelId }) => (
              <Button size="sm" aria-describedby={labelId} onClick={permission ? onRevoke : onAskAgain}>
                {t(permission ? 'serviceSettings.devices.revoke' : 'serviceSettings.devices.askAgain')}
              </Button>
            )
          : undefined
      }
    />
  );
}
