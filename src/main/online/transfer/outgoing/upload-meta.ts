// What the server is told of a sealed package. Once this file is there, the package is never made again.
import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import * as v from 'valibot';
import { attempt } from '../../../../shared/base/attempt';
import { matching, wholeNumber } from '../../../../shared/base/schema-rules';
import { TRANSFER_MAX_CHUNKS } from '../../../../shared/online/transfer-contract';
import { writeAtomic } from '../../../base/storage/atomic-write';
import type { TmpFolders } from '../stores/tmp-folders';
import { ByteCount, Hash, Key, listOf, parseJsonAs } from '../value-rules';

const UploadMetaSchema = v.object({
  v: v.literal(1),
  chunkCount: wholeNumber(1, TRANSFER_MAX_CHUNKS),
  totalBytes: ByteCount,
  chunkSha256: listOf(Hash, 1, TRANSFER_MAX_CHUNKS),
  enc: Key,
  manifest: matching(/^[\w-]+$/),
});
export type UploadMeta = v.InferOutput<typeof UploadMetaSchema>;

const fileOf = (tmp: TmpFolders, localId: string) => join(tmp.tmpDirFor(localId), 'upload.json');

export const readUploadMeta = (tmp: TmpFolders, localId: string) =>
  attempt(
    () => parseJsonAs(UploadMetaSchema, readFileSync(fileOf(tmp, localId))),
    () => null,
  );

export const writeUploadMeta = (tmp: TmpFolders, localId: string, meta: UploadMeta) =>
  writeAtomic(fileOf(tmp, localId), JSON.stringify(meta));
