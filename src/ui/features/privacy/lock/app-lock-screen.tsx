// Covers the window while the application is locked, or while nobody knows whether it is.
import { BellOff, Sparkles } from 'lucide-react';
import { useEffect } from 'react';
import { resolveLockUx } from '../../../../shared/privacy/lock-rules';
import type { LockMethod } from '../../../../shared/privacy/lock-status';
import { FeaturePieces } from '../../../kit/controls/feature-pieces';
import { Spinner } from '../../../kit/controls/spinner';
import { isHubPaired } from '../../../logic/model/hub-pairing';
import { useTeamPanel } from '../../../state/live-resources/team-status';
import { useAppStore } from '../../../state/store/app-store';
import { isServiceProtected } from '../../../state/store/selectors';
import { useTranslator } from '../../../texts/ui-translator';
import { LiveViewLockBanners } from '../../sharing/live-view/signs/banner-slots';
import { ShareLockBanners } from '../../sharing/screen-share/signs/share-banners';
import { biometricOption, episodeOf } from './biometric-option';
import { FooterLine, LockedLogo } from './lock-marks';
import { unlockApp } from './lock-requests';
import { appUnlockResultOf, biometricLabel, biometricUsable } from './pad/answer-mappers';
import { biometricEpisodes } from './pad/biometric-episodes';
import { QuitButton } from './pad/forgot-secret';
import { LockBackdrop } from './pad/lock-backdrop';
import { UnlockSurface } from './pad/unlock-surface';

/**
 * Stands in while the method is still null. Without a method there is no choosing between a PIN
 * and a password, so it offers no input, just a way to quit.
 */
function Checking() {
  const { t } = useTranslator();
  return (
    <div className="relative flex flex-1 flex-col items-center justify-center gap-3 p-6 text-center">
      <LockBackdrop />
      <LockedLogo size={56} />
      <p role="status" className="mt-2 flex items-center gap-2 font-medium">
        <Spinner />
        {t('lock.checking')}
      </p>
      <p className="text-body-sm text-muted">{t('lock.checkingBody')}</p>
      <QuitButton />
    </div>
  );
}

/** The protected service that the same secret opens too. */
function useAlsoService(): string | undefined {
  // A team panel that is present rules the service out, whatever the settings say.
  const isCovered = useTeamPanel() !== null;
  // The selector gives a plain id or undefined, so store changes that leave the result the same
  // cause no new render.
  return useAppStore((state) => {
    const { activeId, settings } = state;
    const isWanted = resolveLockUx(settings.lock).unlockActiveWithApp && !isCovered;
    // With the setting on and no team panel, an active and protected service "mail" gives "mail".
    // If it is not protected, or nothing is active, the secret opens the application alone.
    return isWanted && activeId !== null && isServiceProtected(state, activeId) ? activeId : undefined;
  });
}

/**
 * The same extra service goes to the typed secret and to the biometric target, so both ways open
 * the same things. The conditional spread leaves the field out of the target when there is none.
 */
function AppPad({ method }: { method: LockMethod }) {
  const { t } = useTranslator();
  const status = useAppStore((state) => state.lock);
  const { allowAiWhileLocked, hideNotificationContent } = useAppStore((state) => state.settings.lock);
  const isPaired = useAppStore((state) => isHubPaired(state.hub));
  const alsoService = useAlsoService();
  // Mentions biometrics only while they can really be used. A password pad ignores this line and
  // asks for the password instead.
  const pinSubtitle = biometricUsable(status)
    ? t('lock.app.subtitleBio', { method: biometricLabel(t, status.biometric?.kind) })
    : t('lock.app.subtitle');
  return (
    <UnlockSurface
      layer="fullscreen"
      frame="screen"
      method={method}
      backdrop
      forgot
      head={(size) => <LockedLogo size={size} />}
      title={t('lock.locked')}
      titleLevel={1}
      subtitle={method === 'pin' ? pinSubtitle : t('lock.enterPassword')}
      note={alsoService && t('lock.app.alsoOpens')}
      onSubmit={async (secret) => appUnlockResultOf(await unlockApp(secret, { alsoService }), t)}
      biometric={biometricOption(status, { kind: 'app', ...(alsoService && { alsoService }) }, 'app')}
      footer={
        <>
          {isPaired && (
            <FooterLine Icon={Sparkles}>{t(allowAiWhileLocked ? 'lock.footer.ai' : 'lock.footer.aiPaused')}</FooterLine>
          )}
          {hideNotificationContent && <FooterLine Icon={BellOff}>{t('lock.notificationsHidden')}</FooterLine>}
        </>
      }
    />
  );
}

/**
 * The banners stand outside the choice between the two bodies, so they show while the state is
 * still being checked as well as above the pad.
 */
export function AppLockScreen() {
  const method = useAppStore((state) => state.lock.method);
  // The effect does nothing but clean up. When the screen goes away the episode is forgotten;
  // otherwise a prompt that was shown or declined once would keep the next lock from prompting by
  // itself.
  useEffect(() => () => biometricEpisodes.forget(episodeOf({ kind: 'app' })), []);
  return (
    <main data-testid="app-lock-screen" className="flex h-full flex-col">
      <FeaturePieces>
        {/* What others see of this computer must not be hidden by the lock. */}
        <LiveViewLockBanners />
        <ShareLockBanners />
      </FeaturePieces>
      {method === null ? <Checking /> : <AppPad method={method} />}
    </main>
  );
}
