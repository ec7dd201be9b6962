// The activity log, in a panel along the right edge of the window.
import { Activity } from 'lucide-react';
import { Dialog } from 'radix-ui';
import { useEffect, useState } from 'react';
import { cn } from '../../../kit/controls/class-names';
import { useBoxEntry } from '../../../kit/dialogs/box-ready';
import {
  DIALOG_BOX_CLASS,
  DIALOG_SCRIM_CLASS,
  DialogCloseButton,
  DialogDescription,
  DialogHeader,
  DialogRoot,
  DialogTitle,
  useFocusReturn,
} from '../../../kit/dialogs/dialog';
import { returnFocus } from '../../../kit/dialogs/focus-return';
import { closeActivity, useDialogInput, useIsDialogOpen } from '../../../logic/dialogs/dialog-store';
import { type ActivityTab, filterActivity } from '../../../logic/model/activity-labels';
import { useAppStore } from '../../../state/store/app-store';
import { isServiceViewShowing } from '../../../state/store/selectors';
import { useTranslator } from '../../../texts/ui-translator';
import { ActivityFilterBar } from './activity-filter-bar';
import { ActivityList } from './activity-list';

/**
 * Looked up at the time of closing and not kept, so that it finds the button that is on the page
 * then.
 */
const activityButton = () => document.querySelector('[data-testid="sidebar-activity"]');

/**
 * Whether the panel is open is known to the dialog store alone. Escape or a click outside arrives
 * through onOpenChange and is passed on as closeActivity; a request to open is ignored here.
 */
export function ActivityPanel() {
  return (
    <DialogRoot open={useIsDialogOpen('activity')} onOpenChange={(isOpen) => !isOpen && closeActivity()}>
      <Dialog.Portal>
        <Dialog.Overlay className={DIALOG_SCRIM_CLASS} />
        <ActivityBox />
      </Dialog.Portal>
    </DialogRoot>
  );
}

/** The portal hands in what it needs to let the box fade out. */
function ActivityBox(fromPortal: object) {
  const { t } = useTranslator();
  // The box stays invisible as long as the hook answers opacity-0, and slides in once that
  // changes.
  const isCovered = useBoxEntry() !== 'opacity-0';
  const { onOpenAutoFocus, onCloseAutoFocus } = useFocusReturn({});
  return (
    <Dialog.Content
      {...fromPortal}
      onOpenAutoFocus={onOpenAutoFocus}
      onCloseAutoFocus={(event) => {
        // The usual return of the focus goes first. If it has prevented the default, it has dealt
        // with the event and nothing more may move the focus. Otherwise the default of the dialog
        // library is stopped too, and the sidebar button is offered as the place to go.
        onCloseAutoFocus(event);
        if (event.defaultPrevented) return;
        event.preventDefault();
        returnFocus(null, activityButton, isServiceViewShowing); // a toast that led here is gone by now
      }}
      data-testid="activity-panel"
      className={cn(
        DIALOG_BOX_CLASS,
        'top-13 right-3 bottom-3 left-auto mx-0 h-auto w-[460px] max-w-[calc(100vw-24px)]',
        isCovered ? 'animate-panel-in' : 'opacity-0',
      )}
    >
      <ActivityPanelBody />
      <DialogCloseButton label={t('common.close')} />
    </Dialog.Content>
  );
}

/**
 * Holds the filter and hands the same entries to the bar and the list. The list is keyed by the
 * filter, so a change of filter mounts a new one: its page limit, its scroll position and its
 * record of which entries are fresh all start over.
 */
function ActivityPanelBody() {
  const { t, tp } = useTranslator();
  const entries = useAppStore((state) => state.activity);
  // Null when the panel was opened without a certain command. The id can also change while the
  // panel is open.
  const focusedId = useDialogInput('activity')?.commandId ?? null;
  const [filter, setFilter] = useState<ActivityTab>('all');

  useEffect(() => {
    // Read from the store directly instead of from entries. As a dependency, entries would run
    // this again with every new command and could undo a filter that the user chose in the
    // meantime.
    const focused = useAppStore.getState().activity.filter(({ commandId }) => commandId === focusedId);
    // Keeps the filter if it shows the wanted command and otherwise falls back to all. Under
    // Failed, a command that succeeded switches to all; one that failed leaves the filter alone.
    if (focusedId) setFilter((now) => (filterActivity(focused, now).length > 0 ? now : 'all'));
  }, [focusedId]);

  return (
    <>
      <DialogHeader className="px-4 pr-12 pb-3">
        <div className="flex items-center gap-2">
          <Activity aria-hidden className="size-[18px] text-accent-text" />
          <DialogTitle>{t('activity.title')}</DialogTitle>
          <span className="text-caption text-muted tabular-nums">{tp('activity.count', entries.length)}</span>
        </div>
        <DialogDescription>{t('activity.subtitle')}</DialogDescription>
      </DialogHeader>
      <ActivityFilterBar filter={filter} onChange={setFilter} isEmpty={entries.length === 0} />
      <ActivityList key={filter} entries={entries} filter={filter} focusedId={focusedId} />
    </>
  );
}
