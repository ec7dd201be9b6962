// What happened to the sign-in of a service: whether it was lost, and what may have been the reason.
import {
  CircleAlert,
  CircleCheck,
  CircleDot,
  CircleX,
  Cookie,
  FileX2,
  Globe,
  LockKeyhole,
  LogIn,
  type LucideIcon,
  Moon,
  MoonStar,
  Network,
  Power,
  RotateCw,
  Sun,
  Undo2,
  UserRoundCog,
} from 'lucide-react';
import { useState } from 'react';
import type {
  SessionCounterFacts,
  SessionEventFacts,
  SessionEventKind,
  SessionKeepInfo,
} from '../../../shared/services/session-info';
import { Button } from '../../kit/controls/button';
import { cn } from '../../kit/controls/class-names';
import { Disclosure } from '../../kit/controls/disclosure';
import { Spinner } from '../../kit/controls/spinner';
import { TONE_TEXT } from '../../kit/controls/tone';
import { Tooltip } from '../../kit/controls/tooltip';
import { KeyValueList } from '../../kit/settings-widgets/key-value-list';
import { SettingAnchor } from '../../kit/settings-widgets/setting-row';
import { SettingsSection } from '../../kit/settings-widgets/settings-section';
import { useNow } from '../../texts/clocks';
import { formatDate, formatRelative } from '../../texts/time-format';
import { useTranslator } from '../../texts/ui-translator';
import { latestSignOutAt, sessionEventText, sessionEventTone } from './session-event';
import type { SessionInfoState } from './use-session-info';

/**
 * What is shown depends on info before status. Once there is info it stays visible during a
 * refresh, and only the button shows the spinner. Without info the row says that it is loading, or
 * shows the error with a second way to call refresh.
 */
export function SessionHistory({ session: { info, status, refresh } }: { session: SessionInfoState }) {
  const { t } = useTranslator();
  const isLoading = status === 'loading';
  return (
    <SettingAnchor id="service.sessionHistory">
      <SettingsSection
        title={t('serviceSettings.sessionHistory.title')}
        description={t('serviceSettings.sessionHistory.body')}
        action={
          <Tooltip content={t('serviceSettings.sessionHistory.refresh')}>
            <Button
              variant="ghost"
              size="icon-sm"
              aria-label={t('serviceSettings.sessionHistory.refresh')}
              disabled={isLoading}
              onClick={refresh}
            >
              {isLoading ? <Spinner /> : <RotateCw aria-hidden />}
            </Button>
          </Tooltip>
        }
      >
        {info ? (
          <HistoryContent info={info} />
        ) : (
          <div role="status" className="flex min-h-14 items-center gap-3 px-4 py-3 text-body-sm text-muted">
            <span className="flex-1">{t(`serviceSettings.sessionHistory.${isLoading ? 'loading' : 'error'}`)}</span>
            {!isLoading && (
              <Button size="sm" onClick={refresh}>
                {t('common.retry')}
              </Button>
            )}
          </div>
        )}
      </SettingsSection>
    </SettingAnchor>
  );
}

function HistoryContent({ info: { locked, counters, events } }: { info: SessionKeepInfo }) {
  const { t, tp } = useTranslator();
  // A locked history shows this note alone, so neither counters nor events are looked at.
  if (locked) {
    return (
      <p className="flex items-center gap-2 px-4 py-3 text-body-sm text-muted">
        <LockKeyhole aria-hidden className="size-4 shrink-0" />
        {t('serviceSettings.sessionHistory.locked')}
      </p>
    );
  }
  // Counters can be missing while there are events, and the other way round. Either is enough for
  // the details, and the description is chosen to match: counters only, events only, or both. With
  // neither, the line about an empty history stands in their place.
  return (
    <>
      <Summary suspected={counters?.suspected ?? 0} lastAt={latestSignOutAt(events)} />
      {counters || events.length > 0 ? (
        <Disclosure
          summary={t('serviceSettings.sessionHistory.details')}
          description={
            events.length === 0
              ? t('serviceSettings.sessionHistory.countersLabel')
              : tp(`serviceSettings.sessionHistory.${counters ? 'detailsBody' : 'detailsEvents'}`, events.length)
          }
          className="p-1.5"
          buttonClassName="px-2.5"
        >
          <div className="flex flex-col gap-4 px-2.5 pt-2 pb-3">
            {counters && <Counters counters={counters} />}
            <Events events={events} />
          </div>
        </Disclosure>
      ) : (
        <p className="px-4 py-3 text-caption text-muted">{t('serviceSettings.sessionHistory.empty')}</p>
      )}
    </>
  );
}

/**
 * The count comes from the counters and the time from the events, so one can be there without the
 * other.
 */
function Summary({ suspected, lastAt }: { suspected: number; lastAt: number | null }) {
  const { t, tp, lang } = useTranslator();
  const now = useNow(60_000);
  // Compared with null, because 0 would be a valid time.
  const time = lastAt === null ? undefined : formatRelative(lastAt, now, lang, t('time.justNow'));
  const isFine = suspected === 0 && lastAt === null;

  function text() {
    // The count takes precedence. With 3 suspected and no sign-out among the events the text gives
    // just the number; with one it adds how long ago the latest was.
    if (suspected > 0) {
      return time === undefined
        ? tp('serviceSettings.sessionHistory.suspected', suspected)
        : tp('serviceSettings.sessionHistory.suspectedLast', suspected, { time });
    }
    // Reached only with a count of 0. A sign-out among the events still gives its time here, and
    // isFine is false, so the icon is the warning.
    if (time === undefined) return t('serviceSettings.sessionHistory.noLogout');
    return t('serviceSettings.sessionHistory.lastLogout', { time });
  }

  const Icon = isFine ? CircleCheck : CircleAlert;
  return (
    <p className="flex items-center gap-2 px-4 py-3 text-body-sm">
      <Icon aria-hidden className={cn('size-4 shrink-0', isFine ? 'text-success' : 'text-warning')} />
      {text()}
    </p>
  );
}

