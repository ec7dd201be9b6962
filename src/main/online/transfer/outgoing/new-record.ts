// Checks a wish to send, and makes the record of its transfer.
import { randomBytes, randomUUID } from 'node:crypto';
import { hasRepeats } from '../../../../shared/base/schema-rules';
import type { TransferSendInput } from '../../../../shared/bridge/requests/transfer';
import { serviceWarnings } from '../package/manifest';
import type { Peers } from '../peers';
import type { PeerPins } from '../stores/peer-pins';
import { MAX_OPEN_OUTGOING, type OutgoingRecord, type TransferJournal } from '../stores/transfer-journal';
import type { OwnComputer, TransferDeps } from '../transfer-deps';
import { coreError, transferError } from '../transfer-errors';
import type { TransferText } from '../transfer-texts';
import { hasNetworkSecrets } from './read-services';

export type NewRecordDeps = Pick<TransferDeps, 'registry' | 'runtime' | 'lock' | 'network' | 'views' | 'ownId'> &
  Pick<OwnComputer, 'deviceKeys'> & {
    peers: Pick<Peers, 'fetchReceiver'>;
    pins: Pick<PeerPins, 'state' | 'pinFirst'>;
    journal: Pick<TransferJournal, 'outgoing'>;
    text: TransferText;
    nowIso: () => string;
  };

function needSendable({ registry, runtime, lock, text }: NewRecordDeps, id: string) {
  const service = registry.get(id);
  if (!service) throw coreError(text, 'not_found', 'err.serviceNotFound');
  const { name } = service;
  if (runtime.get(id)?.transfer) throw coreError(text, 'invalid_argument', 'err.serviceBusy', { name });
  if (lock.isServiceLocked(id)) throw coreError(text, 'locked', 'err.locked', { name });
  return service;
}

/** Asks the server for the receiver's key. */
export async function findTarget(deps: NewRecordDeps, { serviceIds, targetDesktopClientId }: TransferSendInput) {
  const { deviceKeys, ownId, peers, text } = deps;
  if (!deviceKeys.available()) throw transferError(text, 'secure_storage', 'storage_failed');
  if (hasRepeats(serviceIds)) throw coreError(text, 'invalid_argument', 'err.serviceNotFound');
  if (targetDesktopClientId === ownId()) throw transferError(text, 'peer_not_found', 'not_found');
  for (const id of serviceIds) needSendable(deps, id);
  return peers.fetchReceiver(targetDesktopClientId);
}

/** Checks the services again: finding the target took time. */
export function newRecord(
  deps: NewRecordDeps,
  input: TransferSendInput,
  { peer, fingerprint, publicKey }: Awaited<ReturnType<typeof findTarget>>,
): OutgoingRecord {
  const { pins, journal, views, text } = deps;
  if (pins.state(peer.id, fingerprint) === 'changed') throw transferError(text, 'peer_key_changed');
  const services = input.serviceIds.map((id) => needSendable(deps, id));
  if (journal.outgoing().length >= MAX_OPEN_OUTGOING) throw transferError(text, 'quota_exceeded');
  pins.pinFirst(peer.id, fingerprint);
  return {
    localId: `tl-${randomBytes(8).toString('hex')}`,
    id: null,
    idempotencyKey: randomUUID(),
    to: { desktopClientId: peer.id, name: peer.name },
    targetFingerprint: fingerprint,
    targetPublicKey: publicKey,
    mode: input.mode,
    services: services.map((service) => ({
      sourceId: service.id,
      type: service.type,
      name: service.name,
      bytes: 0,
      warnings: serviceWarnings(service.type, !input.includeNetworkSecrets && hasNetworkSecrets(deps, service)),
      wasAwake: views.isAwake(service.id),
    })),
    status: null,
    phase: 'preparing',
    totalBytes: 0,
    createdAt: deps.nowIso(),
    expiresAt: null,
    error: null,
    cleanup: null,
    reason: null,
    importProofSha256: null,
  };
}
