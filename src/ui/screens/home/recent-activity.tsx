// What the assistant did last.
import { Sparkles } from 'lucide-react';
import type { ActivityEntry } from '../../../shared/assistant/activity-entry';
import { Button } from '../../kit/controls/button';
import { activityTypeIcon } from '../../kit/icons/activity-type-icons';
import { ACTIVITY_STATUS_TONES, StatusBadge } from '../../kit/icons/status-badge';
import { openActivity } from '../../logic/dialogs/dialog-store';
import { serviceNameOfActivity } from '../../logic/formatters/activity-summary';
import { activityStatusLabel, activityTypeLabel } from '../../logic/model/activity-labels';
import { useAppStore } from '../../state/store/app-store';
import { useNow } from '../../texts/clocks';
import { formatRelative } from '../../texts/time-format';
import { useTranslator } from '../../texts/ui-translator';
import { HomeSection } from './home-blocks';

/**
 * Renders the head of the stored activity list, with each line built here from the type, the
 * service, the target, the age and the status of its entry. The section subscribes to the list,
 * while each line subscribes to the service name it needs. An empty list is replaced by a short
 * text inside the same frame.
 */
const SHOWN_ENTRIES = 5;

export function RecentActivity() {
  const { t } = useTranslator();
  const activity = useAppStore((state) => state.activity);
  return (
    <HomeSection
      testId="recent-activity"
      title={t('home.activityTitle')}
      action={
        <Button variant="ghost" size="sm" onClick={() => openActivity()}>
          {t('home.seeAll')}
        </Button>
      }
    >
      <div className="overflow-hidden rounded-xl border border-line bg-surface shadow-low">
        {activity.length === 0 ? (
          <p className="flex items-center gap-3 px-4 py-4 text-body-sm text-muted">
            <Sparkles aria-hidden className="size-4 shrink-0 text-subtle" />
            {t('home.noActivity')}
          </p>
        ) : (
          <ul className="divide-y divide-line">
            {activity.slice(0, SHOWN_ENTRIES).map((entry) => (
              <ActivityLine key={entry.commandId} entry={entry} />
            ))}
          </ul>
        )}
      </div>
    </HomeSection>
  );
}

/**
 * Service name and target are both optional parts of the line. Each one present is written with
 * its own leading dot, so a service "Mail" and a target "Ann" give " · Mail · Ann" after the type,
 * and a missing one leaves no stray dot behind.
 */
function ActivityLine({ entry }: { entry: ActivityEntry }) {
  const translator = useTranslator();
  const { t, lang } = translator;
  const now = useNow(60_000);
  // The name is worked out inside the selector, so a change to the services or the catalog reaches
  // lines already on screen. A line renders again for it only when the resulting name differs.
  const serviceName = useAppStore(({ services, catalog }) =>
    serviceNameOfActivity(translator, entry, services, catalog),
  );
  const Icon = activityTypeIcon(entry.type);
  return (
    <li className="flex items-center gap-3 px-4 py-2 text-body-sm">
      <Icon aria-hidden className="size-4 shrink-0 text-subtle" />
      <p className="min-w-0 flex-1 truncate">
        <span className="font-medium">{activityTypeLabel(translator, entry.type)}</span>
        <span className="text-muted">{[serviceName, entry.target].map((fact) => fact && ` · ${fact}`)}</span>
      </p>
      <span className="shrink-0 text-caption text-subtle max-[699px]:hidden">
        {formatRelative(entry.receivedAt, now, lang, t('time.justNow'))}
      </span>
      <StatusBadge tone={ACTIVITY_STATUS_TONES[entry.status]}>
        {activityStatusLabel(translator, entry.status)}
      </StatusBadge>
    </li>
  );
}
