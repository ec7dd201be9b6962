// Guards what belongs to the entries of a list against a list that was lost. Nothing may be deleted for want of an entry
// while the file did not load whole, while a damaged one was set aside lately, or when the file is simply gone.
import { readdir, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import type { Logger } from '../../base/logging/log';
import type { PossibleLoss } from '../../base/storage/load-state-file';

export type ListFile = 'services.json' | 'workspaces.json';

const SWEEP_INCIDENT_WINDOW_MS = 30 * 24 * 60 * 60 * 1_000;

/** The newest incident with that file that is still fresh; `names` are those of the user-data folder. */
export function findRecentIncident(file: ListFile, names: readonly string[], nowMs: number): string | null {
  const incidents = names.flatMap((name) => {
    const [, atMs] = /\.(?:corrupt|unreadable|missing)-(\d{10,16})$/.exec(name) ?? [];
    const isOfFile = atMs !== undefined && name.startsWith(`${file}.`) && name.split('.').length === 3;
    return isOfFile && nowMs - Number(atMs) <= SWEEP_INCIDENT_WINDOW_MS ? [{ name, atMs: Number(atMs) }] : [];
  });
  return incidents.sort((a, b) => b.atMs - a.atMs)[0]?.name ?? null;
}

export type LostListsDeps = {
  userData: string;
  /** Told once of a list that is gone although something hangs on it. */
  onGone: (file: ListFile) => void;
  log: Pick<Logger, 'warn'>;
  /** The time of day. */
  now?: () => number;
};
export type LostLists = ReturnType<typeof createLostLists>;

export function createLostLists({ userData, onGone, log, now = Date.now }: LostListsDeps) {
  return Object.freeze({
    /** Ask only when the list lacks an entry for something. False: leave that alone. */
    async isTrusted(file: ListFile, problem: PossibleLoss | null): Promise<boolean> {
      const refuse = (reason: string, incident?: string) => {
        log.warn('sapuan dilewati: daftar mungkin tidak utuh', { file, reason, incident });
        return false;
      };
      const names = await readdir(userData).catch(() => null);
      if (!names) return refuse('folder data tidak terbaca');
      const incident = findRecentIncident(file, names, now());
      if (incident) return refuse('insiden masih baru', incident);
      if (problem !== 'missing') return problem === null || refuse('tidak dimuat utuh');
      // The next start finds a new list, so this must be remembered.
      const name = `${file}.missing-${now()}`;
      await writeFile(join(userData, name), '');
      onGone(file);
      return refuse('berkas hilang', name);
    },
  });
}
