// The sessions that run now.

import { Eye, MousePointer2 } from 'lucide-react';
import type { LiveViewSessionInfo } from '../../../../../shared/sharing/live-view-status';
import { Button } from '../../../../kit/controls/button';
import { Spinner } from '../../../../kit/controls/spinner';
import { useRunning } from '../../../../kit/controls/use-running';
import { StatusBadge } from '../../../../kit/icons/status-badge';
import { SettingsSection } from '../../../../kit/settings-widgets/settings-section';
import { toast } from '../../../../logic/toasts/toast-queue';
import { useNow } from '../../../../texts/clocks';
import { elapsedClock } from '../../../../texts/time-format';
import { stopLiveView } from '../live-view-actions';
import { isActiveSession, isControlSession } from '../live-view-store';
import { useLiveViewTranslator } from '../live-view-translator';
import { LiveViewPauseButton } from '../pause-button';
import { elapsedBetween, formatSas, joinFacts, sessionNames, streamText } from '../session-texts';
import { ModeBadge } from './mode-badge';

/**
 * Lists the running sessions in the settings, each with its names, its state and buttons to pause
 * or end it. The list draws nothing when there is no session. From two sessions on, its header
 * gains a button that ends them all, made from the same component as the button in each row. Rows
 * take what they show from the session they are given and from a clock, so they change when the
 * list or the time does.
 */
export function LiveViewSessionsList({ sessions }: { sessions: readonly LiveViewSessionInfo[] }) {
  const { t } = useLiveViewTranslator();
  if (sessions.length === 0) return null;
  return (
    <SettingsSection title={t('sessions.title')} action={sessions.length > 1 && <EndButton />}>
      {sessions.map((session) => (
        <LiveViewSessionRow key={session.sid} session={session} />
      ))}
    </SettingsSection>
  );
}

/** Without a session: for all of them. */
function EndButton({ session }: { session?: LiveViewSessionInfo }) {
  const { t } = useLiveViewTranslator();
  // Not null while a request runs. The button is disabled for that time, so one click can't be
  // followed by a second request.
  const [running, run] = useRunning<'end'>();
  // Passes undefined when there is no session, which asks stopLiveView to end all of them. The
  // result is a plain yes or no, so a failure has one general text.
  async function end() {
    if (await stopLiveView(session?.sid)) toast.success(t('sessions.ended'));
    else toast.error(t('sessions.endFailed'));
  }
  return (
    <Button
      variant="danger-soft"
      size="sm"
      aria-label={session && t('banner.endLabel', { service: session.serviceName })}
      disabled={running !== null}
      onClick={() => void run('end', end)}
    >
      {running && <Spinner />}
      {t(session ? 'sessions.end' : 'sessions.endAll')}
    </Button>
  );
}

/**
 * A session that still waits for the PIN gets a row as well, with a waiting text where the elapsed
 * time would be. Its end button works the same way, so it can be stopped before anybody watches.
 */
function LiveViewSessionRow({ session }: { session: LiveViewSessionInfo }) {
  const translator = useLiveViewTranslator();
  const { t } = translator;
  // Renders the row again each second, which is what moves the elapsed time on.
  const now = useNow(1_000);
  const { service, member, viewer } = sessionNames(session, translator);
  const isActive = isActiveSession(session);
  // May be empty, in which case the row leaves the code out.
  const code = formatSas(session.sas);
  // False for a session that isn't active yet, so the line about the stream is dropped without
  // asking for its text.
  const stream = isActive && streamText(session, translator);
  // The icon is hidden from screen readers; the mode badge in the same row carries that meaning
  // for them.
  const Icon = session.mode === 'control' ? MousePointer2 : Eye;
  return (
    <div className="flex flex-wrap items-center gap-3 px-4 py-3">
      <Icon aria-hidden className="size-4 shrink-0 text-accent-text" />
      <div className="flex min-w-0 flex-1 basis-60 flex-col gap-0.5 text-caption text-muted">
        <p className="text-body-sm">
          <span className="font-medium text-foreground">{service}</span>
          {` · ${joinFacts(member, viewer)}`}
        </p>
        <div className="flex flex-wrap items-center gap-x-2 gap-y-1 tabular-nums">
          {isActive ? elapsedClock(elapsedBetween(session.startedAt, now)) : t('sessions.waitingPin')}
          <ModeBadge mode={session.mode} />
          {isControlSession(session) && session.remotePaused && (
            <StatusBadge tone="warning">{t('pause.paused')}</StatusBadge>
          )}
          {code && <span>{t('banner.code', { code })}</span>}
        </div>
        {stream && (
          <p className="truncate" title={stream}>
            <span className="sr-only">{`${t('diag.label')}: `}</span>
            {stream}
          </p>
        )}
      </div>
      <div className="ml-auto flex gap-2">
        <LiveViewPauseButton session={session} place="settings" />
        <EndButton session={session} />
      </div>
    </div>
  );
}
