// How the service reaches the network, and that its advertisements are blocked.
import { Globe, KeyRound, ShieldCheck } from 'lucide-react';
import type { ServiceInstance } from '../../../shared/services/service';
import { useServicePrivacy } from '../../kit/icons/service-privacy';
import { openServiceSettings } from '../../logic/dialogs/dialog-store';
import { useTranslator } from '../../texts/ui-translator';
import { TopBarChip } from './top-bar-chip';

const WIDE_ONLY = 'max-[1179px]:hidden';

export function PrivacyChips({ service }: { service: ServiceInstance }) {
  const { t, tp, num } = useTranslator();
  const { kind, profileName, profileError, adblock, blocked } = useServicePrivacy(service);
  return (
    <>
      {kind && (
        <TopBarChip
          testId="network-chip"
          tone={profileError ? 'danger' : 'info'}
          label={t(profileError ? 'topbar.networkErrorTip' : 'topbar.networkTip', { name: profileName ?? '' })}
          icon={kind === 'vpn' ? <KeyRound aria-hidden /> : <Globe aria-hidden />}
          onClick={() => openServiceSettings(service.id, 'network')}
        >
          {t(kind === 'vpn' ? 'topbar.vpnChip' : 'topbar.proxyChip')}
          <span className={`max-w-40 truncate ${WIDE_ONLY}`}>· {profileName}</span>
        </TopBarChip>
      )}
      {adblock && (
        <TopBarChip
          testId="adblock-chip"
          tone="success"
          label={blocked > 0 ? tp('topbar.adblockTipCount', blocked) : t('topbar.adblockTip')}
          icon={<ShieldCheck aria-hidden />}
          onClick={() => openServiceSettings(service.id, 'privacy')}
        >
          {blocked > 0 ? (
            <span className="tabular-nums">{num(blocked)}</span>
          ) : (
            <span className={WIDE_ONLY}>{t('topbar.adblockChip')}</span>
          )}
        </TopBarChip>
      )}
    </>
  );
}
