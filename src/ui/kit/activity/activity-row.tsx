// One command of the activity log: what was asked, of which service, by whom and when, and how it ended.
import type { ActivityEntry } from '../../../shared/assistant/activity-entry';
import { activitySummaryText, serviceNameOfActivity } from '../../logic/formatters/activity-summary';
import { activityErrorText, activityStatusLabel, activityTypeLabel } from '../../logic/model/activity-labels';
import { useAppStore } from '../../state/store/app-store';
import { useNow } from '../../texts/clocks';
import { formatDate, formatRelative, splitDuration } from '../../texts/time-format';
import { useTranslator } from '../../texts/ui-translator';
import { cn } from '../controls/class-names';
import { activityTypeIcon } from '../icons/activity-type-icons';
import { ACTIVITY_STATUS_TONES, StatusBadge } from '../icons/status-badge';
import { ActivityActorLabel, ActivityOriginBadge } from './activity-origin';
import { ActivityTile } from './activity-tile';

export type ActivityRowProps = { entry: ActivityEntry; dense?: boolean };

export function ActivityRow({ entry, dense = false }: ActivityRowProps) {
  const translator = useTranslator();
  const { type, status, origin, actorId } = entry;
  const serviceName = useAppStore(({ services, catalog }) =>
    serviceNameOfActivity(translator, entry, services, catalog),
  );
  const { before, target, after } = activitySummaryText(translator, entry, serviceName);
  const error = status === 'failed' || status === 'rejected' ? activityErrorText(translator, entry.errorCode) : null;
  const TypeIcon = activityTypeIcon(type);
  return (
    <div data-testid="activity-row" className={cn('flex gap-3 px-4', dense ? 'py-2' : 'py-3')}>
      <ActivityTile entry={entry} size={dense ? 30 : 34} />
      <div className="flex min-w-0 flex-1 flex-col gap-1">
        <div className="flex items-start justify-between gap-3">
          <p className="min-w-0 break-words font-medium text-body-sm">
            {before}
            {target && <bdi className="inline-block max-w-full truncate align-bottom">{target}</bdi>}
            {after}
          </p>
          <StatusBadge tone={ACTIVITY_STATUS_TONES[status]}>{activityStatusLabel(translator, status)}</StatusBadge>
        </div>
        <div className="flex flex-wrap items-center gap-x-1.5 gap-y-0.5 text-caption text-muted">
          <TypeIcon aria-hidden className="size-3 shrink-0" />
          <span className="min-w-0 max-w-[calc(100%-20px)] truncate">
            {activityTypeLabel(translator, type)} · {serviceName ?? translator.t('activity.noService')} ·
          </span>
          <ActivityOriginBadge origin={origin} />
          {origin === 'web' && actorId && <ActivityActorLabel memberId={actorId} />}
          <ActivityTimes entry={entry} dense={dense} />
        </div>
        {error && <p className={cn('text-caption', status === 'failed' ? 'text-danger' : 'text-warning')}>{error}</p>}
      </div>
    </div>
  );
}

function ActivityTimes({ entry: { receivedAt, finishedAt }, dense }: ActivityRowProps) {
  const { t, lang } = useTranslator();
  const now = useNow();
  const tookMs = Date.parse(finishedAt ?? '') - Date.parse(receivedAt);
  const took = !dense && tookMs >= 0 ? splitDuration(tookMs) : null;
  const duration = took && t(`activity.duration.${took.unit}`, { value: took.value });
  return (
    <span className="ml-auto whitespace-nowrap pl-2 tabular-nums">
      <time dateTime={receivedAt} title={formatDate(receivedAt, lang, true)}>
        {formatRelative(receivedAt, now, lang, t('time.justNow'))}
      </time>
      {duration && <span title={t('activity.took', { duration })}> · {duration}</span>}
    </span>
  );
}
