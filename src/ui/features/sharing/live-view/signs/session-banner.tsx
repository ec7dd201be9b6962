// One line about one session: who watches what, the code to compare, and the way to stop it.

import type { LiveViewSessionInfo } from '../../../../../shared/sharing/live-view-status';
import { Button } from '../../../../kit/controls/button';
import { Spinner } from '../../../../kit/controls/spinner';
import { useRunning } from '../../../../kit/controls/use-running';
import { StatusBadge } from '../../../../kit/icons/status-badge';
import { toast } from '../../../../logic/toasts/toast-queue';
import { useNow } from '../../../../texts/clocks';
import { elapsedClock } from '../../../../texts/time-format';
import { stopLiveView } from '../live-view-actions';
import { isActiveSession, isControlSession } from '../live-view-store';
import { useLiveViewTranslator } from '../live-view-translator';
import { LiveViewPauseButton } from '../pause-button';
import { elapsedBetween, formatSas, joinFacts, sessionNames } from '../session-texts';
import { LiveMark } from './live-mark';

/**
 * Draws the banner line of one session, with its names, its chips, the elapsed time, the code and
 * the buttons to pause and end it. Whether the session is active decides the wording, the colour
 * of the mark and whether a time is shown. The place is passed on to the chips and the pause
 * button, so the same line serves the shell and the lock screen. What the banner shows follows
 * from the session it is given; its own state is just the clock and the running end request.
 */
type BannerProps = { session: LiveViewSessionInfo; place: 'shell' | 'lock' };

export function LiveViewSessionBanner({ session, place }: BannerProps) {
  const translator = useLiveViewTranslator();
  const { t } = translator;
  // Ticks once a second to move the elapsed time on.
  const now = useNow(1_000);
  const [running, run] = useRunning<'end'>();
  const isActive = isActiveSession(session);
  const names = sessionNames(session, translator);
  // The state picks one text from each pair, and the presence of a member name then picks the
  // pair. A waiting session with a member uses 'banner.waitingMember', an active one without uses
  // 'banner.viewedFrom'.
  const ownerText = isActive ? 'banner.viewedFrom' : 'banner.waiting';
  const memberText = isActive ? 'banner.viewedByMember' : 'banner.waitingMember';
  // Without a code the box is left out. With one, a wide window shows it with its caption and a
  // narrow window shows it bare. Both are hidden from screen readers, which get one separate text
  // instead of two.
  const code = formatSas(session.sas);

  // Passes the id, so the other sessions go on. Success shows no toast from here; the failure must
  // be told, since the banner would otherwise just stay.
  async function end() {
    if (!(await stopLiveView(session.sid))) toast.error(t('sessions.endFailed'));
  }

  return (
    <div data-testid="liveview-banner" className="flex min-h-10 items-center gap-2.5 px-4 py-1.5 text-body-sm">
      <LiveMark isActive={isActive} />
      <p
        className="min-w-0 flex-1 truncate"
        title={joinFacts(t('banner.active'), names.service, names.member, names.viewer)}
      >
        <strong className="font-semibold">{t(isActive ? 'banner.active' : 'banner.pending')}</strong>
        {` · ${t(names.member ? memberText : ownerText, names)}`}
      </p>
      <Chips session={session} place={place} />
      {isActive && (
        <span className="text-caption text-muted tabular-nums">
          {elapsedClock(elapsedBetween(session.startedAt, now))}
        </span>
      )}
      {code && (
        <span
          title={t('banner.codeLabel', { code })}
          className="shrink-0 rounded-sm border border-line-strong bg-surface px-2 py-0.5 font-semibold text-caption tabular-nums"
        >
          <span aria-hidden className="max-[1100px]:hidden">
            {t('banner.code', { code })}
          </span>
          <span aria-hidden className="min-[1100px]:hidden">
            {code}
          </span>
          <span className="sr-only">{t('banner.codeLabel', { code })}</span>
        </span>
      )}
      <LiveViewPauseButton session={session} place={place} />
      <Button
        variant="danger"
        size="xs"
        aria-label={t('banner.endLabel', names)}
        disabled={running !== null}
        onClick={() => void run('end', end)}
      >
        {running && <Spinner />}
        {t('banner.end')}
      </Button>
    </div>
  );
}

/**
 * The chips are independent of each other, and several can show at once. With none the box is
 * empty and its style hides it, so it leaves no gap in the banner. Narrow windows hide the chips
 * altogether.
 */
function Chips({ session, place }: BannerProps) {
  const { t } = useLiveViewTranslator();
  const { mode, remotePaused, video, neutralReason, viewer } = session;
  // Only the lock screen explains the pause further. The hint is given both as a title and as
  // hidden text, so it doesn't depend on a mouse.
  const hint = place === 'lock' ? t('pause.pausedLocked') : undefined;
  return (
    <div className="flex shrink-0 items-center gap-1.5 empty:hidden max-[900px]:hidden">
      {mode === 'view' && <StatusBadge>{t('banner.viewOnly')}</StatusBadge>}
      {isControlSession(session) && remotePaused && (
        <span className="flex" title={hint}>
          <StatusBadge tone="warning">{t('pause.paused')}</StatusBadge>
          {hint && <span className="sr-only">{` — ${hint}`}</span>}
        </span>
      )}
      {video === 'neutral' && neutralReason && <StatusBadge>{t(`neutral.${neutralReason}`)}</StatusBadge>}
      {viewer.newBrowser && <StatusBadge tone="warning">{t('viewer.newBrowser')}</StatusBadge>}
    </div>
  );
}
