// Steps of a session transfer between two whole applications, taken over the bridge.
import type {
  IncomingTransfer,
  OutgoingTransfer,
  TransferHistoryEntry,
  TransferMode,
  TransferPeer,
} from '../../shared/online/transfer-status';
import type { ServiceInstance } from '../../shared/services/service';
import type { Application } from './application';
import { until } from './private-desktop';
import { invoke } from './two-applications';

/**
 * Two minutes for each wait by itself, so a whole transfer may take several times as long.
 */
const LIMIT_MS = 120_000;

export const servicesOf = (app: Application) => invoke<ServiceInstance[]>(app, 'services:list');

/** The other computer, once it can receive. */
export const peerOf = (app: Application) =>
  until(
    async () => (await invoke<TransferPeer[]>(app, 'transfer:peers')).find(({ supported }) => supported),
    'a computer with a key',
    LIMIT_MS,
  );

/**
 * Waits for a computer that can receive before it sends, and takes the first one if several can.
 */
export async function send(app: Application, serviceIds: string[], mode: TransferMode) {
  const targetDesktopClientId = (await peerOf(app)).desktopClientId;
  return invoke<OutgoingTransfer>(app, 'transfer:send', {
    serviceIds,
    targetDesktopClientId,
    mode,
    includeNetworkSecrets: false,
  });
}

/**
 * No offer yet, or one that is still `uploading`, means asking again. Any other status counts, so
 * a test with several transfers may get an earlier one.
 */
export const offerTo = (app: Application) =>
  until(
    async () =>
      (await invoke<IncomingTransfer[]>(app, 'transfer:incoming')).find(({ status }) => status !== 'uploading'),
    'the offer',
    LIMIT_MS,
  );

/**
 * Any history entry with this id will do, whatever its outcome: the caller has to look at the
 * entry to know whether the transfer succeeded.
 */
export const endOf = (app: Application, id: string) =>
  until(
    async () => (await invoke<TransferHistoryEntry[]>(app, 'transfer:history')).find((entry) => entry.id === id),
    'the end of the transfer',
    LIMIT_MS,
  );

/**
 * The service is activated first, and only then is its page asked for.
 */
export async function openPage(app: Application, serviceId: string) {
  await invoke(app, 'services:activate', serviceId);
  return app.pageOf(serviceId);
}
