// Tells cheaply whether a folder holds a bundle that fits: by its manifest and the size of its engines.
import { readFile, stat } from 'node:fs/promises';
import { join } from 'node:path';
import * as v from 'valibot';
import { attempt } from '../../../../shared/base/attempt';
import { matching, wholeNumber } from '../../../../shared/base/schema-rules';
import { BUNDLE_FORMAT } from './bundle-format';

export const ENGINE_FILE = 'engine.bin';
export const MANIFEST_FILE = 'version.json';
export const BUILD_STEP = 'scripts/blocker-bundle.mjs';
export const REBUILD_HINT = `bangun dengan: node ${BUILD_STEP}`;
/** That of the pinned engine, which is too heavy to load for it. Every test of a real bundle fails when they differ. */
const ENGINE_VERSION = 899;

const text = (min: number, max: number) => v.pipe(v.string(), v.minLength(min), v.maxLength(max));
/**
 * Zero is valid: a part may have no cosmetic rules, for instance. The upper bound keeps the number
 * exact.
 */
const count = wholeNumber(0, Number.MAX_SAFE_INTEGER);
const RuleCounts = v.object({ network: count, cosmetic: count });
const ListSchema = v.object({
  id: text(1, 64),
  name: text(1, 128),
  part: v.picklist(['ads', 'trackers']),
  url: text(0, 2_048),
  homepage: text(0, 2_048),
  license: text(0, 256),
  attribution: text(0, 512),
  version: v.nullable(text(0, 64)),
  lastModified: v.nullable(text(0, 128)),
  sha256: text(0, 64),
  bytes: count,
  filters: count,
});
/**
 * Unknown keys are dropped and do not lead to a refusal, so a manifest may carry more than is
 * listed here. The hash must be in lowercase hex, as `digest('hex')` writes it, because
 * `loadBundle` compares the two as text. With a size of at least 1, an empty engine file can never
 * fit.
 */
const ManifestSchema = v.object({
  format: v.literal(BUNDLE_FORMAT),
  version: text(1, 64),
  builtAt: text(1, 64),
  adblocker: text(1, 64),
  engineVersion: v.pipe(v.number(), v.integer()),
  sha256: matching(/^[0-9a-f]{64}$/),
  size: wholeNumber(1, Number.MAX_SAFE_INTEGER),
  rules: v.object({ ...RuleCounts.entries, total: count }),
  parts: v.object({ ads: RuleCounts, trackers: RuleCounts }),
  lists: v.pipe(v.array(ListSchema), v.maxLength(32)),
});
export type BundleManifest = v.InferOutput<typeof ManifestSchema>;

/**
 * The last two are not given in this folder check: the engine keeper uses them when probing or
 * loading throws instead of answering.
 */
type RefusalReason =
  | 'missing'
  | 'manifest_invalid'
  | 'engine_version'
  | 'size_mismatch'
  | 'checksum_mismatch'
  | 'corrupt'
  | 'probe_failed'
  | 'load_failed';
/** `detail` is for the log. */
export type BundleRefusal = { ok: false; reason: RefusalReason; detail: string };
export type BundleProbe = { ok: true; manifest: BundleManifest } | BundleRefusal;

export const refuse = (reason: RefusalReason, detail: string): BundleRefusal => ({ ok: false, reason, detail });
export const refuseSize = (found: number, { size }: BundleManifest) =>
  refuse('size_mismatch', `${ENGINE_FILE} ${found} byte, ${MANIFEST_FILE} mencatat ${size}`);

/**
 * ENOENT and ENOTDIR both mean that nothing lies at that path. Any other error, such as a denied
 * permission, is blamed on the file itself: "manifest_invalid" for the manifest, "corrupt" for the
 * engines.
 */
export function refuseUnread(dir: string, file: string, { code, message }: NodeJS.ErrnoException): BundleRefusal {
  if (code === 'ENOENT' || code === 'ENOTDIR')
    return refuse('missing', `${file} tidak ada di ${dir} (${REBUILD_HINT})`);
  return refuse(file === MANIFEST_FILE ? 'manifest_invalid' : 'corrupt', `${file} tidak terbaca: ${message}`);
}

/**
 * Answers with the first refusal it meets, going from the manifest's text through its shape and
 * engine version to the engine file. The engine file is not opened, so bytes changed at the same
 * length pass here and are found by the checksum in `loadBundle`.
 */
export async function probeBundle(dir: string): Promise<BundleProbe> {
  // The error is turned into a value, so that a file that cannot be read becomes a refusal and not
  // a rejection.
  const written = await readFile(join(dir, MANIFEST_FILE), 'utf8').catch((error: Error) => error);
  if (written instanceof Error) return refuseUnread(dir, MANIFEST_FILE, written);
  // JSON has no undefined, so it can mark a failed parse. The text "null" does parse, and is
  // refused by the schema instead.
  const raw: unknown = attempt(
    () => JSON.parse(written),
    () => undefined,
  );
  if (raw === undefined) return refuse('manifest_invalid', `${MANIFEST_FILE} bukan JSON yang sah (${REBUILD_HINT})`);
  const checked = v.safeParse(ManifestSchema, raw);
  if (!checked.success) return refuse('manifest_invalid', `${MANIFEST_FILE} tidak sesuai skema (${REBUILD_HINT})`);

  const manifest = checked.output;
  // Checked before the engine file is looked at, so a bundle for another engine is reported as
  // that even if its file is absent or has the wrong size.
  if (manifest.engineVersion !== ENGINE_VERSION) {
    const madeFor = `${ENGINE_FILE} dibuat untuk ENGINE_VERSION ${manifest.engineVersion}`;
    return refuse('engine_version', `${madeFor}, @ghostery/adblocker memakai ${ENGINE_VERSION} (${REBUILD_HINT})`);
  }
  const file = await stat(join(dir, ENGINE_FILE)).catch((error: Error) => error);
  if (file instanceof Error) return refuseUnread(dir, ENGINE_FILE, file);
  // `stat` succeeds for a folder too, whose size would say nothing about the engines.
  if (!file.isFile()) return refuse('missing', `${ENGINE_FILE} bukan berkas (${REBUILD_HINT})`);
  // If the manifest says 1,000 bytes and the file has 999, the refusal names both numbers.
  return file.size === manifest.size ? { ok: true, manifest } : refuseSize(file.size, manifest);
}
