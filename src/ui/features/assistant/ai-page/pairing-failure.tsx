// Why a code was not taken.
import { Callout } from '../../../kit/controls/callout';
import { InfoTip } from '../../../kit/controls/info-tip';
import { useAppStore } from '../../../state/store/app-store';
import { useTranslator } from '../../../texts/ui-translator';

const PAIRING_ERROR_CODES = ['invalid_code', 'rate_limited', 'network', 'server', 'already_paired'] as const;

export type PairingFailureProps = { code: string; message: string };

export function PairingFailure({ code, message }: PairingFailureProps) {
  const { t } = useTranslator();
  const server = useAppStore(({ appInfo }) => appInfo.hubHost ?? '');
  if (code === 'secure_storage') return <KeyringWarning />;
  const known = PAIRING_ERROR_CODES.find((one) => one === code) ?? 'unknown';
  return (
    <div role="alert">
      <p className="text-body-sm text-danger">{t(`settings.ai.errors.${known}`, { server })}</p>
      {(known === 'server' || known === 'network') && message && <p className="text-caption text-muted">{message}</p>}
    </div>
  );
}

function KeyringWarning() {
  const { t } = useTranslator();
  const isLinux = useAppStore(({ appInfo }) => appInfo.platform === 'linux');
  const title = t('settings.ai.errors.secure_storage');
  return (
    <Callout
      live
      tone="warning"
      title={
        <>
          {title} <InfoTip label={title} content={t('settings.ai.keyring.info')} className="align-middle" />
        </>
      }
    >
      {isLinux ? (
        <ol className="my-1 list-decimal pl-5">
          <li>{t('settings.ai.keyring.linuxStep1')}</li>
          <li>{t('settings.ai.keyring.linuxStep2')}</li>
          <li>{t('settings.ai.keyring.linuxStep3')}</li>
        </ol>
      ) : (
        <p>{t('settings.ai.keyring.generic')}</p>
      )}
      <p>{t('settings.ai.keyring.unused')}</p>
    </Callout>
  );
}
