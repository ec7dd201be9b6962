// Past sessions, and what keeps a session safe.
import { Bell, Hash, History, KeyRound, ShieldCheck } from 'lucide-react';
import { useState } from 'react';
import type { LiveViewHistoryEntry } from '../../../../../shared/sharing/live-view-status';
import { Button } from '../../../../kit/controls/button';
import { Spinner } from '../../../../kit/controls/spinner';
import { ConfirmDialog } from '../../../../kit/dialogs/confirm-dialog';
import { ServiceIconTile } from '../../../../kit/icons/service-icon-tile';
import { StatusBadge } from '../../../../kit/icons/status-badge';
import { SettingsStack } from '../../../../kit/settings-pages/settings-page-header';
import { EmptyState } from '../../../../kit/settings-widgets/empty-state';
import { LoadFailure } from '../../../../kit/settings-widgets/load-failure';
import { SettingsSection } from '../../../../kit/settings-widgets/settings-section';
import { toast } from '../../../../logic/toasts/toast-queue';
import { useAppStore } from '../../../../state/store/app-store';
import { useCatalogEntry } from '../../../../state/store/use-catalog-entry';
import { formatDate } from '../../../../texts/time-format';
import { clearLiveViewHistory, loadLiveViewHistory } from '../live-view-actions';
import { useLiveViewStore } from '../live-view-store';
import { useLiveViewTranslator } from '../live-view-translator';
import {
  durationWords,
  elapsedBetween,
  joinFacts,
  liveViewEndReasonText,
  liveViewRouteKey,
  pastStreamText,
  viewerDeviceText,
} from '../session-texts';
import { FactList } from './fact-list';
import { ModeBadge } from './mode-badge';

/**
 * How many of the newest sessions are shown before the button for the whole list is used.
 */
const FIRST_ENTRIES = 8;

export const HistoryTab = () => (
  <SettingsStack>
    <LiveViewHistorySection />
    <LiveViewHowList />
  </SettingsStack>
);

/**
 * Owns the clearing of the history and its question, while Entries reads the list from the same
 * store on its own. Nothing is passed between the two, so the list follows whatever the store
 * holds.
 */
function LiveViewHistorySection() {
  const { t } = useLiveViewTranslator();
  // False for a history that is not loaded (null) as well as for an empty one, so the button to
  // clear is offered only when there is something to clear.
  const hasEntries = useLiveViewStore(({ history }) => Boolean(history?.length));
  const [isConfirming, setConfirming] = useState(false);
  // Runs only after the confirmation, as the dialog's onConfirm. Success and failure each get
  // their own toast here.
  async function clear() {
    const isCleared = await clearLiveViewHistory();
    if (isCleared) toast.success(t('history.cleared'));
    else toast.error(t('results.generic'));
    // Hands the outcome on to the dialog, which would otherwise get undefined for a failure and a
    // success alike.
    return isCleared;
  }
  return (
    <div className="flex flex-col gap-3">
      <div className="flex min-h-8 items-center gap-3">
        <p className="flex-1 text-body-sm text-muted">{t('history.description')}</p>
        {hasEntries && (
          <Button size="sm" variant="ghost" onClick={() => setConfirming(true)}>
            {t('history.clear')}
          </Button>
        )}
      </div>
      <Entries />
      <ConfirmDialog
        open={isConfirming}
        onOpenChange={setConfirming}
        title={t('history.clearTitle')}
        description={t('history.clearBody')}
        confirmLabel={t('history.clearConfirm')}
        onConfirm={clear}
      />
    </div>
  );
}

/**
 * Goes through the states in turn: not loaded, empty, filled. The hooks stand above the first
 * return because React needs them called in the same order on each render.
 */
