// Imports one package, whole or not at all. Nothing here changes before all of it has been checked, and from then on
// the journal names each thing before it is made.
import { randomBytes } from 'node:crypto';
import { existsSync } from 'node:fs';
import { attempt } from '../../../../shared/base/attempt';
import { isAwaitingImport, type TransferPhase } from '../../../../shared/online/transfer-status';
import { defaultName } from '../../../services/registry/default-name';
import { newInstanceId } from '../../../services/registry/new-instance-id';
import type { OriginCapture } from '../../../services/sessions/page-session';
import { ApiError } from '../api/api-error';
import type { TransferApi } from '../api/transfer-api';
import type { Transfer } from '../api/wire-formats';
import { throwIfAborted } from '../cancellation';
import { type NetworkPart, parseConfigJson, profileInputOf, type ServiceConfig } from '../package/config-json';
import { cookieSetDetails, parseCookiesJson, type TravellingCookie } from '../package/cookies-json';
import type { Manifest } from '../package/manifest';
import { parsePagesJson } from '../package/pages-json';
import type { ImportJournal, ImportRecord } from '../stores/import-journal';
import { memoryKey } from '../stream/walk-stream';
import type { TransferDeps } from '../transfer-deps';
import type { Envelopes } from './envelope';
import { fileWriter } from './file-writer';
import type { ImportEndings } from './import-endings';
import { downloadChunks, type ReadPackageDeps, walkPackage } from './read-package';
import type { TargetPlan } from './target-plan';

export type ImportRunDeps = ReadPackageDeps &
  Pick<TransferDeps, 'registry' | 'platform' | 'network' | 'now'> & {
    api: Pick<TransferApi, 'get'>;
    envelopes: Pick<Envelopes, 'importProofOf'>;
    importJournal: ImportJournal;
    endings: Pick<ImportEndings, 'rollBack' | 'saveLists'>;
    nowIso: () => string;
  };
export type ImportJob = {
  transfer: Transfer;
  manifest: Manifest;
  plan: TargetPlan;
  signal: AbortSignal;
  onProgress: (phase: TransferPhase, bytesDone: number, bytesTotal: number) => void;
};
type Arrival = ServiceConfig & { id: string; name: string; cookies: TravellingCookie[]; pages: OriginCapture[] };

function drawUnused(draw: () => string, isUsed: (id: string) => boolean) {
  for (;;) {
    const id = draw();
    if (!isUsed(id)) return id;
  }
}

function arrivalsOf(
  { registry, platform, now }: ImportRunDeps,
  { services }: Manifest,
  memory: ReadonlyMap<string, Buffer>,
) {
  const arrivals: Arrival[] = [];
  const isUsed = (id: string) =>
    registry.get(id) !== undefined ||
    existsSync(platform.partitionDir(id)) ||
    arrivals.some((other) => other.id === id);
  for (const [at, { type, name }] of services.entries()) {
    const cookies = memory.get(memoryKey(at, 'cookies'));
    const pages = memory.get(memoryKey(at, 'pages'));
    const config = parseConfigJson(memory.get(memoryKey(at, 'config'))!, type);
    arrivals.push({
      ...config,
      id: drawUnused(() => newInstanceId(type), isUsed),
      name,
      cookies: cookies ? parseCookiesJson(cookies) : [],
      pages: pages ? parsePagesJson(pages, now()) : [],
    });
  }
  return arrivals;
}

async function setCookies({ platform, now, log }: ImportRunDeps, { id, cookies }: Arrival) {
  const details = cookies.flatMap((cookie) => cookieSetDetails(cookie, now() / 1_000) ?? []);
  const { set, failed } = await platform.setCookies(id, details);
  if (failed > 0) log.warn('sebagian cookie transfer ditolak', { id, set, failed });
  // One may be odd. When the browser takes none of several, the fault is the browser's and the sign-in is not here.
  if (set === 0 && failed > 1) throw new Error('tidak ada cookie yang terpasang');
}

/** Answers this computer's profile for each of the sender's. */
async function createProfiles(
  { network, importJournal }: ImportRunDeps,
  parts: readonly NetworkPart[],
  record: ImportRecord,
) {
  const local = new Map(network.list().map(({ id }) => [id, id]));
  for (const part of parts) {
    if (local.has(part.profile.id)) continue;
    const id = drawUnused(
      () => `net-${randomBytes(3).toString('hex')}`,
      (drawn) => network.list().some((known) => known.id === drawn),
    );
    record.profileIds.push(id);
    importJournal.write(record);
    // Without its secrets the service stays closed, which is better than no profile: it would connect directly.
    await network
      .restore(id, profileInputOf(part))
      .catch(() => network.restore(id, profileInputOf({ ...part, secrets: null })));
    local.set(part.profile.id, id);
  }
  return local;
}

/** Beside one of the same name that stays it gets a number: whoever tidies up would else remove the wrong one. */
function nameHere({ registry }: ImportRunDeps, wanted: string, leaving: readonly string[]) {
  const others = registry.list().flatMap(({ id, name }) => (leaving.includes(id) ? [] : name));
  const isTaken = others.some((name) => name.toLocaleLowerCase() === wanted.toLocaleLowerCase());
  return isTaken ? defaultName(wanted, others) : wanted;
}

