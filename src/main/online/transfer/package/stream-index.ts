// The index opens a package's stream and lists the files that follow it.
import * as v from 'valibot';
import { hasRepeats, wholeNumber } from '../../../../shared/base/schema-rules';
import { Hash, jsonBytesOf, listOf, parseJsonAs } from '../value-rules';
import { refuseDamaged, TooLargeError } from './package-errors';
import { DOCUMENTS, isDocument, PACKAGE_PARTS, pathAllowedForPart } from './paths';

const MIB = 1_024 * 1_024;
export const MAX_INDEX_BYTES = 8 * MIB;
const MAX_INDEX_FILES = 10_000;
const MAX_FILE_BYTES = 1_024 * MIB;
const MAX_CONFIG_BYTES = MIB / 4;
const MAX_DOCUMENT_BYTES = 16 * MIB; // it is read into memory

const FileSchema = v.object({
  /** Its place in the manifest. */
  service: wholeNumber(0, 19),
  part: v.picklist(PACKAGE_PARTS),
  path: v.string(),
  size: wholeNumber(0, MAX_FILE_BYTES),
  sha256: Hash,
  encoding: v.picklist(['identity', 'gzip']),
});
const IndexSchema = v.object({ v: v.literal(1), files: listOf(FileSchema, 0, MAX_INDEX_FILES) });
export type IndexFile = v.InferOutput<typeof FileSchema>;
export type StreamIndex = v.InferOutput<typeof IndexSchema>;

const maxBytesOf = (path: string) =>
  path === DOCUMENTS.config ? MAX_CONFIG_BYTES : isDocument(path) ? MAX_DOCUMENT_BYTES : MAX_FILE_BYTES;
const isOversized = ({ path, size }: IndexFile) => size > maxBytesOf(path);
export const sizeOfAll = (files: readonly { size: number }[]) => files.reduce((sum, { size }) => sum + size, 0);

/** Fails for what the receiver would find too large: better now than after the upload. */
export function serializeStreamIndex(index: StreamIndex): Buffer {
  const { files } = index;
  const bytes = jsonBytesOf(index);
  if (files.length > MAX_INDEX_FILES || bytes.length > MAX_INDEX_BYTES || files.some(isOversized)) {
    throw new TooLargeError(bytes.length + sizeOfAll(files));
  }
  return bytes;
}

export function parseStreamIndex(bytes: Buffer, { services }: { services: readonly unknown[] }): StreamIndex {
  const index = parseJsonAs(IndexSchema, bytes) ?? refuseDamaged('indeks tidak sah');
  const { files } = index;
  const isAllowed = (file: IndexFile) =>
    file.service < services.length && pathAllowedForPart(file.part, file.path) && !isOversized(file);
  if (!files.every(isAllowed)) refuseDamaged('berkas di indeks tidak diizinkan');
  // Some file systems do not tell capitals from small letters.
  if (hasRepeats(files.map(({ service, path }) => `${service}/${path.toLowerCase()}`))) refuseDamaged('berkas ganda');
  if (files.filter(({ part }) => part === 'config').length !== services.length) refuseDamaged('konfigurasi hilang');
  return index;
}