function Entries() {
  const { t } = useLiveViewTranslator();
  const history = useLiveViewStore((state) => state.history);
  // Looked at only while history is null. If a later load fails with a list already in the store,
  // that list stays on screen instead of giving way to the failure notice.
  const hasFailed = useLiveViewStore((state) => state.historyStatus === 'error');
  // Goes from false to true and has no way back here, so the full list stays open until this
  // component is unmounted.
  const [showsAll, setShowsAll] = useState(false);
  // Null means that no history has arrived yet, which is not the same as an empty list. Without
  // this check first, reading the length below would throw.
  if (history === null)
    return hasFailed ? (
      <LoadFailure title={t('history.failed')} retry={loadLiveViewHistory} />
    ) : (
      <Spinner className="mx-auto my-6" />
    );
  if (history.length === 0)
    return <EmptyState icon={<History aria-hidden />} title={t('history.empty')} body={t('history.emptyBody')} />;
  // toSorted returns a new array, which matters because history belongs to the store and sort
  // would reorder it in place. The later end comes first: for one ending at 10:00 and other at
  // 12:00 the difference is positive, so the session of 12:00 moves ahead.
  const newestFirst = history.toSorted((one, other) => Date.parse(other.endedAt) - Date.parse(one.endedAt));
  // With 12 entries this gives 8, and 12 after the button. With exactly 8 the slice is already the
  // whole list, so the button below is left out.
  const shown = showsAll ? newestFirst : newestFirst.slice(0, FIRST_ENTRIES);
  // The key joins sid and endedAt, so entries with the same sid stay apart as long as they ended
  // at different times. The button names the whole number of entries, such as 12, and not the 4
  // still hidden.
  return (
    <>
      <SettingsSection>
        <ul aria-label={t('history.title')} className="divide-y divide-line">
          {shown.map((entry) => (
            <LiveViewHistoryRow key={`${entry.sid} ${entry.endedAt}`} entry={entry} />
          ))}
        </ul>
      </SettingsSection>
      {shown.length < history.length && (
        <Button size="sm" variant="ghost" className="self-center" onClick={() => setShowsAll(true)}>
          {t('history.showAll', { count: history.length })}
        </Button>
      )}
    </>
  );
}

/**
 * An entry holds the account's id and service type but this row takes the name and icon from the
 * present state of the app, so a service renamed since then appears under its new name.
 */
function LiveViewHistoryRow({ entry }: { entry: LiveViewHistoryEntry }) {
  const translator = useLiveViewTranslator();
  const { t, lang } = translator;
  const { serviceType, startedAt, endedAt, captureMismatch } = entry;
  // Undefined once the account is no longer among the services. The row then says that the service
  // was removed and gets no icon of its own.
  const service = useAppStore(({ services }) => services.find(({ id }) => id === entry.account));
  const typeName = useCatalogEntry(serviceType)?.name;
  // Falls back step by step: the service's own name, the name of its type in the catalog, and at
  // last the raw type. So the row has something to show even for a removed service whose type the
  // catalog doesn't know.
  const name = service?.name ?? typeName ?? serviceType;
  // The result is a text key. Where there is none, the row simply has no badge for the route.
  const route = liveViewRouteKey(entry);
  // captureMismatch is a count and is tested with a ternary on purpose: with && a count of 0 would
  // be rendered as the digit "0". Zero and a missing value both give null here.
  return (
    <li className="flex items-center gap-3 px-4 py-2.5">
      <ServiceIconTile type={serviceType} name={name} icon={service?.iconDataUrl} size={28} />
      <div className="min-w-0 flex-1 text-muted">
        <p className="text-body-sm">
          <span className="font-medium text-foreground">{name}</span>
          {` · ${joinFacts(!service && t('history.removedService'), viewerDeviceText(entry.viewer, translator))}`}
        </p>
        <p className="text-caption">
          {joinFacts(
            formatDate(startedAt, lang, true),
            durationWords(elapsedBetween(startedAt, endedAt), translator),
            liveViewEndReasonText(entry.reason, translator),
            pastStreamText(entry, translator),
          )}
        </p>
      </div>
      <div className="flex max-w-48 flex-wrap justify-end gap-1.5">
        <ModeBadge mode={entry.mode} />
        {route && <StatusBadge>{t(route)}</StatusBadge>}
        {captureMismatch ? (
          <span className="flex" title={t('history.captureMismatchHint')}>
            <StatusBadge tone="warning">{t('history.captureMismatch', { count: captureMismatch })}</StatusBadge>
          </span>
        ) : null}
      </div>
    </li>
  );
}

/**
 * Fixed facts that depend on no state. None of them has an info of its own; the longer explanation
 * hangs on the title of the section.
 */
function LiveViewHowList() {
  const { t } = useLiveViewTranslator();
  return (
    <SettingsSection title={t('how.title')} info={t('how.info')}>
      <div className="px-4 py-3">
        <FactList
          facts={[
            { Icon: KeyRound, text: t('how.pin') },
            { Icon: ShieldCheck, text: t('how.e2e') },
            { Icon: Bell, text: t('how.indicator') },
            { Icon: Hash, text: t('how.code') },
          ]}
        />
      </div>
      <p className="px-4 py-3 text-caption text-muted">{t('page.privacy')}</p>
    </SettingsSection>
  );
}
