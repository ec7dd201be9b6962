// What this computer knows of each transfer that is addressed to it, and what it says and remembers of it.
import type { TransferError } from '../../../../shared/online/transfer-contract';
import type {
  IncomingTransfer,
  TransferHistoryEntry,
  TransferPhase,
  TransferReason,
  TransferState,
} from '../../../../shared/online/transfer-status';
import type { Transfer } from '../api/wire-formats';
import type { Manifest } from '../package/manifest';

/**
 * Holds the mutable state of one incoming transfer and derives two plain objects from it, the view
 * for the list and the entry for the history. An item starts with the server's transfer alone;
 * manifest, phase and error are filled in by the code that opens and imports it. A null manifest
 * means that the contents have not been opened.
 */
export type Item = {
  transfer: Transfer;
  manifest: Manifest | null;
  error: TransferError | null;
  phase: TransferPhase | null;
  isNotified: boolean;
  isRecorded: boolean;
};

export const newItem = (transfer: Transfer): Item => ({
  transfer,
  manifest: null,
  error: null,
  phase: null,
  isNotified: false,
  isRecorded: false,
});

export function viewOf({ transfer, manifest, phase, error }: Item): IncomingTransfer {
  const { id, sender, mode, status } = transfer;
  // The copy keeps later changes to the item out of a view already handed out. services is null
  // until the manifest is open, and parts is left out.
  return structuredClone({
    id,
    from: { desktopClientId: sender.desktop_client_id, name: sender.name, platform: sender.platform },
    mode,
    services: manifest?.services.map(({ parts: _, ...service }) => service) ?? null,
    totalBytes: transfer.total_bytes,
    createdAt: transfer.created_at,
    expiresAt: transfer.expires_at,
    status,
    phase,
    error,
  });
}

export type Ending = { status: TransferState; reason: TransferReason | null; finishedAt: string };

/**
 * An error from an earlier try is dropped once the import succeeded.
 */
export const historyEntryOf = ({ transfer, manifest, error }: Item, ending: Ending): TransferHistoryEntry => ({
  id: transfer.id,
  direction: 'incoming',
  mode: transfer.mode,
  peerName: transfer.sender.name,
  serviceNames: manifest?.services.map(({ name }) => name) ?? [],
  totalBytes: transfer.total_bytes,
  createdAt: transfer.created_at,
  error: ending.status === 'imported' ? null : (error?.code ?? null),
  ...ending,
});
