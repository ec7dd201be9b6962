// The banners of running sessions, below the title bar and above the lock screen.

import type { LiveViewSessionInfo } from '../../../../../shared/sharing/live-view-status';
import { useLiveViewTranslator } from '../live-view-translator';
import { LiveViewAnnouncer } from './announcer';
import { useLiveViewBannerSessions } from './banner-sessions';
import { LiveViewSessionBanner } from './session-banner';

/**
 * Stacks the banners of the sessions, in the shell and on the lock screen, and cuts the stack at a
 * fixed number. Both places take the same filtered sessions and share one region. Above the limit
 * a line gives the number left out: five sessions make three banners and a count of 2.
 */
const MAX_BANNERS = 3;

function LiveViewBannerRegion({
  sessions,
  place,
}: {
  sessions: readonly LiveViewSessionInfo[];
  place: 'shell' | 'lock';
}) {
  // On the lock screen a heading depends on whether any session sends live video. It looks at the
  // whole list, so a session without a banner counts too.
  const { t, tp } = useLiveViewTranslator();
  if (sessions.length === 0) return null;
  return (
    <section
      aria-label={t('banner.region')}
      className="w-full shrink-0 animate-slide-down border-accent-line border-b bg-accent-soft"
    >
      {place === 'lock' && (
        <h2 className="px-4 pt-2 font-semibold text-micro text-muted uppercase tracking-wide">
          {t(sessions.some(({ video }) => video === 'live') ? 'banner.lockTitle' : 'banner.lockNeutral')}
        </h2>
      )}
      {sessions.slice(0, MAX_BANNERS).map((session) => (
        <LiveViewSessionBanner key={session.sid} session={session} place={place} />
      ))}
      {sessions.length > MAX_BANNERS && (
        <p className="px-4 pb-1.5 text-caption text-muted">{tp('banner.more', sessions.length - MAX_BANNERS)}</p>
      )}
    </section>
  );
}

/**
 * The announcer is mounted even without sessions, because it must still be there to say that the
 * last one ended.
 */
export function LiveViewBannerSlot() {
  const sessions = useLiveViewBannerSessions();
  return (
    <>
      <LiveViewAnnouncer sessions={sessions} />
      <LiveViewBannerRegion sessions={sessions} place="shell" />
    </>
  );
}

export const LiveViewLockBanners = () => <LiveViewBannerRegion sessions={useLiveViewBannerSessions()} place="lock" />;
