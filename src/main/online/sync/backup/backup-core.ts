// Saves the setup of this computer to a file, and restores one: first it is inspected, then imported by its token.
import { CoreError } from '../../../../shared/base/core-error';
import type { Lang } from '../../../../shared/base/language';
import type { BackupImportOptions, BackupOpenResult } from '../../../../shared/online/backup';
import type { Logger } from '../../../base/logging/log';
import { writeAtomicAsync } from '../../../base/storage/atomic-write';
import type { SyncService } from '../contract';
import { errorCode } from '../document/apply-error';
import { ENTITY_KINDS, liveRecords, type SyncDoc } from '../document/sync-doc';
import { createLocalAdapter, type LocalOwners } from '../local/local-adapter';
import { SyncError } from '../sync-error';
import { type SyncTextKey, st } from '../sync-texts';
import { applyDoc } from './apply-backup';
import { countsOf, customJsServices, localOnly, summaryOf } from './backup-summary';
import { buildData } from './build-data';
import { chooseBackupPath } from './choose-path';
import type { BackupService } from './contract';
import { checkPassphrase } from './file/passphrase-rules';
import { type BackupFile, decryptBackup, readBackup } from './file/read-backup';
import { formatBackup } from './file/write-backup';
import type { BackupFileDialogs } from './file-dialogs';
import { createHeldBackups } from './held-backups';

/**
 * Exports the local setup to a file, and restores one in steps that pass a token from call to
 * call. An export checks the passphrase, builds and formats the document, and only then asks for a
 * path and writes. Inspecting reads a chosen file, holds it and answers with its token and a
 * summary; unlocking can decrypt the held file, and a successful import spends the token. The held
 * files and their decrypted data are the state these calls share, so they must reach the same
 * core.
 */
export type BackupDeps = {
  owners: LocalOwners;
  sync: Pick<SyncService, 'status' | 'noteLocalRestore' | 'exclusiveLocal'>;
  dialogs: BackupFileDialogs;
  /** Whoever quits meanwhile waits for it. */
  finishFirst: <Result>(work: () => Promise<Result>) => Promise<Result>;
  appVersion: string;
  lang: () => Lang;
  now: () => number;
  log: Logger;
};

