// What the page knows of transfers, and every request that it makes about them.
import type { TransferAcceptInput, TransferSendInput } from '../../../../shared/bridge/requests/transfer';
import type {
  IncomingTransfer,
  TransferHistoryEntry,
  TransferPeer,
  TransferProgress,
  TransferStatus,
} from '../../../../shared/online/transfer-status';
import { getBridge } from '../../../state/bridge/bridge';
import { createUiStore } from '../../../state/store/ui-store';
import { readyIncomingTransfers } from './transfer-rules';

export type TransferUiState = {
  status: TransferStatus | null;
  /**
   * Kept as one object, so that the state, the peers and the error change in a single step.
   */
  peers: { state: 'idle' | 'loading' | 'ready' | 'error'; data: readonly TransferPeer[]; error: unknown };
  incoming: readonly IncomingTransfer[];
  incomingLoaded: boolean;
  history: readonly TransferHistoryEntry[];
  historyLoaded: boolean;
  progress: Readonly<Record<string, TransferProgress>>;
  /**
   * `nonce` grows with each opening, which tells two openings with the same services and target
   * apart.
   */
  send: { open: boolean; serviceIds: readonly string[]; target: string | null; nonce: number };
  review: { open: boolean; id: string | null };
  /** The incoming transfers that have had their toast, each with its status. */
  announced: readonly string[];
  /** By transfer: the user's services when it was accepted. Those that came since are its own. */
  beforeImport: Readonly<Record<string, readonly string[]>>;
  /**
   * The `at` of the last attention that came with a status, kept so that the same click does not
   * open the review twice.
   */
  attentionSeen: string | null;
};

/**
 * Upper limit for the progress entries that are held, enforced each time an event comes in.
 */
const TRANSFER_PROGRESS_KEYS_MAX = 40;

export const useTransferStore = createUiStore<TransferUiState>({
  status: null,
  peers: { state: 'idle', data: [], error: null },
  incoming: [],
  incomingLoaded: false,
  history: [],
  historyLoaded: false,
  progress: {},
  send: { open: false, serviceIds: [], target: null, nonce: 0 },
  review: { open: false, id: null },
  announced: [],
  beforeImport: {},
  attentionSeen: null,
});
const { getState, setState } = useTransferStore;

/** A click on the desktop's notice comes with the status. One from before this page was loaded is only noted. */
export function applyTransferStatus(status: TransferStatus) {
  // Both values are read before the new status is written, since the comparison below needs the
  // old ones.
  const { status: before, attentionSeen } = getState();
  const { attention } = status;
  setState({ status, attentionSeen: attention?.at ?? attentionSeen });
  // Three cases: an attention in the very first status is noted but opens nothing, one whose `at`
  // was seen before is passed over, and a new one opens the review. A status without attention
  // keeps the last `at`, so an old click that returns later still counts as seen.
  if (before && attention && attention.at !== attentionSeen) openTransferReview(attention.incomingId);
}

/**
 * Stores the newest event under its key and then trims the map. With 41 keys the surplus is 1, and
 * the first key that is not under review goes. An event for a known key replaces the value but
 * keeps its place, so age counts from the first event, not the latest.
 */
export const applyTransferProgress = (event: TransferProgress) =>
  setState(({ progress, review }) => {
    const next = { ...progress, [event.key]: event };
    const keys = Object.keys(next);
    const surplus = Math.max(0, keys.length - TRANSFER_PROGRESS_KEYS_MAX);
    // The transfer under review is skipped before the surplus is cut off, so its progress does not
    // vanish from the open dialog.
    for (const key of keys.filter((known) => known !== review.id).slice(0, surplus)) delete next[key];
    return { progress: next };
  });

/** What is held stays when it fails. */
const quietly = (load: () => Promise<void>) => () => load().catch(() => {});

/**
 * Goes through applyTransferStatus and not straight to setState, so a loaded status follows the
 * same rule for clicks as one that is pushed.
 */
export const loadTransferStatus = quietly(async () => applyTransferStatus(await getBridge().invoke('transfer:status')));
/**
 * The flag is set together with the list and only after a good answer. While it is false, an empty
 * list means that nothing is known yet, not that nothing has arrived.
 */
export const loadIncomingTransfers = quietly(async () =>
  setState({ incoming: await getBridge().invoke('transfer:incoming'), incomingLoaded: true }),
);
export const loadTransferHistory = quietly(async () =>
  setState({ history: await getBridge().invoke('transfer:history'), historyLoaded: true }),
);

