// Remembers in a service's folder that its site was once found on a public address.
import { readFileSync } from 'node:fs';
import { tryWriteNote } from '../browser/own-files';
import type { ReportError } from '../events';
import type { LocalNetworkGuardDeps } from './local-network';

export type PublicHomeDeps = { file: string; report: ReportError };

export const createPublicHome = ({
  file,
  report,
}: PublicHomeDeps): NonNullable<LocalNetworkGuardDeps['publicHome']> => ({
  /** At each question, since the core may clear the folder meanwhile. */
  read() {
    try {
      return readFileSync(file, 'utf8');
    } catch {
      return null; // there is none yet
    }
  },
  write: (host) => tryWriteNote(file, host, report),
});
