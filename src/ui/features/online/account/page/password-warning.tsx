// Before a sign-out: nobody gets back into an account without a password.
import { ExternalLink } from 'lucide-react';
import type { MissingPassword } from '../../../../../shared/online/account-state';
import { Button } from '../../../../kit/controls/button';
import { Callout } from '../../../../kit/controls/callout';
import { useAccountTranslator } from '../../../../texts/ui-translator';

/**
 * Warns that the account has no password and, where one can be set now, offers the button for it.
 * What the button does is up to the caller through onSet; the component keeps no state.
 */
export function PasswordWarning({ missing, onSet }: { missing: MissingPassword; onSet: () => void }) {
  const { t } = useAccountTranslator();
  // Any value but settable removes the button and adds a second paragraph instead, so the user is
  // not left with a warning that offers nothing and explains nothing.
  const isSettable = missing === 'settable';
  return (
    <Callout
      live
      tone="warning"
      className="not-last:mb-3"
      title={t('settings.noPassword.title')}
      action={
        isSettable && (
          <Button size="sm" onClick={onSet}>
            <ExternalLink aria-hidden />
            {t('settings.noPassword.set')}
          </Button>
        )
      }
    >
      <p>{t('settings.noPassword.body')}</p>
      {!isSettable && <p className="mt-1">{t('settings.noPassword.behindLock')}</p>}
    </Callout>
  );
}
