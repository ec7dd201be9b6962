// Why live view does not work at the moment.

import type { LiveViewStatus } from '../../../../../shared/sharing/live-view-status';
import { Button } from '../../../../kit/controls/button';
import { Callout } from '../../../../kit/controls/callout';
import { openSettingsAt } from '../../../../logic/settings-focus/settings-focus';
import { useAccountStatus } from '../../../../state/live-resources/account-status';
import { useNow } from '../../../../texts/clocks';
import { formatUntil } from '../../../../texts/time-format';
import { useLiveViewTranslator } from '../live-view-translator';
import { isPinLocked } from './attention';

/**
 * Several notices can stand together, but those that follow from another are held back, so that
 * the user sees the first thing to mend.
 */
export function LiveViewUnavailableNotices({ status }: { status: LiveViewStatus }) {
  const { t, lang } = useLiveViewTranslator();
  // An account status that is not there yet counts as signed in. Otherwise the signed-out notice
  // would flash up before the status is known.
  const isSignedIn = (useAccountStatus()?.phase ?? 'signed_in') === 'signed_in';
  // One moment for both the check of the PIN lock and the text that says until when, so the two
  // can't disagree.
  const now = useNow();
  const openWebControl = (
    <Button size="sm" onClick={() => openSettingsAt('account', 'account.webControl.toggle')}>
      {t('unavailable.webControlAction')}
    </Button>
  );
  // Signed out hides the notices on web control and the hub, but not those on the PIN. Of these,
  // 'pin_abuse' takes the place of the lock that ends by itself. If nothing applies, the box is
  // empty and hides, margin included.
  return (
    <div className="mb-5 flex flex-col gap-2 empty:hidden">
      {!isSignedIn && <Callout tone="neutral">{t('unavailable.signedOut')}</Callout>}
      {isSignedIn && !status.webControl && (
        <Callout tone="warning" action={openWebControl}>
          {t('unavailable.webControl')}
        </Callout>
      )}
      {isSignedIn && status.enabled && !status.hubSupported && <Callout tone="neutral">{t('unavailable.hub')}</Callout>}
      {status.disabledReason === 'pin_abuse' ? (
        <Callout tone="danger">{t('unavailable.pinAbuse')}</Callout>
      ) : (
        isPinLocked(status, now) && (
          <Callout tone="warning">
            {t('unavailable.pinLocked', { time: formatUntil(status.pinLockedUntil, now, lang) })}
          </Callout>
        )
      )}
    </div>
  );
}
