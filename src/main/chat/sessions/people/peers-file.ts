// The names of people on the disk, sealed. They are a convenience: a file that cannot be read is made anew.
import { join } from 'node:path';
import * as v from 'valibot';
import { errName } from '../../../../shared/base/error-name';
import { AccountId, atMost, textOf } from '../../../../shared/chat/chat-forms';
import type { HvChatUser } from '../../../../shared/chat/server-answers';
import type { Logger } from '../../../base/logging/log';
import { type Keyring, keyringWorks, readSmallFile, writeSealed } from '../data/chat-folder';

const MAX_FILE_BYTES = 4 * 1_024 * 1_024;
/**
 * The schema and the cut in write share this number, so a list that was cut before writing is not
 * too long for reading.
 */
const MAX_ENTRIES = 2_000;
const FileSchema = v.object({
  v: v.literal(1),
  entries: atMost(
    MAX_ENTRIES,
    v.object({
      account_id: AccountId,
      username: v.nullable(textOf(1, 64)),
      display_name: textOf(1, 200),
      at: v.pipe(v.number(), v.integer(), v.minValue(0)),
    }),
  ),
});

export type StoredPeer = HvChatUser & { at: number };
export type PeersFile = ReturnType<typeof createPeersFile>;

export function createPeersFile({ folder, secrets, log }: { folder: string; secrets: Keyring; log: Logger }) {
  const path = join(folder, 'peers.bin');
  return Object.freeze({
    /** The one stored last is at the end. */
    read(): readonly StoredPeer[] {
      // Without a working keyring the answer is the same empty list as for a missing file, and
      // nothing is logged.
      if (!keyringWorks(secrets)) return [];
      try {
        const sealed = readSmallFile(path, MAX_FILE_BYTES);
        if (!sealed) return [];
        // A schema that does not match comes back as a value and leads to the first warning. A
        // failure to decrypt or to parse throws into the catch. Both end at the empty list below.
        const checked = v.safeParse(FileSchema, JSON.parse(secrets.decrypt(sealed)));
        if (checked.success) return checked.output.entries;
        log.warn('cache nama HV Chat rusak; dimulai kosong');
      } catch (error) {
        log.warn('cache nama HV Chat tidak terbaca; dimulai kosong', { err: errName(error) });
      }
      return [];
    },
    write(entries: readonly StoredPeer[]) {
      if (!keyringWorks(secrets)) return;
      try {
        // The cut keeps the end of the list, so the caller must put the newest last: of 2,003
        // entries the first three are left out.
        writeSealed(path, { v: 1, entries: entries.slice(-MAX_ENTRIES) }, secrets);
      } catch (error) {
        log.warn('cache nama HV Chat gagal disimpan', { err: errName(error) });
      }
    },
  });
}
