// Brings the services of a transfer to rest, and reads what travels of each.
import type { ServiceInstance } from '../../../../shared/services/service';
import { abortableSleep, throwIfAborted } from '../cancellation';
import { buildConfigJson, profileForTransfer } from '../package/config-json';
import { buildCookiesJson } from '../package/cookies-json';
import { type ManifestService, serviceWarnings } from '../package/manifest';
import { StaleFileError } from '../package/package-errors';
import { buildPagesJson } from '../package/pages-json';
import { DOCUMENTS, type PackagePart } from '../package/paths';
import { type HashedFile, hashFiles, listStorageFiles, sameListing, waitStable } from '../package/storage-files';
import { sizeOfAll } from '../package/stream-index';
import type { OutgoingRecord } from '../stores/transfer-journal';
import type { OwnComputer, TransferDeps } from '../transfer-deps';
import { coreError, LocalizedFailure } from '../transfer-errors';
import type { TransferText } from '../transfer-texts';
import type { Records } from './records';

export type ReadServicesDeps = Pick<TransferDeps, 'registry' | 'platform' | 'views' | 'network' | 'timers'> &
  Pick<OwnComputer, 'timing'> & { records: Pick<Records, 'tellProgress'>; text: TransferText };
export type PackageDocument = { part: PackagePart; path: string; bytes: Buffer };
export type ServiceContent = { entry: ManifestService; documents: PackageDocument[]; files: HashedFile[] };
export type SendJob = { record: OutgoingRecord; includesSecrets: boolean; signal: AbortSignal };

const SLEEP_STEP_MS = 500;

const profileOf = ({ network }: Pick<TransferDeps, 'network'>, service: ServiceInstance) =>
  network.list().find(({ id }) => id === service.networkProfileId);

export function hasNetworkSecrets(deps: Pick<TransferDeps, 'network'>, service: ServiceInstance) {
  const profile = profileOf(deps, service);
  return profile !== undefined && (profile.hasPassword || profile.hasWireguardConfig);
}

/** The assistant or a viewer may still hold its page. */
async function ensureAsleep(
  { views, timers, timing, text }: ReadServicesDeps,
  { id, name }: ServiceInstance,
  signal: AbortSignal,
) {
  const deadlineMs = timers.monotonicMs() + timing.sleepTimeoutMs;
  for (;;) {
    throwIfAborted(signal);
    await views.hibernate(id);
    if (!views.isAwake(id)) return;
    if (timers.monotonicMs() > deadlineMs) throw new LocalizedFailure('unknown', text('err.serviceAwake', { name }));
    await abortableSleep(timers, SLEEP_STEP_MS, signal);
  }
}

async function bringToRest(deps: ReadServicesDeps, id: string, signal: AbortSignal) {
  const { registry, platform, timers, timing, text } = deps;
  const service = registry.get(id);
  if (!service) throw coreError(text, 'not_found', 'err.serviceNotFound');
  await ensureAsleep(deps, service, signal);
  await platform.flushStorage(id);
  const cookies = buildCookiesJson(await platform.getCookies(id));
  await platform.flushStorage(id); // reading the cookies has opened the partition again
  const sleep = (ms: number) => abortableSleep(timers, ms, signal);
  const { files } = await waitStable(platform.partitionDir(id), {
    quietMs: timing.stableQuietMs,
    maxMs: timing.stableMaxMs,
    sleep,
  });
  return { service, cookies, pages: buildPagesJson(id, platform.getPages(id)), files };
}

export async function readServices(
  deps: ReadServicesDeps,
  { record, includesSecrets, signal }: SendJob,
): Promise<ServiceContent[]> {
  const { platform, network, records } = deps;
  // Each takes seconds of waiting, so all wait side by side.
  const outcomes = await Promise.allSettled(record.services.map(({ sourceId }) => bringToRest(deps, sourceId, signal)));
  const rested = outcomes.map((outcome) => {
    if (outcome.status === 'rejected') throw outcome.reason;
    return outcome.value;
  });

  const totalBytes = sizeOfAll(rested.flatMap(({ files }) => files));
  const contents: ServiceContent[] = [];
  for (const { service, cookies, pages, files: listed } of rested) {
    const { id, type, name } = service;
    const profile = profileOf(deps, service);
    const hasSecrets = hasNetworkSecrets(deps, service);
    const secrets = profile && hasSecrets && includesSecrets ? await network.exportSecrets(profile.id) : null;
    const config = buildConfigJson(service, profile ? { profile: profileForTransfer(profile), secrets } : null);

    const files = await hashFiles(listed, signal);
    // A database's files fit together only when they are of one moment.
    if (!sameListing(listed, await listStorageFiles(platform.partitionDir(id)))) throw new StaleFileError();
    const has = (part: HashedFile['part']) => files.some((file) => file.part === part);
    const documents: PackageDocument[] = [
      { part: 'config', path: DOCUMENTS.config, bytes: config },
      { part: 'cookies', path: DOCUMENTS.cookies, bytes: cookies.bytes },
    ];
    if (pages) documents.push({ part: 'sessionStorage', path: DOCUMENTS.pages, bytes: pages });
    const entry = {
      sourceId: id,
      type,
      name,
      parts: {
        cookies: cookies.count,
        localStorage: has('localStorage'),
        indexedDB: has('indexedDB'),
        sessionStorage: pages !== null,
      },
      bytes: documents.reduce((sum, { bytes }) => sum + bytes.length, sizeOfAll(files)),
      warnings: serviceWarnings(type, hasSecrets && !secrets),
    };
    contents.push({ entry, documents, files });
    records.tellProgress(
      record.localId,
      'preparing',
      sizeOfAll(contents.flatMap((content) => content.files)),
      totalBytes,
      id,
    );
  }
  return contents;
}