export function createBackupCore(deps: BackupDeps): BackupService {
  const { owners, sync, dialogs, finishFirst, appVersion, lang, now, log } = deps;
  const held = createHeldBackups(now);
  // Summaries and exports share one adapter with localOnlyCustomJs off; restore builds its own,
  // because there the options of that import set the flag.
  const adapterFor = (localOnlyCustomJs: boolean) =>
    createLocalAdapter({ ...owners, log, now, localOnlyCustomJs, localOnlyLargeIcons: false });
  const everything = adapterFor(false);

  const text = (key: SyncTextKey) => st(lang(), key);
  const refusal = (key: SyncTextKey) => new CoreError('invalid_argument', text(key));
  const notOpened = (key: SyncTextKey) => ({ token: '', summary: null, needsPassphrase: false, error: text(key) });
  const notRestored = (key: SyncTextKey) => ({ ok: false, error: text(key) });

  const describe = (token: string, file: BackupFile, problem: SyncTextKey | null): BackupOpenResult => ({
    token,
    summary: summaryOf(file, everything.snapshot(), sync.status().enabled),
    needsPassphrase: !file.data,
    error: problem && text(problem),
  });

  /** Answers what went wrong, if it was tried. */
  async function decryptHeld(file: BackupFile, passphrase: string | null): Promise<SyncTextKey | null> {
    // No attempt is made, and null comes back, when the file is already open or the passphrase is
    // null or empty. Callers therefore look at file.data to learn whether it is open, not at this
    // answer.
    if (file.data || !file.encrypted || !passphrase) return null;
    const opened = await decryptBackup(file.encrypted, passphrase);
    if (!opened.ok) return opened.problem;
    // Stored on the held object itself, so an import after a successful unlock needs no
    // passphrase.
    file.data = opened.doc;
    return null;
  }

  async function write(path: string, content: string) {
    try {
      await writeAtomicAsync(path, content);
    } catch (error) {
      log.warn('berkas cadangan gagal ditulis', { error: errorCode(error) });
      const reason = errorCode(error);
      const isFull = reason === 'ENOSPC' || reason === 'EDQUOT';
      throw new SyncError('write', isFull ? text('backup.err.diskFull') : st(lang(), 'backup.err.write', { reason }));
    }
  }

  // The notes to sync compare the backup with the state before applyDoc, so they must come first.
  // With services a and b in the backup and b and c here, restored is [a]; removed is [c] for a
  // replace and empty otherwise.
  function restore(doc: SyncDoc, options: BackupImportOptions): Promise<number> {
    const adapter = adapterFor(!options.includeCustomJs);
    const local = adapter.snapshot();
    for (const kind of ENTITY_KINDS) {
      const restored = liveRecords(doc, kind).flatMap(([key]) => (adapter.entity(kind, key) ? [] : key));
      const removed = options.mode === 'replace' ? localOnly(doc, local, kind).map(({ localId }) => localId) : [];
      if (restored.length + removed.length > 0) sync.noteLocalRestore(kind, restored, removed);
    }
    return applyDoc(doc, options, adapter, log);
  }

  return Object.freeze<BackupService>({
    async export(options) {
      const { passphrase, includeNetworkSecrets: withSecrets } = options;
      const weakness = checkPassphrase(options);
      if (weakness) throw refusal(weakness);
      const time = new Date(now());
      // One moment serves as updatedAt of the records, as createdAt and as the day in the
      // suggested file name.
      const doc = await buildData(everything, withSecrets, time.getTime());
      if (!doc) throw refusal('backup.err.secretsUnavailable');
      const summary = { ...countsOf(doc), includesNetworkSecrets: withSecrets };
      const content = await formatBackup(doc, { createdAt: time.toISOString(), appVersion, summary }, passphrase);
      if (content === null) throw refusal('backup.err.exportTooLarge');

      // Asked for last, so a refusal over secrets or size comes before the user picks a file. The
      // dialog stays outside finishFirst: only the write holds up quitting.
      const path = await chooseBackupPath(dialogs, time);
      if (path === null) return { saved: false, path };
      await finishFirst(() => write(path, content));
      log.info('cadangan disimpan', { encrypted: passphrase !== null, services: summary.services, withSecrets });
      return { saved: true, path };
    },

    async inspect(passphrase) {
      const path = await dialogs.open();
      if (path === null) return null;
      const read = await readBackup(path, log);
      if (!read.ok) return notOpened(read.problem);
      const problem = await decryptHeld(read.file, passphrase);
      // Held even if the passphrase was wrong, so unlock can try again with this token.
      return describe(held.hold(read.file), read.file, problem);
    },

    async unlock(token, passphrase) {
      const file = held.find(token);
      return file ? describe(token, file, await decryptHeld(file, passphrase)) : notOpened('backup.err.expired');
    },

    async import(token, options) {
      const { passphrase, mode, confirmReplace, includeCustomJs } = options;
      const file = held.find(token);
      if (!file) return notRestored('backup.err.expired');
      // This refusal and a failed decryption both come before release, so the token remains for
      // another try.
      if (mode === 'replace' && !confirmReplace) throw refusal('backup.err.confirmReplace');
      const problem = await decryptHeld(file, passphrase);
      const doc = file.data;
      if (!doc) return notRestored(problem ?? 'backup.err.needsPassphrase');
      if (!held.release(token)) return notRestored('backup.err.expired'); // another import was quicker

      const failed = await finishFirst(() => sync.exclusiveLocal(() => restore(doc, options)));
      log.info('cadangan dipulihkan', { mode, failed, customJs: includeCustomJs ? customJsServices(doc).length : 0 });
      // A partial restore still counts as done: with 2 failures, ok is true and error holds the
      // warning with count 2.
      return { ok: true, error: failed > 0 ? st(lang(), 'backup.warn.partial', { count: failed }) : null };
    },
  });
}
