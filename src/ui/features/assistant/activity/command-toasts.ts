// Tells of a send or a read while it happens. Each toast of a command takes the place of the one before.
import type { ActivityEntry } from '../../../../shared/assistant/activity-entry';
import { openActivity } from '../../../logic/dialogs/dialog-store';
import {
  activitySummaryPlain,
  activitySummaryText,
  serviceNameOfActivity,
} from '../../../logic/formatters/activity-summary';
import { activityErrorText, activityTypeLabel } from '../../../logic/model/activity-labels';
import { toast } from '../../../logic/toasts/toast-queue';
import { teamMemberName } from '../../../state/live-resources/team-status';
import { onActivityEntry } from '../../../state/store/activity';
import { useAppStore } from '../../../state/store/app-store';
import { getTranslator } from '../../../texts/ui-translator';

/**
 * Other types, such as unread.list, never raise a toast.
 */
const NOTIFIED_COMMAND_TYPES: readonly string[] = ['message.send', 'conversation.read'];
const MAX_REMEMBERED = 200;

/**
 * A team member comes before the origin, with a general word if the name is not known. Without a
 * member, anything but web counts as the AI, a missing origin included.
 */
function whoGave({ origin, actorId }: ActivityEntry): string {
  const { t } = getTranslator();
  if (actorId) return teamMemberName(actorId) ?? t('activity.actor.memberFallback');
  return t(origin === 'web' ? 'activity.origin.webShort' : 'activity.origin.aiShort');
}

/**
 * The command's id is also the toast's id, which is how a later toast replaces the earlier one.
 * Translator, services and catalog are read anew each time, so the text follows the current
 * language and names.
 */
function showToast(entry: ActivityEntry) {
  const translator = getTranslator();
  const { t } = translator;
  const { services, catalog } = useAppStore.getState();
  const { commandId: id, type, status, errorCode } = entry;
  const service = serviceNameOfActivity(translator, entry, services, catalog);
  const summary = activitySummaryPlain(activitySummaryText(translator, entry, service));
  const title = t('activity.toastRunning', { who: whoGave(entry), summary });
  // A missing service is dropped together with its separator: Send message stands alone when there
  // is none.
  const description = [activityTypeLabel(translator, type), service].filter(Boolean).join(' · ');

  if (status === 'succeeded') {
    toast.success(title, { id, description });
  } else if (status === 'failed' || status === 'rejected') {
    // The reason replaces the usual description, which returns only when there is no text for the
    // error code.
    toast.error(title, null, { id, description: activityErrorText(translator, errorCode) ?? description });
  } else {
    toast.progress(title, { id, description, action: { label: t('toast.view'), onClick: () => openActivity(id) } });
  }
}

/** Answers the function that ends it. */
export function startCommandToasts() {
  // Commands whose beginning was told. Only these get a toast for their end, so a command that
  // began under the lock or before the start stays silent later on.
  const toasted = new Set<string>();
  return onActivityEntry(({ entry, previous }) => {
    const { commandId, type, status } = entry;
    const { lock, settings } = useAppStore.getState();
    if (lock.locked || !settings.ai.notifyOnCommand || !NOTIFIED_COMMAND_TYPES.includes(type)) return;
    if (toasted.has(commandId)) {
      // Tells of the end once: going from received to running changes nothing in the toast, and a
      // repeated entry with the same final status is skipped.
      if (status !== previous?.status && status !== 'received' && status !== 'running') showToast(entry);
    } else if (!previous) {
      // A command seen for the first time, whatever its status: one that is refused at once
      // arrives here and is told of directly.
      toasted.add(commandId);
      // A Set keeps the order of insertion, so the first value is the oldest. The 201st command
      // pushes out the first, whose later entries are then passed over.
      if (toasted.size > MAX_REMEMBERED) toasted.delete(toasted.values().next().value!);
      showToast(entry);
    }
  });
}
