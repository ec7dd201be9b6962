// What the one running import has made, so that the next start can undo it or finish it.
import { existsSync, readFileSync, rmSync } from 'node:fs';
import { join } from 'node:path';
import * as v from 'valibot';
import { MAX_TRANSFER_SERVICES } from '../../../../shared/online/transfer-contract';
import type { Logger } from '../../../base/logging/log';
import { writeAtomic } from '../../../base/storage/atomic-write';
import { Id, Key, listOf, parseJsonAs, text } from '../value-rules';

const IMPORT_JOURNAL_FILE = 'import-journal.json';
/**
 * May be empty, as when an import replaces nothing.
 */
const Ids = listOf(text(1, 64), 0, MAX_TRANSFER_SERVICES);
const ImportJournalSchema = v.object({
  v: v.literal(1),
  transferId: Id,
  instanceIds: Ids,
  profileIds: Ids,
  /** Removed only after the commit. */
  replaceIds: Ids,
  committed: v.boolean(),
  importProof: v.optional(Key),
});
export type ImportRecord = v.InferOutput<typeof ImportJournalSchema>;
export type ImportJournal = ReturnType<typeof createImportJournal>;

export function createImportJournal({ folder, log }: { folder: string; log: Logger }) {
  const path = join(folder, IMPORT_JOURNAL_FILE);

  return Object.freeze({
    // Null means either no journal or one that cannot be read; only the log tells the two apart.
    read(): ImportRecord | null {
      try {
        return existsSync(path) ? parseJsonAs(ImportJournalSchema, readFileSync(path)) : null;
      } catch (err) {
        log.warn('jurnal impor transfer tidak terbaca', { err });
        return null;
      }
    },
    // The record is checked before the file is touched. A bad one throws and leaves the earlier
    // journal in place, so nothing is written that `read` would refuse. Each write replaces the
    // whole record, so the caller must pass all the ids so far, not just the new ones.
    write: (record: ImportRecord) => writeAtomic(path, JSON.stringify(v.parse(ImportJournalSchema, record))),
    // Clearing a journal that does not exist is no error.
    clear: () => rmSync(path, { force: true }),
  });
}