/**
 * Unlike the quiet loaders this one records its failure, because the page shows it. The peers
 * already held stay through loading and errors; only a good answer replaces them.
 */
export async function loadTransferPeers() {
  setState(({ peers }) => ({ peers: { ...peers, state: 'loading', error: null } }));
  try {
    setState({ peers: { state: 'ready', data: await getBridge().invoke('transfer:peers'), error: null } });
  } catch (error) {
    setState(({ peers }) => ({ peers: { ...peers, state: 'error', error } }));
  }
}

/**
 * Does not catch, so the caller has to report a refusal. On success just the one peer is swapped
 * for the answer, and the others keep their place.
 */
export async function trustTransferPeer(id: string, fingerprint: string) {
  const trusted = await getBridge().invoke('transfer:trustPeer', id, fingerprint);
  setState(({ peers }) => ({
    peers: { ...peers, data: peers.data.map((peer) => (peer.desktopClientId === id ? trusted : peer)) },
  }));
}

/**
 * A refused request rejects to the caller and skips the reload. Afterwards the status is loaded
 * because the outgoing transfers come with it; a failure there is swallowed and does not make the
 * send look failed.
 */
export async function sendTransfer(input: TransferSendInput) {
  await getBridge().invoke('transfer:send', input);
  await loadTransferStatus();
}

export async function acceptTransfer(id: string, input: TransferAcceptInput, serviceIdsBefore: readonly string[]) {
  // Written before the request, since the import may add services before the answer is back, and
  // those could then no longer be told from the user's own. Entries in `announced` begin with the
  // id of their transfer, hence the comparison by prefix.
  setState(({ beforeImport, announced }) => ({
    beforeImport: { ...beforeImport, [id]: serviceIdsBefore },
    announced: announced.filter((news) => !news.startsWith(id)), // it may stop again
  }));
  const accepted = await getBridge().invoke('transfer:accept', id, input);
  // The transfer is replaced and not removed, so its row can go on to show the phase. The update
  // starts from the list as it is now, which keeps changes made while the request ran.
  setState(({ incoming }) => ({ incoming: incoming.map((transfer) => (transfer.id === id ? accepted : transfer)) }));
}

/**
 * The transfer leaves the list only once the request has succeeded; after a failure it is still
 * there to be tried again. The status and the history are then loaded side by side, and neither
 * can reject.
 */
export async function rejectTransfer(id: string) {
  await getBridge().invoke('transfer:reject', id);
  setState(({ incoming }) => ({ incoming: incoming.filter((transfer) => transfer.id !== id) }));
  await Promise.all([loadTransferStatus(), loadTransferHistory()]);
}

/**
 * Changes nothing by itself: the row disappears when the reloaded status no longer has the
 * transfer.
 */
export async function cancelTransfer(localId: string) {
  await getBridge().invoke('transfer:cancel', localId);
  await Promise.all([loadTransferStatus(), loadTransferHistory()]);
}

/**
 * Starts afresh each time: services or a target left out of the call are reset and not carried
 * over from the last opening.
 */
export const openTransferSend = ({
  serviceIds = [],
  target = null,
}: {
  serviceIds?: readonly string[];
  target?: string | null;
} = {}) => setState(({ send }) => ({ send: { open: true, serviceIds, target, nonce: send.nonce + 1 } }));
/**
 * Clears only the flag and keeps the choice until the next opening replaces it.
 */
export const closeTransferSend = () => setState(({ send }) => ({ send: { ...send, open: false } }));

/**
 * Takes the given id, else the first ready transfer, else null. The dialog opens at once with the
 * list that is held, and the reload fills it in afterwards. That reload does not change the chosen
 * id.
 */
export function openTransferReview(id?: string) {
  setState(({ incoming }) => ({ review: { open: true, id: id ?? readyIncomingTransfers(incoming)[0]?.id ?? null } }));
  void loadIncomingTransfers();
}
export const selectTransferReview = (id: string) => setState(({ review }) => ({ review: { ...review, id } }));
/**
 * The id survives the closing, so the progress of that transfer stays exempt from trimming until
 * another review is opened or selected.
 */
export const closeTransferReview = () => setState(({ review }) => ({ review: { ...review, open: false } }));
