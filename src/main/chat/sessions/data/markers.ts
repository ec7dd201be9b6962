// Empty files that remember what was once true.
import { existsSync, rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { attempt } from '../../../../shared/base/attempt';
import type { Logger } from '../../../base/logging/log';
import { errorCodeOf, makeChatFolder } from './chat-folder';

/** In an account's folder: this computer was once a device of the account. */
export const HVCHAT_ENROLLED_MARKER = 'enrolled.marker';
/** Among the application's own files, and never removed: somebody has chatted here. */
export const HVCHAT_USED_MARKER = 'hvchat-used.marker';
const BETA_MARKER = 'beta.marker';

function mark(folder: string, name: string, warning: string, log: Logger) {
  attempt(
    () => {
      if (existsSync(join(folder, name))) return;
      makeChatFolder(folder);
      writeFileSync(join(folder, name), '', { mode: 0o600 });
    },
    (error) => log.warn(warning, { err: errorCodeOf(error) }),
  );
}

export const markEnrolled = (folder: string, log: Logger) =>
  mark(folder, HVCHAT_ENROLLED_MARKER, 'penanda pendaftaran HV Chat gagal ditulis', log);
export const wasEnrolled = (folder: string) => existsSync(join(folder, HVCHAT_ENROLLED_MARKER));
export const markUsed = (userData: string, log: Logger) =>
  mark(userData, HVCHAT_USED_MARKER, 'penanda pemakaian HV Chat gagal ditulis', log);

/** The account had access to the beta when that was last known. */
export const hasBetaMarker = (folder: string) => existsSync(join(folder, BETA_MARKER));

export function setBetaMarker(folder: string, isOn: boolean, log: Logger) {
  const warning = 'penanda beta HV Chat gagal ditulis';
  if (isOn) {
    if (existsSync(folder)) mark(folder, BETA_MARKER, warning, log); // else the first start of the engine writes it
    return;
  }
  attempt(
    () => rmSync(join(folder, BETA_MARKER), { force: true }),
    (error) => log.warn(warning, { err: errorCodeOf(error) }),
  );
}
