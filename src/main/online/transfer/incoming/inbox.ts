// Keeps the list of open incoming transfers in step with the server, and tells the user of each that is ready.
import {
  isAwaitingImport,
  type TransferReason,
  type TransferState,
  type TransferStatus,
} from '../../../../shared/online/transfer-status';
import { apiErrorMeta } from '../api/api-error';
import type { TransferApi } from '../api/transfer-api';
import type { FailureReason } from '../api/wire-formats';
import { namesForNotice } from '../notice-names';
import { PackageError } from '../package/package-errors';
import type { ImportJournal } from '../stores/import-journal';
import type { TmpFolders } from '../stores/tmp-folders';
import type { TransferJournal } from '../stores/transfer-journal';
import type { OwnComputer, TransferDeps } from '../transfer-deps';
import { errorFor } from '../transfer-errors';
import type { TransferText } from '../transfer-texts';
import { type Envelopes, KeyUnavailableError } from './envelope';
import { historyEntryOf, type Item, newItem } from './items';

/**
 * Merges each server listing into a map of items, opens the manifests of new ones, raises a notice
 * for each that waits, and writes its history entry when it is over. refresh is the main path: it
 * updates or adds items, runs open and offerNotice on them, then closes those that vanished
 * through recordFinal and forget. Items are shared mutable objects, so whoever runs an import sets
 * phase and error on the same object that refresh reads. isImporting makes refresh leave a
 * transfer alone while its import is under way.
 */
export type InboxDeps = Pick<TransferDeps, 'notify' | 'focusApp' | 'log'> &
  Pick<OwnComputer, 'changed'> & {
    api: TransferApi;
    journal: Pick<TransferJournal, 'addHistory'>;
    importJournal: Pick<ImportJournal, 'read'>;
    tmp: Pick<TmpFolders, 'remove'>;
    envelopes: Pick<Envelopes, 'openManifest'>;
    isImporting: (id: string) => boolean;
    text: TransferText;
    nowIso: () => string;
  };

export function createInbox(deps: InboxDeps) {
  const { api, journal, importJournal, tmp, envelopes, isImporting, text, nowIso, changed, log } = deps;
  const items = new Map<string, Item>();
  /** Imported or declined here. A list that is older than that, or a server that has not heard yet, still names them. */
  const decided = new Set<string>();
  let attention: TransferStatus['attention'] = null;
  // Listings are numbered when they are requested, and an answer older than the last applied one
  // is dropped. If refresh 1 and 2 overlap and 2 answers first, appliedListing becomes 2, and the
  // late answer of 1 returns without touching the items.
  let latestListing = 0;
  let appliedListing = 0;

  function record(item: Item, status: TransferState, reason: TransferReason | null = null) {
    // The first ending recorded for an item wins, so a failure noted here is not overwritten by
    // what the server says later.
    if (item.isRecorded) return;
    item.isRecorded = true;
    journal.addHistory(historyEntryOf(item, { status, reason, finishedAt: nowIso() }));
  }

  /** For one that the server has closed. */
  async function recordFinal(item: Item) {
    // When the lookup fails, nothing is written and isRecorded stays false.
    const final = await api.get(item.transfer.id).catch(() => null);
    if (final) record(item, final.status, final.status_reason);
  }

  async function recordFailure(item: Item, reason: FailureReason) {
    const { id } = item.transfer;
    // Set before the first await, so that a refresh during the ack does not open the manifest
    // again. The history entry does not depend on the ack either, whose failure is only logged.
    item.phase = 'failed';
    record(item, 'failed', reason);
    await api
      .ack(id, { outcome: 'failed', reason })
      .catch((error) => log.warn('ack gagal tidak terkirim', { id, ...apiErrorMeta(error) }));
  }

  async function open(item: Item) {
    const { id } = item.transfer;
    try {
      item.manifest = envelopes.openManifest(item.transfer);
      item.error = null;
    } catch (error) {
      if (error instanceof KeyUnavailableError) {
        // An unavailable key is no final failure: phase stays as it is, so each later refresh
        // tries again. The error left from the first try keeps the warning from being logged on
        // every one of them.
        if (!item.error) log.warn('transfer masuk menunggu kunci perangkat (keyring tidak tersedia)', { id });
        item.error = errorFor(text, 'secure_storage');
        return;
      }
      // Any other error ends the transfer: it is recorded here and the server is told that it
      // failed.
      const reason = error instanceof PackageError ? error.reason : 'decrypt_failed';
      log.warn('manifest transfer masuk tidak bisa dibuka', { id, reason });
      item.error = errorFor(text, reason);
      await recordFailure(item, reason);
    }
  }

  function offerNotice(item: Item) {
    const { transfer, manifest } = item;
    if (item.isNotified || !manifest || !isAwaitingImport(transfer.status)) return;
    item.isNotified = true;
    // What was accepted already stands still, since the application or the network failed on the way.
    const title = transfer.status === 'ready' ? 'notify.incomingTitle' : 'notify.interruptedTitle';
    deps.notify({
      title: text(title, { from: transfer.sender.name }),
      body: text('notify.incomingBody', { services: namesForNotice(text, manifest.services) }),
      privateBody: text('notify.incomingBody', { services: manifest.services.length }),
      onClick() {
        deps.focusApp();
        attention = { incomingId: transfer.id, at: nowIso() };
        changed();
      },
    });
  }

  async function forget(id: string, { isDecided = false } = {}) {
    if (isDecided) decided.add(id);
    items.delete(id);
    changed();
    // Comes last, since the item is already off the list while the folder is being deleted.
    await tmp.remove(id);
  }

  async function refresh() {
    const listing = ++latestListing;
    const listed = await api.listIncoming();
    if (listing < appliedListing) return;
    appliedListing = listing;
    const journalled = importJournal.read();
    // decided lives in memory only. After a restart the import journal is what shows that a
    // transfer still on the list was already committed.
    if (journalled?.committed) decided.add(journalled.transferId);

    const listedIds = listed.map(({ id }) => id);
    // Worked out before the awaits below, from the same listing. An item that is being imported is
    // not dropped even if the server no longer lists it, because its run ends it.
    const gone = [...items].filter(([id]) => !listedIds.includes(id) && !isImporting(id));
    const current = listed.flatMap((transfer) => {
      if (decided.has(transfer.id) || isImporting(transfer.id)) return [];
      const item = items.get(transfer.id) ?? newItem(transfer);
      // The envelope stays the one whose manifest the user is shown.
      item.transfer = item.manifest
        ? { ...item.transfer, status: transfer.status, expires_at: transfer.expires_at }
        : transfer;
      items.set(transfer.id, item);
      return [item];
    });
    for (const item of current) {
      // Covers new items and those whose key was unavailable last time; a failed one is not tried
      // again.
      if (!item.manifest && item.phase !== 'failed') await open(item);
      offerNotice(item);
    }
    for (const [id, item] of gone) {
      if (!item.isRecorded) await recordFinal(item);
      await forget(id);
    }
    changed();
  }

  return Object.freeze({
    all: () => [...items.values()],
    get: (id: string) => items.get(id),
    attention: () => attention,
    refresh,
    open,
    record,
    recordFinal,
    recordFailure,
    forget,
    clear() {
      // Invalidates requests still under way. If refresh took number 4, clear moves both counters
      // to 5, so answer 4 is dropped and cannot refill the emptied list; the next refresh gets 6.
      appliedListing = ++latestListing;
      items.clear();
      changed();
    },
  });
}
