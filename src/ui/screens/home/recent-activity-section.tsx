// What the assistant did last.
import { Sparkles } from 'lucide-react';
import { ActivityRow } from '../../kit/activity/activity-row';
import { Button } from '../../kit/controls/button';
import { openActivity } from '../../logic/dialogs/dialog-store';
import { useAppStore } from '../../state/store/app-store';
import { useTranslator } from '../../texts/ui-translator';
import { HomeSection } from './home-blocks';

/**
 * Shows the first five entries of the stored activity as dense rows, or one line of text while
 * there are none. The rows keep the order of the store, as nothing is sorted here.
 */
const SHOWN_ENTRIES = 5;

export function RecentActivitySection() {
  const { t } = useTranslator();
  // The selector hands out the stored list itself and the cut to five happens while rendering.
  // Slicing inside the selector would build a new array on each store change and render the
  // section again for nothing. A list of three simply shows three.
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
              <li key={entry.commandId}>
                <ActivityRow entry={entry} dense />
              </li>
            ))}
          </ul>
        )}
      </div>
    </HomeSection>
  );
}
