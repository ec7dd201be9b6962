// A service whose page could not be opened.
import {
  CircleAlert,
  Clock,
  type LucideIcon,
  PackageX,
  RotateCw,
  SearchX,
  ServerOff,
  ShieldAlert,
  Unplug,
  WifiOff,
} from 'lucide-react';
import type { ServiceLoadError, ServiceLoadErrorKind } from '../../../shared/services/runtime-state';
import type { ServiceInstance } from '../../../shared/services/service';
import { Button } from '../../kit/controls/button';
import { StatePanel } from '../../kit/controls/state-panel';
import { serviceAction, updateService } from '../../logic/actions/services';
import { openServiceSettings } from '../../logic/dialogs/dialog-store';
import { isLocalHost } from '../../logic/model/service-address';
import { openSettingsAt } from '../../logic/settings-focus/settings-focus';
import { useAppStore } from '../../state/store/app-store';
import { useTranslator } from '../../texts/ui-translator';
import { contentErrorText, hasNoHttps } from './content-error-text';
import { ErrorDetails } from './error-details';
import { ProxyErrorPanel } from './proxy-error-panel';
import { useRetryCountdown } from './retry-countdown';

const ICONS: Record<ServiceLoadErrorKind, LucideIcon> = {
  offline: WifiOff,
  dns: SearchX,
  refused: ServerOff,
  timeout: Clock,
  cert: ShieldAlert,
  proxy: Unplug,
  system_proxy: Unplug,
  generic: CircleAlert,
  crashed: CircleAlert,
  unresponsive: Clock,
  unknown_type: PackageX,
};

/** Elsewhere somebody on the way could stop https, and would then read the sign-in. */
const mayGoWithoutHttps = (error: ServiceLoadError, address: string) =>
  (error.kind === 'refused' || error.kind === 'timeout' || hasNoHttps(error)) &&
  address.startsWith('https:') &&
  isLocalHost(new URL(address).hostname);

const NO_DETAILS: ServiceLoadError = { code: '', message: '', kind: 'generic', retryAt: null };

export function ServiceErrorPanel({ service }: { service: ServiceInstance }) {
  const error = useAppStore(({ states }) => states[service.id]?.error) ?? NO_DETAILS;
  const Panel = error.kind === 'proxy' ? ProxyErrorPanel : ErrorPanel;
  return <Panel service={service} error={error} />;
}

function ErrorPanel({ service, error }: { service: ServiceInstance; error: ServiceLoadError }) {
  const translator = useTranslator();
  const { t } = translator;
  const retry = useRetryCountdown(error);
  const hasOwnAddress = useAppStore(
    ({ catalog }) =>
      service.type === 'custom' || catalog.find(({ id }) => id === service.type)?.allowCustomUrl === true,
  );
  const Icon = ICONS[error.kind];
  return (
    <StatePanel
      tone="danger"
      icon={<Icon aria-hidden />}
      {...contentErrorText(translator, error, service.name)}
      status={
        // Not read out: it changes each second.
        retry.text && <p className="text-body-sm text-muted tabular-nums">{retry.text}</p>
      }
      action={
        <>
          <Button variant="primary" onClick={() => void serviceAction('services:reload', service.id)}>
            <RotateCw aria-hidden />
            {t(retry.isCounting ? 'content.retryNow' : 'topbar.reload')}
          </Button>
          {error.kind === 'system_proxy' && (
            <Button onClick={() => openSettingsAt('network')}>{t('content.proxy.openNetwork')}</Button>
          )}
          {hasOwnAddress && (
            <Button onClick={() => openServiceSettings(service.id, 'url')}>{t('content.changeUrl')}</Button>
          )}
          {hasOwnAddress && mayGoWithoutHttps(error, service.url) && (
            <Button
              variant="ghost"
              onClick={() => void updateService(service.id, { url: service.url.replace('https:', 'http:') })}
            >
              {t('content.usePlain')}
            </Button>
          )}
        </>
      }
      details={error.code && <ErrorDetails code={error.code} />}
    />
  );
}