function Counters({ counters }: { counters: SessionCounterFacts }) {
  const { t, num, lang } = useTranslator();
  const { removed, rotated, persisted, suspected, sleepHeld, since } = counters;
  // The order of the keys is the order of the rows, and each key must also exist among the counter
  // texts. A cause that has no count yet shows as 0. Removals are split by cause:
  // 'expired-overwrite' counts for the site, 'explicit' for the app.
  const rows = {
    suspected,
    removedSite: removed['expired-overwrite'] ?? 0,
    removedApp: removed.explicit ?? 0,
    expired: removed.expired ?? 0,
    evicted: removed.evicted ?? 0,
    rotated,
    persisted,
    sleepHeld,
  };
  // A since of 0 means there is no date to show; formatting it would give one in 1970.
  return (
    <section aria-label={t('serviceSettings.sessionHistory.countersLabel')}>
      <KeyValueList
        items={(Object.keys(rows) as Array<keyof typeof rows>).map((id) => ({
          label: t(`serviceSettings.sessionHistory.counters.${id}`),
          value: num(rows[id]),
        }))}
      />
      {since > 0 && (
        <p className="mt-2 text-micro text-subtle">
          {t('serviceSettings.sessionHistory.since', { date: formatDate(since, lang) })}
        </p>
      )}
    </section>
  );
}

/**
 * The Record type demands an icon for each known kind, so adding a kind without one fails to
 * compile.
 */
const EVENT_ICONS: Record<SessionEventKind, LucideIcon> = {
  cookie_removed: CircleX,
  logout_suspected: CircleAlert,
  logged_out: CircleAlert,
  logged_in: LogIn,
  cookies_persisted: Cookie,
  session_cookies_dropped: CircleX,
  sleep: Moon,
  sleep_held: MoonStar,
  wake: Sun,
  session_restored: Undo2,
  storage_cleared: FileX2,
  snapshot_discarded: FileX2,
  ua_changed: UserRoundCog,
  url_changed: Globe,
  network_changed: Network,
  app_start: Power,
  app_exit: Power,
};

/**
 * Both the cut of the list and the button below use this number; with exactly eight events there
 * is no button.
 */
const SHOWN_FIRST = 8;

/**
 * Shows the newest events first and lets the button switch between the first few and the whole
 * list.
 */
function Events({ events }: { events: readonly SessionEventFacts[] }) {
  const { t } = useTranslator();
  const [isWhole, setIsWhole] = useState(false);
  // Happens when there are counters but no events. It has to come after the hooks, which must run
  // in the same order on each render.
  if (events.length === 0) {
    return <p className="text-caption text-muted">{t('serviceSettings.sessionHistory.empty')}</p>;
  }
  // toReversed makes a copy; reverse would turn the caller's array around in place. The list is
  // taken to arrive oldest first.
  const newestFirst = events.toReversed();
  // Two events can share a time, so the key adds the position counted from the oldest. Of 12
  // events the newest gets 12 and the oldest 1. An event appended later gets 13 and leaves the
  // other keys unchanged, which an index from the top would not.
  return (
    <div>
      <ul aria-label={t('serviceSettings.sessionHistory.eventsLabel')} className="flex flex-col gap-2.5">
        {(isWhole ? newestFirst : newestFirst.slice(0, SHOWN_FIRST)).map((event, index) => (
          <EventRow key={`${event.at} ${events.length - index}`} event={event} />
        ))}
      </ul>
      {events.length > SHOWN_FIRST && (
        <Button variant="link" size="sm" className="mt-3" onClick={() => setIsWhole(!isWhole)}>
          {isWhole
            ? t('serviceSettings.sessionHistory.showLess')
            : t('serviceSettings.sessionHistory.showAll', { count: events.length })}
        </Button>
      )}
    </div>
  );
}

function EventRow({ event }: { event: SessionEventFacts }) {
  const translator = useTranslator();
  const { t, lang } = translator;
  const now = useNow(60_000);
  // The type promises a known kind, but the data may hold others, as sessionEventText also
  // expects. Those get the plain dot instead of an undefined component, which React could not
  // render.
  const Icon = Object.hasOwn(EVENT_ICONS, event.kind) ? EVENT_ICONS[event.kind] : CircleDot;
  // The tag belongs to removed cookies only; sessionCookie on another kind of event is ignored.
  const isSessionCookie = event.kind === 'cookie_removed' && event.sessionCookie;
  // The time appears in three forms: ISO for machines, the formatted date in the tooltip and the
  // relative one as text. toISOString throws on an invalid date, so at must be a valid number of
  // milliseconds.
  return (
    <li className="selectable flex gap-2 text-caption">
      <Icon aria-hidden className={cn('mt-px size-4 shrink-0', TONE_TEXT[sessionEventTone(event)])} />
      <span className="min-w-0 flex-1">
        {sessionEventText(translator, event)}
        {event.h && (
          <span
            title={t('serviceSettings.sessionHistory.hashTitle')}
            className="ml-1.5 font-mono text-micro text-subtle"
          >
            #{event.h}
          </span>
        )}
        {isSessionCookie && (
          <span className="ml-1.5 text-micro text-subtle">{t('serviceSettings.sessionHistory.sessionTag')}</span>
        )}
      </span>
      <time
        dateTime={new Date(event.at).toISOString()}
        title={formatDate(event.at, lang, true)}
        className="shrink-0 text-subtle"
      >
        {formatRelative(event.at, now, lang, t('time.justNow'))}
      </time>
    </li>
  );
}