function register(
  deps: ImportRunDeps,
  { id, name, config }: Arrival,
  networkProfileId: string | null,
  leaving: readonly string[],
) {
  const customUnreadRegex = config.type === 'custom' ? config.customUnreadRegex : null;
  deps.registry.upsert({
    ...config,
    id,
    name: nameHere(deps, config.name ?? name, leaving),
    url: config.url ?? '',
    customUnreadRegex,
    networkProfileId,
    createdAt: deps.nowIso(),
  });
}

/** A successor stands where the replaced service stood. */
function takePlaces({ registry, log }: ImportRunDeps, newIds: readonly string[], plan: TargetPlan) {
  const successors = new Map(plan.flatMap((replaced, at) => (replaced ? [[replaced, newIds[at]!] as const] : [])));
  const order = registry.list().flatMap(({ id }) => (successors.has(id) ? [successors.get(id)!, id] : [id]));
  attempt(
    () => registry.reorder([...new Set(order)]),
    (err) => log.warn('urutan layanan impor gagal disetel', { err }),
  );
}

async function install(deps: ImportRunDeps, job: ImportJob, arrivals: readonly Arrival[], record: ImportRecord) {
  const { platform, registry, endings } = deps;
  const { transfer, manifest, plan, signal, onProgress } = job;
  // All files first: once the browser has touched a partition, it overlooks what is put there later.
  await walkPackage(deps, transfer, signal, {
    manifest,
    writerFor: (file) => fileWriter(platform.partitionDir(arrivals[file.service]!.id), file),
    onProgress: (bytes) => onProgress('importing', bytes, manifest.stream.bytes),
  });
  throwIfAborted(signal);
  await forEach(arrivals, (arrival) => setCookies(deps, arrival));

  const profiles = await createProfiles(
    deps,
    arrivals.flatMap((arrival) => arrival.network ?? []),
    record,
  );
  // The sync takes a moved service's own record away here, too.
  const moved = manifest.mode === 'move' ? manifest.services.map(({ sourceId }) => sourceId) : [];
  const leaving = [...record.replaceIds, ...moved];
  for (const arrival of arrivals) {
    register(deps, arrival, arrival.network && profiles.get(arrival.network.profile.id)!, leaving);
    platform.keepPages(arrival.id, arrival.pages); // in the same turn: the service may open in the next
  }
  takePlaces(deps, record.instanceIds, plan);

  // The sender deletes its copy on our word, so all must be on the disk before we give it.
  await forEach(arrivals, ({ id }) => platform.keepCookies(id));
  if (!endings.saveLists(record.profileIds)) throw new Error('hasil impor gagal disimpan');
  if (arrivals.some(({ id }) => !registry.get(id))) throw new Error('layanan impor sudah dihapus');
}

/** Side by side. It fails only when all have ended, so that nothing writes after a rollback. */
async function forEach(arrivals: readonly Arrival[], work: (arrival: Arrival) => Promise<void>) {
  const failure = (await Promise.allSettled(arrivals.map(work))).find((outcome) => outcome.status === 'rejected');
  if (failure) throw failure.reason;
}

/** With all chunks here, nothing else would tell that the sender has called it off, and keeps its sign-in. */
async function checkStillOffered({ api, retry }: ImportRunDeps, id: string, signal: AbortSignal) {
  const { status } = await retry({ tries: 6, signal }, () => api.get(id));
  if (!isAwaitingImport(status)) throw new ApiError(409, 'transfer_conflict', 'transfer sudah ditutup');
}

/** When it answers, the import is committed; when it fails, nothing of it is left but the chunks. */
export async function runImport(deps: ImportRunDeps, job: ImportJob): Promise<void> {
  const { importJournal, envelopes, endings } = deps;
  const { transfer, manifest, plan, signal, onProgress } = job;
  const streamBytes = manifest.stream.bytes;
  await downloadChunks(deps, transfer, signal, (bytes) => onProgress('downloading', bytes, transfer.total_bytes));

  onProgress('decrypting', 0, streamBytes);
  const { memory } = await walkPackage(deps, transfer, signal, {
    manifest,
    onProgress: (bytes) => onProgress('decrypting', bytes, streamBytes),
  });
  const arrivals = arrivalsOf(deps, manifest, memory);
  for (const bytes of memory.values()) bytes.fill(0);
  throwIfAborted(signal);

  onProgress('importing', 0, streamBytes);
  const record: ImportRecord = {
    v: 1,
    transferId: transfer.id,
    instanceIds: arrivals.map(({ id }) => id),
    profileIds: [],
    replaceIds: plan.filter((id) => id !== null),
    committed: false,
    importProof: envelopes.importProofOf(transfer),
  };
  importJournal.write(record);
  try {
    await install(deps, job, arrivals, record);
    await checkStillOffered(deps, transfer.id, signal);
    throwIfAborted(signal);
    importJournal.write({ ...record, committed: true });
  } catch (error) {
    await endings.rollBack(record);
    throw error;
  }
}
