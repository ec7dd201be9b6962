// Writes the sessions of all pages into their sealed file, as seldom as possible.
//
// What a sign-out removed must never come back. So a content that lacks something is written without delay, and where
// that fails the older file is deleted.
import type { Secrets } from '../../../host/api';
import { errName } from '../../../shared/base/error-name';
import type { Logger } from '../../base/logging/log';
import type { PendingSession } from './page-session';
import { createSealedFile } from './sealed-file';
import {
  decideWrite,
  formatSnapshotsFile,
  packContent,
  parseSnapshotsFile,
  removesSomething,
  type SnapshotsContent,
} from './snapshots-content';

export type DiscardReason = 'corrupt' | 'decrypt_failed' | 'insecure_store' | 'encrypt_failed' | 'write_failed';

export type SnapshotsFileDeps = {
  path: string;
  secrets: Pick<Secrets, 'isAvailable' | 'encrypt' | 'decrypt'>;
  /** The browser seals its cookies too. */
  storeSecure: () => boolean;
  /** Told when what the file held, or should hold, is lost. */
  onDiscarded: (reason: DiscardReason) => void;
  log: Logger;
  now: () => number;
};

/** Enough to tell a change later; the sessions themselves can take up many megabytes. */
const summarize = ({ fingerprint, keys }: SnapshotsContent) => ({ fingerprint, keys });
const NOTHING = summarize(packContent([]));

export function createSnapshotsFile({ path, secrets, storeSecure, onDiscarded, log, now }: SnapshotsFileDeps) {
  const file = createSealedFile({ path, secrets });
  /** What the file holds now. */
  let written = NOTHING;
  let writtenAt = Number.NEGATIVE_INFINITY;
  let lastFailure: DiscardReason | null = null;

  function isStoreOpen(): boolean {
    try {
      return storeSecure() && secrets.isAvailable();
    } catch {
      return false;
    }
  }

  function remove(): boolean {
    try {
      file.remove();
      written = NOTHING;
      return true;
    } catch (err) {
      log.warn('sesi halaman: berkas gagal dihapus', { errName: errName(err) });
      return false;
    }
  }

  function discard(reason: DiscardReason) {
    remove();
    onDiscarded(reason);
  }

  function noteWritten(content: SnapshotsContent) {
    written = summarize(content);
    writtenAt = now();
    lastFailure = null;
  }

  function noteFailure(reason: DiscardReason, content: SnapshotsContent, err: unknown) {
    const isDiscarded = removesSomething(written, content) && remove();
    if (lastFailure === reason) return;
    lastFailure = reason;
    onDiscarded(reason);
    log.warn('sesi halaman: gagal disimpan', { reason, dibuang: isDiscarded, errName: errName(err) });
  }

  function seal(content: SnapshotsContent): Uint8Array | null {
    try {
      if (!isStoreOpen()) throw new Error('kunci OS tidak tersedia');
      return file.seal(formatSnapshotsFile(content.services));
    } catch (err) {
      noteFailure('encrypt_failed', content, err);
      return null;
    }
  }

  function write(content: SnapshotsContent): void {
    file.supersede();
    if (content.services.length === 0) {
      if (remove()) noteWritten(content);
      return;
    }
    const sealed = seal(content);
    if (!sealed) return;
    try {
      file.write(sealed);
      noteWritten(content);
    } catch (err) {
      noteFailure('write_failed', content, err);
    }
  }

  return Object.freeze({
    /** Answers null when nothing may be kept in this run; then no file is left either. */
    open(): readonly PendingSession[] | null {
      file.removeLeftovers();
      const exists = file.exists();
      if (!isStoreOpen()) {
        if (exists && remove()) onDiscarded('insecure_store');
        return null;
      }
      if (!exists) return [];
      const result = file.read();
      if ('problem' in result) {
        discard(result.problem);
        return [];
      }
      try {
        const sessions = parseSnapshotsFile(result.text);
        written = summarize(packContent(sessions));
        writtenAt = now();
        return sessions;
      } catch {
        discard('corrupt');
        return [];
      }
    },

    discard,
    remove,
    write,

    writeIfChanged(content: SnapshotsContent): void {
      if (content.fingerprint !== written.fingerprint) write(content);
    },

    /** For the periodic look at all pages. */
    async writeIfDue(content: SnapshotsContent): Promise<void> {
      if (file.isWriting()) return;
      const isChanged = content.fingerprint !== written.fingerprint;
      if (content.services.length === 0) {
        if (isChanged || file.exists()) write(content);
        return;
      }
      const facts = { isChanged, isLacking: removesSomething(written, content), chars: content.chars };
      if (!decideWrite({ ...facts, sinceWriteMs: now() - writtenAt })) return;
      const sealed = seal(content);
      if (!sealed) return;
      try {
        if (await file.writeInBackground(sealed)) noteWritten(content);
      } catch (err) {
        noteFailure('write_failed', content, err);
      }
    },

    holds: (serviceId: string) => written.keys.has(`${serviceId}|`),

    /** No write that is still on its way reaches the file. */
    close: file.supersede,
  });
}
