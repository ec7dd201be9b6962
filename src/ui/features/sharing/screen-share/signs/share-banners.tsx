// A line for each running share, with the way to end it: below the title bar, and above the lock screen without names.
import { ScreenShare, Square } from 'lucide-react';
import { useEffect } from 'react';
import type { ScreenShareView } from '../../../../../shared/sharing/screen-share';
import { Button } from '../../../../kit/controls/button';
import { InlineBanner } from '../../../../kit/controls/inline-banner';
import { Spinner } from '../../../../kit/controls/spinner';
import { useRunning } from '../../../../kit/controls/use-running';
import { useNow } from '../../../../texts/clocks';
import { elapsedClock } from '../../../../texts/time-format';
import { usePrivacyScreenActive } from '../../../privacy/privacy-screen/privacy-screen-store';
import { shareServiceName, stopScreenShare, useScreenShares } from '../screen-share-status';
import { useScreenShareTranslator } from '../screen-share-translator';
import { ShareAnnouncer } from './share-announcer';
import { watchShareNews } from './share-toasts';

/**
 * Draws the banners for running shares in two places, which differ in what they reveal. Both read
 * the same list of shares and cut it to this many lines, with the rest given as a number. The one
 * in the shell also mounts the announcer and starts the toasts; the one for the lock screen does
 * neither and shows no service names.
 */
const MAX_BANNERS = 3;
type Place = 'shell' | 'lock';

/**
 * Each banner keeps its own running state, so ending one share leaves the buttons of the others
 * usable.
 */
function ShareBanner({ share, place }: { share: ScreenShareView; place: Place }) {
  const { t } = useScreenShareTranslator();
  const now = useNow(1_000);
  const [running, run] = useRunning<'stop'>();
  // Used for the visible text and for the button's label alike, so the dash also keeps the name
  // from screen readers above the lock screen.
  const names = { service: place === 'lock' ? '—' : shareServiceName(share), source: share.sourceLabel };
  return (
    <InlineBanner
      tone="danger"
      testId="share-banner"
      icon={<ScreenShare aria-hidden />}
      actions={
        <>
          <span className="text-caption text-muted tabular-nums">
            {elapsedClock(Math.max(0, now - share.startedAt))}
          </span>
          <Button
            variant="danger"
            size="xs"
            aria-label={t(running ? 'banner.stopping' : 'banner.stopLabel', names)}
            disabled={running !== null}
            onClick={() => void run('stop', () => stopScreenShare(share.shareId))}
          >
            {running ? <Spinner /> : <Square aria-hidden />}
            {t(running ? 'banner.stopping' : 'banner.stop')}
          </Button>
        </>
      }
    >
      <p className="line-clamp-2 break-words">
        {t(place === 'lock' ? 'banner.generic' : `banner.${share.sourceKind}`, names)}
      </p>
    </InlineBanner>
  );
}

function ShareBanners({ shares, place }: { shares: readonly ScreenShareView[]; place: Place }) {
  const { t, tp } = useScreenShareTranslator();
  // Without shares even the labelled region is left out, so no empty landmark remains.
  if (shares.length === 0) return null;
  return (
    <section aria-label={t('banner.region')} className="w-full shrink-0">
      {shares.slice(0, MAX_BANNERS).map((share) => (
        <ShareBanner key={share.shareId} share={share} place={place} />
      ))}
      {shares.length > MAX_BANNERS && (
        <p className="border-line border-b px-4 py-1 text-caption text-muted">
          {tp('banner.more', shares.length - MAX_BANNERS)}
        </p>
      )}
    </section>
  );
}

/**
 * The announcer stands outside the banners because it must still be mounted to tell that the last
 * share has ended.
 */
export function ShareBannerSlot() {
  const shares = useScreenShares();
  // Returns no cleanup: the subscription outlasts this slot, and mounting it again adds no second
  // one.
  useEffect(watchShareNews, []);
  return (
    <>
      <ShareAnnouncer shares={shares} />
      <ShareBanners shares={shares} place="shell" />
    </>
  );
}

export function ShareLockBanners() {
  const shares = useScreenShares();
  // While the privacy screen is active, not even the nameless banners are drawn, as they would
  // show through the disguise.
  const isDisguised = usePrivacyScreenActive();
  return isDisguised ? null : <ShareBanners shares={shares} place="lock" />;
}
