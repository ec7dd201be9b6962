// Checks a wish to send, and makes the record of its transfer.
import { randomBytes, randomUUID } from 'node:crypto';
import { hasRepeats } from '../../../../shared/base/schema-rules';
import type { TransferSendInput } from '../../../../shared/bridge/requests/transfer';
import { serviceWarnings } from '../package/manifest';
import { fetchPeer } from '../peers';
import { MAX_OPEN_OUTGOING, type OutgoingRecord } from '../stores/transfer-journal';
import type { TransferContext } from '../transfer-context';
import { coreError, transferError } from '../transfer-errors';
import { hasNetworkSecrets } from './read-services';

function needSendable(context: TransferContext, id: string) {
  const service = context.registry.get(id);
  if (!service) throw coreError(context, 'not_found', 'err.serviceNotFound');
  const { name } = service;
  if (context.runtime.get(id)?.transfer) throw coreError(context, 'invalid_argument', 'err.serviceBusy', { name });
  if (context.lock.isServiceLocked(id)) throw coreError(context, 'locked', 'err.locked', { name });
  return service;
}

/** Asks the server for the receiver's key. */
export async function findTarget(context: TransferContext, { serviceIds, targetDesktopClientId }: TransferSendInput) {
  if (!context.deviceKeys.available()) throw transferError(context, 'secure_storage', 'storage_failed');
  if (hasRepeats(serviceIds)) throw coreError(context, 'invalid_argument', 'err.serviceNotFound');
  if (targetDesktopClientId === context.ownId()) throw transferError(context, 'peer_not_found', 'not_found');
  for (const id of serviceIds) needSendable(context, id);
  return fetchPeer(context, targetDesktopClientId);
}

/** Checks the services again: finding the target took time. */
export function newRecord(
  context: TransferContext,
  input: TransferSendInput,
  { peer, fingerprint, publicKey }: Awaited<ReturnType<typeof findTarget>>,
): OutgoingRecord {
  const { pins, journal, views } = context;
  if (pins.state(peer.id, fingerprint) === 'changed') throw transferError(context, 'peer_key_changed');
  const services = input.serviceIds.map((id) => needSendable(context, id));
  if (journal.outgoing().length >= MAX_OPEN_OUTGOING) throw transferError(context, 'quota_exceeded');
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
      warnings: serviceWarnings(service.type, !input.includeNetworkSecrets && hasNetworkSecrets(context, service)),
      wasAwake: views.isAwake(service.id),
    })),
    status: null,
    phase: 'preparing',
    totalBytes: 0,
    createdAt: context.nowIso(),
    expiresAt: null,
    error: null,
    cleanup: null,
    reason: null,
    importProofSha256: null,
  };
}
