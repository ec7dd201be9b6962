// Saves an option of live view, and tells how it went.

import { useRef, useState } from 'react';
import type { LiveViewStatus } from '../../../../../shared/sharing/live-view-status';
import { useRunning } from '../../../../kit/controls/use-running';
import { toast } from '../../../../logic/toasts/toast-queue';
import { type LiveViewOptions, setLiveViewOptions } from '../live-view-actions';
import { liveViewResource } from '../live-view-store';
import { useLiveViewTranslator } from '../live-view-translator';
import { toastFailure } from '../result-texts';

/**
 * Offers two ways to save live view options, both through setLiveViewOptions and both ending in a
 * toast. The saver reports isSaving while its request runs and shows nothing early. The pending
 * choice shows the new value at once, then falls back to the status after a refresh or a failure.
 */
export function useLiveViewOptionSaver() {
  const { t } = useLiveViewTranslator();
  const [running, run] = useRunning<'save'>();
  async function save(options: LiveViewOptions) {
    const result = await run('save', () => setLiveViewOptions(options));
    if (result.ok) toast.success(t('options.saved'));
    else toastFailure(t('options.failed'), result);
  }
  return { isSaving: running !== null, save };
}

/** A choice that shows at once. Of several quick ones only the last is answered. */
export function usePendingChoice<Name extends 'inputPolicy' | 'newServicePermission'>(
  status: LiveViewStatus,
  name: Name,
  tell: { saved(value: LiveViewStatus[Name]): void; failedTitle: string },
) {
  const [pending, setPending] = useState<LiveViewStatus[Name] | null>(null);
  // Numbers the choices. If a second one starts while the first is being saved, the first finds 1
  // against 2 and stops without a toast.
  const latest = useRef(0);
  const shown = pending ?? status[name];

  async function choose(value: LiveViewStatus[Name]) {
    if (value === shown) return;
    const turn = ++latest.current;
    // Shown before the request starts, so the control doesn't wait for the answer.
    setPending(value);
    const result = await setLiveViewOptions({ [name]: value });
    if (turn !== latest.current) return;
    if (result.ok) {
      tell.saved(value);
      // Awaited before the pending value is cleared; otherwise the old status would show briefly.
      await liveViewResource.refresh();
    } else toastFailure(tell.failedTitle, result);
    // Checked again because another choice may have been made during the refresh, and its pending
    // value must stay.
    if (turn === latest.current) setPending(null);
  }

  return [shown, choose] as const;
}
