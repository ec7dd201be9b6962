// Narrows the activity log to one status, or empties it.
import { Trash2 } from 'lucide-react';
import { useState } from 'react';
import { Button } from '../../../kit/controls/button';
import { SegmentedControl } from '../../../kit/controls/segmented-control';
import { ConfirmDialog } from '../../../kit/dialogs/confirm-dialog';
import { clearActivity } from '../../../logic/actions/core-requests';
import type { ActivityTab } from '../../../logic/model/activity-labels';
import { useTranslator } from '../../../texts/ui-translator';

/**
 * The segments appear in this order, and each value needs a text of its own under
 * activity.filters.
 */
const ACTIVITY_FILTERS: readonly ActivityTab[] = ['all', 'active', 'succeeded', 'failed', 'rejected'];

/**
 * The filter is held by the caller. isEmpty speaks of the whole log and not of the chosen filter,
 * so a filter without matches leaves the clear button usable.
 */
export type ActivityFilterBarProps = { filter: ActivityTab; onChange: (filter: ActivityTab) => void; isEmpty: boolean };

/**
 * Choosing a segment goes straight to onChange, while the clear button only opens a question:
 * clearActivity runs when that is confirmed.
 */
export function ActivityFilterBar({ filter, onChange, isEmpty }: ActivityFilterBarProps) {
  const { t } = useTranslator();
  // Also set by the dialog itself through onOpenChange, so dismissing the question puts it back to
  // false and the button can ask again.
  const [isAsking, setIsAsking] = useState(false);
  return (
    <div className="flex shrink-0 flex-wrap items-center justify-between gap-y-2 border-line border-b pr-2 pb-3 pl-4">
      <SegmentedControl
        size="sm"
        label={t('activity.filterLabel')}
        value={filter}
        onChange={onChange}
        options={ACTIVITY_FILTERS.map((value) => ({ value, label: t(`activity.filters.${value}`) }))}
      />
      <Button variant="ghost" size="sm" disabled={isEmpty} onClick={() => setIsAsking(true)}>
        <Trash2 aria-hidden />
        {t('activity.clear')}
      </Button>
      <ConfirmDialog
        open={isAsking}
        onOpenChange={setIsAsking}
        title={t('activity.clearTitle')}
        description={t('activity.clearBody')}
        confirmLabel={t('activity.clear')}
        onConfirm={clearActivity}
      />
    </div>
  );
}
