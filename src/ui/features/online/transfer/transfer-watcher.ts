// Keeps the store in step with the core, and notices what the user should be told.
import {
  isTransferPhaseActive,
  type TransferProgress,
  type TransferStatus,
} from '../../../../shared/online/transfer-status';
import { getBridge, hasBridge } from '../../../state/bridge/bridge';
import { readyIncomingTransfers } from './transfer-rules';
import {
  applyTransferProgress,
  applyTransferStatus,
  loadIncomingTransfers,
  loadTransferHistory,
  loadTransferStatus,
  useTransferStore,
} from './transfer-store';
import type { transferToasts } from './transfer-toasts';

const RELOAD_DELAY_MS = 120;
const { getState, setState } = useTransferStore;

const isUnderReview = (id: string) => getState().review.open && getState().review.id === id;
const outlineOf = ({ incomingCount, outgoing }: TransferStatus) =>
  JSON.stringify([incomingCount, outgoing.map(({ phase, status }) => [phase, status])]);

export function startTransferWatcher(handlers: typeof transferToasts): () => void {
  if (!hasBridge()) return () => {};
  let isStopped = false;
  let reloadTimer: ReturnType<typeof setTimeout> | undefined;

  async function reload() {
    reloadTimer = undefined;
    // The history first: a review must find there what has become of a transfer that is gone from the list.
    await loadTransferHistory();
    await loadIncomingTransfers();
    for (const transfer of readyIncomingTransfers(getState().incoming)) {
      const { id, status, phase } = transfer;
      const news = `${id} ${status}`;
      if (isStopped || phase || getState().announced.includes(news) || isUnderReview(id)) continue;
      setState(({ announced }) => ({ announced: [...announced, news] }));
      if (status === 'ready') handlers.incoming(transfer);
      else handlers.incomingStopped(transfer);
    }
  }

  function reloadSoon() {
    reloadTimer ??= setTimeout(reload, RELOAD_DELAY_MS);
  }

  async function statusPushed(next: TransferStatus) {
    const { status: before, incoming } = getState();
    applyTransferStatus(next);
    // One that is accepted or cannot be opened yet is not counted, so its end or its opening changes no number.
    const hasUncounted = incoming.length > next.incomingCount;
    if (!before || hasUncounted || outlineOf(before) !== outlineOf(next)) reloadSoon();

    for (const transfer of before?.outgoing ?? []) {
      const current = next.outgoing.find(({ localId }) => localId === transfer.localId);
      if (current?.phase === 'waiting' && transfer.phase !== 'waiting') handlers.uploaded(current);
      if (current) continue;
      await loadTransferHistory();
      const entry = getState().history.find(
        ({ id, direction }) => direction === 'outgoing' && id === (transfer.id ?? transfer.localId),
      );
      if (!isStopped) handlers.outgoingClosed(transfer, entry);
    }
  }

  function progressPushed(event: TransferProgress) {
    const { key, direction, phase } = event;
    applyTransferProgress(event);
    if (direction === 'incoming' && (phase === 'done' || phase === 'failed') && !isUnderReview(key)) {
      handlers.incomingFinished(key, phase, getState().incoming.find(({ id }) => id === key)?.from.name);
    }
    if (!isTransferPhaseActive(phase)) reloadSoon();
  }

  const ends = [getBridge().on('transfer:changed', statusPushed), getBridge().on('transfer:progress', progressPushed)];
  void loadTransferStatus().then(reload);
  return () => {
    isStopped = true;
    clearTimeout(reloadTimer);
    for (const end of ends) end();
  };
}
