// The manifest describes a package. It is sealed by itself, so the receiver can show it before it downloads anything.
import * as v from 'valibot';
import { DateTimeSchema } from '../../../../shared/base/date-time';
import { codePointLength, hasEdgeSpace, isPrintableText } from '../../../../shared/base/identifiers';
import { hasRepeats, wholeNumber } from '../../../../shared/base/schema-rules';
import {
  MAX_TRANSFER_SERVICES,
  TRANSFER_MAX_AGE_MS,
  warningsForServiceType,
} from '../../../../shared/online/transfer-contract';
import {
  KNOWN_WARNINGS,
  type ServiceWarning,
  TRANSFER_MODES,
  TRANSFER_PLATFORMS,
  type TransferMode,
} from '../../../../shared/online/transfer-status';
import { InstanceIdSchema, ServiceTypeSchema } from '../../../../shared/services/service';
import { ByteCount, Hash, Id, jsonBytesOf, keepValid, listOf, parseJsonAs, text } from '../value-rules';
import { PackageError, refuseDamaged } from './package-errors';
import { MAX_INDEX_BYTES } from './stream-index';

export const TRANSFER_KIND = 'halvana-session-transfer';
const MAX_MANIFEST_PLAIN_BYTES = 65_520;
const MAX_CLOCK_AHEAD_MS = 10 * 60_000;

const printableName = (max: number) =>
  v.pipe(
    text(1, 4 * max),
    v.check((name) => codePointLength(name) <= max && isPrintableText(name) && !hasEdgeSpace(name)),
  );

const ServiceSchema = v.object({
  sourceId: InstanceIdSchema,
  type: ServiceTypeSchema,
  name: printableName(128),
  parts: v.object({
    cookies: wholeNumber(0, 1_000_000),
    localStorage: v.boolean(),
    indexedDB: v.boolean(),
    sessionStorage: v.boolean(),
  }),
  bytes: ByteCount,
  warnings: v.pipe(
    listOf(text(0, 64), 0, 16),
    v.transform((warnings) => keepValid(v.picklist(KNOWN_WARNINGS), warnings)),
  ),
});

const ManifestSchema = v.object({
  v: v.literal(1),
  kind: v.literal(TRANSFER_KIND),
  createdAt: DateTimeSchema,
  appVersion: text(1, 32),
  mode: v.picklist(TRANSFER_MODES),
  from: v.object({ desktopClientId: Id, name: printableName(100), platform: v.picklist(TRANSFER_PLATFORMS) }),
  to: v.object({ desktopClientId: Id }),
  services: v.pipe(
    listOf(ServiceSchema, 1, MAX_TRANSFER_SERVICES),
    v.check((services) => !hasRepeats(services.map(({ sourceId }) => sourceId))),
  ),
  stream: v.object({ bytes: ByteCount, sha256: Hash, indexBytes: wholeNumber(2, MAX_INDEX_BYTES) }),
});
export type Manifest = v.InferOutput<typeof ManifestSchema>;
export type ManifestService = Manifest['services'][number];

export const serviceWarnings = (type: string, areSecretsMissing: boolean): ServiceWarning[] => [
  ...warningsForServiceType(type),
  ...(areSecretsMissing ? (['network_secrets_missing'] as const) : []),
];

export function serializeManifest(manifest: Manifest): Buffer {
  const bytes = jsonBytesOf(manifest);
  return bytes.length > MAX_MANIFEST_PLAIN_BYTES ? refuseDamaged('manifest terlalu besar') : bytes;
}

export type ManifestExpectation = { senderId: string; ownId: string; mode: TransferMode; nowMs: number };

export function parseManifest(bytes: Buffer, { senderId, ownId, mode, nowMs }: ManifestExpectation): Manifest {
  if (bytes.length > MAX_MANIFEST_PLAIN_BYTES) refuseDamaged('manifest terlalu besar');
  if (parseJsonAs(v.object({ v: wholeNumber(2, Number.MAX_SAFE_INTEGER) }), bytes)) {
    throw new PackageError('incompatible', 'format paket lebih baru');
  }
  const manifest = parseJsonAs(ManifestSchema, bytes) ?? refuseDamaged('manifest tidak sah');
  const { from, to, stream, createdAt } = manifest;
  if (to.desktopClientId !== ownId || from.desktopClientId !== senderId || manifest.mode !== mode) {
    refuseDamaged('manifest milik transfer lain');
  }
  const ageMs = nowMs - Date.parse(createdAt);
  if (ageMs > TRANSFER_MAX_AGE_MS || ageMs < -MAX_CLOCK_AHEAD_MS) refuseDamaged('waktu paket di luar batas');
  if (stream.indexBytes > stream.bytes) refuseDamaged('indeks melebihi aliran');
  return manifest;
}
