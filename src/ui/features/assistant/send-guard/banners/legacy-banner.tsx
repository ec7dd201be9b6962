// Tells of services that may send, but whose every message is refused because the consent is missing.
import { ShieldAlert } from 'lucide-react';
import { useState } from 'react';
import type { SendGuardInstanceStatus } from '../../../../../shared/assistant/send-guard-status';
import { attempt } from '../../../../../shared/base/attempt';
import { Button } from '../../../../kit/controls/button';
import { InlineBanner } from '../../../../kit/controls/inline-banner';
import { queueConsent, useConsentQueue } from '../consent/consent-queue';
import { useNames, useSendGuardTranslator } from '../guard-status';
import { BannerText } from './banner-text';

const DISMISSED_KEY = 'hv.sendguard.legacyBanner';

export function LegacyGuardBanner({ instances }: { instances: readonly SendGuardInstanceStatus[] }) {
  const { t } = useSendGuardTranslator();
  const names = useNames();
  const requests = useConsentQueue((queue) => queue.requests);
  const [dismissed, setDismissed] = useState(() =>
    attempt(
      () => localStorage.getItem(DISMISSED_KEY),
      () => null,
    ),
  );

  // A switch that was turned on a moment ago is no permission "from a previous version".
  const isJustSwitchedOn = (id: string) => requests.some(({ instanceId, revert }) => instanceId === id && revert);
  const affected = instances.filter((one) => one.legacyPermissionWithoutConsent && !isJustSwitchedOn(one.instanceId));
  const ids = affected.map(({ instanceId }) => instanceId);
  const key = [...ids].sort().join(',');
  if (ids.length === 0 || key === dismissed) return null;

  function review() {
    for (const instanceId of ids) queueConsent({ instanceId, kind: 'wa_send_risk' });
  }
  function dismiss() {
    setDismissed(key);
    attempt(
      () => localStorage.setItem(DISMISSED_KEY, key),
      () => {},
    );
  }

  return (
    <InlineBanner
      testId="sendguard-legacy-banner"
      tone="warning"
      icon={<ShieldAlert aria-hidden />}
      actions={
        <Button size="xs" onClick={review}>
          {t('banner.review')}
        </Button>
      }
      onDismiss={dismiss}
      dismissLabel={t('banner.dismiss')}
    >
      <BannerText
        title={t('banner.legacyTitle')}
        body={t('banner.legacyBody', { names: affected.map(names.ofService).join(', ') })}
      />
    </InlineBanner>
  );
}
