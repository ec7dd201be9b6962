// The entries of one filter, a page at a time.
import { Activity } from 'lucide-react';
import { useEffect, useRef, useState } from 'react';
import type { ActivityEntry } from '../../../../shared/assistant/activity-entry';
import { ActivityRow } from '../../../kit/activity/activity-row';
import { Button } from '../../../kit/controls/button';
import { cn } from '../../../kit/controls/class-names';
import { EmptyState } from '../../../kit/settings-widgets/empty-state';
import { type ActivityTab, filterActivity } from '../../../logic/model/activity-labels';
import { useTranslator } from '../../../texts/ui-translator';

const ACTIVITY_PAGE = 50;
/**
 * Rounds up to whole pages so that the entry at this index is included: 49 gives 50, 50 gives 100.
 * An index of -1, for an entry that was not found, gives 0 and so asks for nothing.
 */
const pageLimitFor = (index: number) => Math.ceil((index + 1) / ACTIVITY_PAGE) * ACTIVITY_PAGE;

export type ActivityListProps = { entries: readonly ActivityEntry[]; filter: ActivityTab; focusedId: string | null };

export function ActivityList({ entries, filter, focusedId }: ActivityListProps) {
  const { t } = useTranslator();
  // Grows by a page with each press of the button. The panel mounts a new list for each filter,
  // which starts again at 50.
  const [askedLimit, setAskedLimit] = useState(ACTIVITY_PAGE);
  // The ids present when the list was mounted, never updated afterwards. Only entries that come
  // later slide in; without this the whole log would do so on opening.
  const [firstIds] = useState(() => new Set(entries.map(({ commandId }) => commandId)));
  const wanted = filterActivity(entries, filter);
  // The larger of what was asked for and what the focused entry needs. With 50 asked for and the
  // entry at index 74, 100 rows are drawn, so there is a row to scroll to.
  const limit = Math.max(askedLimit, pageLimitFor(wanted.findIndex(({ commandId }) => commandId === focusedId)));

  if (entries.length === 0) {
    return <EmptyState icon={<Activity />} title={t('activity.emptyTitle')} body={t('activity.emptyBody')} />;
  }
  // Comes after the check of the whole log, so that a filter without matches is not described as
  // an empty log.
  if (wanted.length === 0) return <EmptyState icon={<Activity />} title={t('activity.emptyFiltered')} />;
  return (
    // biome-ignore lint/a11y/noNoninteractiveTabindex: the keyboard must be able to scroll it
    <section tabIndex={0} aria-label={t('activity.title')} className="min-h-0 flex-1 overflow-y-auto -outline-offset-2">
      <ul className="divide-y divide-line">
        {wanted.slice(0, limit).map((entry) => (
          <ActivityListItem
            key={entry.commandId}
            entry={entry}
            isFocused={entry.commandId === focusedId}
            isFresh={!firstIds.has(entry.commandId)}
          />
        ))}
      </ul>
      {wanted.length > limit && (
        <div className="flex items-center justify-between border-line border-t px-4 py-3 text-caption text-muted">
          {t('activity.showing', { count: limit, total: wanted.length })}
          <Button size="sm" onClick={() => setAskedLimit(limit + ACTIVITY_PAGE)}>
            {t('activity.showMore')}
          </Button>
        </div>
      )}
    </section>
  );
}

function ActivityListItem({
  entry,
  isFocused,
  isFresh,
}: {
  entry: ActivityEntry;
  isFocused: boolean;
  isFresh: boolean;
}) {
  const item = useRef<HTMLLIElement>(null);
  // Depends on isFocused alone: the row is scrolled to when it becomes the focused one, and later
  // changes of its entry do not pull the reader back to it.
  useEffect(() => {
    if (isFocused) item.current?.scrollIntoView({ block: 'center' });
  }, [isFocused]);
  return (
    <li
      ref={item}
      aria-current={isFocused || undefined}
      className={cn(
        '[contain-intrinsic-size:auto_76px] [content-visibility:auto]',
        isFresh && 'animate-slide-down',
        isFocused && 'bg-accent-soft shadow-[inset_3px_0_var(--accent)]',
      )}
    >
      <ActivityRow entry={entry} />
    </li>
  );
}
