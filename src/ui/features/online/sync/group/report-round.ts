// Tells how the round ended that the user asked for.
import type { SyncStatus } from '../../../../../shared/online/sync-status';
import type { AppTextKey } from '../../../../logic/actions/attempt';
import type { Settled } from '../../../../logic/actions/settle-action';
import { toast } from '../../../../logic/toasts/toast-queue';
import { getTranslator } from '../../../../texts/ui-translator';
import { isPauseCode, statusErrorText } from './status-facts';

type RoundTitles = { done: AppTextKey; failed: AppTextKey; paused?: AppTextKey };

/** Answers whether it went well. */
export function reportRound(result: Settled<SyncStatus>, { done, failed, paused }: RoundTitles): boolean {
  const { t } = getTranslator();
  const description = result.ok ? statusErrorText(result.value, t) : result.error;
  if (description === null) toast.success(t(done));
  else if (paused && result.ok && isPauseCode(result.value.error?.code)) toast.info(t(paused), { description });
  else toast.error(t(failed), description);
  return description === null;
}
