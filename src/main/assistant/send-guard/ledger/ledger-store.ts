// Holds the ledger in memory and writes it to its file. It is no JsonStore: a send must know that its record is on
// the disk, and a damaged file must stop sending instead of starting afresh.
import { chmodSync, readFileSync, renameSync } from 'node:fs';
import { join } from 'node:path';
import * as v from 'valibot';
import { SEND_GUARD_LIMITS } from '../../../../shared/assistant/automation-policy';
import { attempt } from '../../../../shared/base/attempt';
import { writeAtomic } from '../../../base/storage/atomic-write';
import { eraseStateFile } from '../../../base/storage/erase-state-file';
import { newLedgerKey } from './digests';
import { emptyLedger, LedgerSchema, pruneLedger, type SendGuardLedger, salvagePauses } from './ledger';

export const LEDGER_FILE = 'sendguard.json';

export type LedgerProblem = 'corrupt' | 'unreadable' | null;
export type LedgerStoreOptions = {
  dir: string;
  now: () => number;
  onError: (error: unknown, context: string) => void;
  write?: (path: string, text: string) => void;
};
export type LedgerStore = ReturnType<typeof openLedgerStore>;

export function openLedgerStore({ dir, now, onError, write = writeAtomic }: LedgerStoreOptions) {
  const path = join(dir, LEDGER_FILE);
  let ledger = emptyLedger(newLedgerKey());
  let problem: LedgerProblem = null;

  function succeeds(context: string, work: () => void): boolean {
    try {
      work();
      return true;
    } catch (error) {
      onError(error, context);
      return false;
    }
  }

  // What could not be read may be sound, so it is never written over.
  const save = () =>
    problem !== 'unreadable' && succeeds('tulis sendguard.json', () => write(path, JSON.stringify(ledger)));

  function holdSending(reason: LedgerProblem) {
    problem = reason;
    ledger.lockedUntil = now() + SEND_GUARD_LIMITS.corruptLockoutMs;
  }

  function quarantine(error: unknown, content: unknown) {
    const asidePath = `${path}.bad-${now()}`;
    succeeds('karantina sendguard.json', () => renameSync(path, asidePath));
    onError(error, `sendguard.json rusak; dikarantina ke ${asidePath}, kirim otomatis WhatsApp ditahan 60 mnt`);
    holdSending('corrupt');
    ledger.pauses = salvagePauses(content, now());
    save();
  }

  function read(): string | null {
    try {
      return readFileSync(path, 'utf8');
    } catch (error) {
      if ((error as NodeJS.ErrnoException).code === 'ENOENT') return null;
      onError(error, 'baca sendguard.json (hanya-baca sampai aplikasi dibuka ulang)');
      holdSending('unreadable');
      return null;
    }
  }

  function load(text: string) {
    let content: unknown;
    try {
      content = JSON.parse(text);
      ledger = v.parse(LedgerSchema, content, { abortEarly: true });
    } catch (error) {
      return quarantine(error, content);
    }
    pruneLedger(ledger, now());
    if (process.platform !== 'win32')
      attempt(
        () => chmodSync(path, 0o600),
        () => {},
      );
  }

  const text = read();
  if (text !== null) load(text);

  return Object.freeze({
    /** The live ledger: change it in place, then save. */
    get: (): SendGuardLedger => ledger,
    loadProblem: (): LedgerProblem => problem,
    /** False means not recorded. */
    save,
    /** Throws when something of it stays on the disk. */
    erase() {
      ledger = emptyLedger(newLedgerKey());
      eraseStateFile(path);
      problem = null;
    },
  });
}
