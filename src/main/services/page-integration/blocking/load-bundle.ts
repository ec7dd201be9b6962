// Reads and checks a bundle, and rebuilds its engines. Only this file imports the filter engine, which is heavy.
import { createHash } from 'node:crypto';
import { readFile } from 'node:fs/promises';
import { join } from 'node:path';
import createFilter from 'page-function:request-filter';
import { ENGINE_VERSION, FiltersEngine, Request } from '@ghostery/adblocker';
import type { RequestFilter } from '../../../../host/api';
import { BundleFormatError, decodeBundle } from './bundle-format';
import {
  BUILD_STEP,
  type BundleManifest,
  type BundleRefusal,
  ENGINE_FILE,
  probeBundle,
  refuse,
  refuseSize,
  refuseUnread,
} from './probe-bundle';

/**
 * 67,108,864 bytes. It bounds what is read into memory at once.
 */
export const MAX_ENGINE_BYTES = 64 * 2 ** 20;

export type Engines = ReturnType<typeof deserializeEngines>;
export type BundleLoad = { ok: true; engines: Engines; manifest: BundleManifest } | BundleRefusal;

/**
 * Throws where `loadBundle` answers with a refusal; the caller must catch. The version in the
 * header of the engine file is compared with the library's own constant, while the probe has only
 * seen the one the manifest claims.
 */
export function deserializeEngines(bytes: Buffer) {
  const { engineVersion, parts } = decodeBundle(bytes);
  if (engineVersion !== ENGINE_VERSION) {
    const madeFor = `${ENGINE_FILE} dibuat untuk ENGINE_VERSION ${engineVersion}`;
    throw new BundleFormatError(`${madeFor}, pustaka memakai ${ENGINE_VERSION}; bangun ulang dengan ${BUILD_STEP}`);
  }
  function take(name: string): Uint8Array {
    const part = parts.get(name);
    if (!part) throw new BundleFormatError(`bagian "${name}" tidak ada di ${ENGINE_FILE}`);
    return part;
  }
  // The order counts twice: the line below unpacks the engines by position, and the same array
  // goes to the request filter as its data.
  const data = [take('ads'), take('trackers')];
  const [ads, trackers] = data.map((part) => FiltersEngine.deserialize(part)) as [FiltersEngine, FiltersEngine];
  const filter: RequestFilter = { code: createFilter, data };
  return Object.freeze({ ads, trackers, makeRequest: Request.fromRawDetails, filter });
}

export async function loadBundle(dir: string): Promise<BundleLoad> {
  const probe = await probeBundle(dir);
  if (!probe.ok) return probe;
  const { manifest } = probe;
  // The probe has found this size equal to that of the file on disk, so the limit takes effect
  // before anything is read.
  if (manifest.size > MAX_ENGINE_BYTES) {
    return refuse('size_mismatch', `${ENGINE_FILE} terlalu besar (${manifest.size} byte)`);
  }
  const bytes = await readFile(join(dir, ENGINE_FILE)).catch((error: Error) => error);
  if (bytes instanceof Error) return refuseUnread(dir, ENGINE_FILE, bytes);
  // The file may have been replaced since the probe looked at its size. Comparing lengths first
  // also spares the hashing and gives a clearer reason than a wrong checksum.
  if (bytes.length !== manifest.size) return refuseSize(bytes.length, manifest);
  if (createHash('sha256').update(bytes).digest('hex') !== manifest.sha256) {
    return refuse('checksum_mismatch', 'sha256 engine.bin tidak cocok dengan version.json (berkas rusak/diganti)');
  }
  // Decoding, a part that is absent, another engine version and a failing deserialization all
  // throw; each becomes the reason "corrupt" with the message as its detail.
  try {
    return { ok: true, engines: deserializeEngines(bytes), manifest };
  } catch (error) {
    return refuse('corrupt', `${ENGINE_FILE} gagal diurai: ${(error as Error).message}`);
  }
}
