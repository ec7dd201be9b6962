// A site remembers the address that an account came from. After the first profile, the user may want to start afresh.
import { useState } from 'react';
import type { ServiceInstance } from '../../../../../shared/services/service';
import { Button } from '../../../../kit/controls/button';
import { Callout } from '../../../../kit/controls/callout';
import { ClearSignInDataConfirm } from '../../../../kit/dialogs/clear-sign-in-data-confirm';
import { useTranslator } from '../../../../texts/ui-translator';

/**
 * Two ways lead to onDone: the user keeps the data, or the dialog reports that it has been
 * cleared.
 */
export type FreshStartNoticeProps = { service: ServiceInstance; profileName: string; onDone: () => void };

/**
 * The red button clears nothing by itself, it only opens the confirmation. If the user closes that
 * dialog without clearing, the notice stays and can be answered again, since only onDone lets the
 * parent take it away.
 */
export function FreshStartNotice({ service, profileName, onDone }: FreshStartNoticeProps) {
  const { t } = useTranslator();
  // Shared with the dialog, which sets it back through onOpenChange when it closes.
  const [isAsking, setIsAsking] = useState(false);
  return (
    <Callout
      action={
        <>
          <Button size="sm" variant="danger" onClick={() => setIsAsking(true)}>
            {t('serviceSettings.networkFreshAction')}
          </Button>
          <Button size="sm" onClick={onDone}>
            {t('serviceSettings.networkFreshKeep')}
          </Button>
        </>
      }
      tone="warning"
      title={t('serviceSettings.networkFreshTitle', { name: profileName })}
    >
      {t('serviceSettings.networkFreshBody')}

      <ClearSignInDataConfirm service={service} open={isAsking} onOpenChange={setIsAsking} onCleared={onDone} />
    </Callout>
  );
}
