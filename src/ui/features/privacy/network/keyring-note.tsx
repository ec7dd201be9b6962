// Says what cannot be saved while the system has no place for secrets.
import { Callout } from '../../../kit/controls/callout';
import { InfoTip } from '../../../kit/controls/info-tip';
import { useAppStore } from '../../../state/store/app-store';
import { useTranslator } from '../../../texts/ui-translator';

export const useHasKeyring = () => useAppStore(({ appInfo }) => appInfo.secureStorage !== false);

/** Nothing while there is one. */
export function KeyringNote() {
  const { t } = useTranslator();
  const isLinux = useAppStore(({ appInfo }) => appInfo.platform === 'linux');
  if (useHasKeyring()) return null;
  const help = (
    <>
      <p>{t('network.keyring.info')}</p>
      {isLinux && <p className="mt-2">{t('network.keyring.linux')}</p>}
    </>
  );
  return (
    <Callout tone="warning" title={t('network.keyring.title')}>
      {t('network.keyring.body')} <InfoTip label={t('network.keyring.title')} content={help} className="align-middle" />
    </Callout>
  );
}
