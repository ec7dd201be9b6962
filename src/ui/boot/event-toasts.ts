// Toasts about what the core has just told.

import { clipCodePoints } from '../../shared/base/cut-text';
import { TOAST_COPY_TEXT_MAX, type ToastMessage } from '../../shared/bridge/ui-messages';
import type { HubStatus } from '../../shared/online/hub-status';
import type { DownloadItem } from '../../shared/services/download-item';
import { ownerResource } from '../features/online/owner/owner-status';
import { copyToClipboard } from '../kit/controls/clipboard';
import { downloadAction, reconnectHub } from '../logic/actions/core-requests';
import { downloadTransitions } from '../logic/formatters/downloads';
import { type ToastAction, toast } from '../logic/toasts/toast-queue';
import { accountStatusResource, isSignedOut } from '../state/live-resources/account-status';
import { getTranslator } from '../texts/ui-translator';

const copyAction = (text: string): ToastAction => ({
  label: getTranslator().t('toastLane.copy'),
  onClick: async () => {
    const isCopied = await copyToClipboard(clipCodePoints(text, TOAST_COPY_TEXT_MAX));
    if (isCopied) toast.success(getTranslator().t('toastLane.copied'));
  },
});

export function showCoreToast({ kind, message, copyText, stays }: ToastMessage) {
  const options = { ...(copyText && { action: copyAction(copyText) }), ...(stays && { duration: 0 }) };
  if (kind === 'error') toast.error(message, undefined, options);
  else if (kind === 'success') toast.success(message, options);
  else toast.info(message, options);
}

export function notifyHubConnection(previous: HubStatus, { connection }: HubStatus) {
  if (previous.connection === connection) return;
  const { t } = getTranslator();
  if (connection === 'connected') toast.dismiss('hub');
  if (connection === 'revoked') toast.error(t('toast.hubRevoked'), undefined, { id: 'hub' });
  if (connection === 'replaced') {
    toast.info(t('toast.hubReplaced'), {
      id: 'hub',
      duration: 10_000,
      action: { label: t('settings.ai.takeOver'), onClick: () => void reconnectHub() },
    });
  }
}

/** A download runs on after a sign-out, and somebody else may be there when it ends. */
function isOwnerHere(): boolean {
  return !isSignedOut(accountStatusResource.get().data) && ownerResource.get().data?.state !== 'mismatch';
}

export function notifyDownloadTransitions(previous: readonly DownloadItem[], downloads: readonly DownloadItem[]) {
  if (!isOwnerHere()) return;
  const { t } = getTranslator();
  const { completed, failed } = downloadTransitions(previous, downloads);
  for (const { id, filename } of downloads) {
    if (completed.includes(id)) {
      toast.success(t('downloads.completedToast', { name: filename }), {
        id: `dl-${id}`,
        action: { label: t('downloads.open'), onClick: () => void downloadAction('open', id) },
      });
    } else if (failed.includes(id)) {
      toast.error(t('downloads.failedToast', { name: filename }), undefined, { id: `dl-${id}` });
    }
  }
}
