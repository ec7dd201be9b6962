// The settings remember whether there is a secret: so the next start knows when one is missing, and says why.
import { attempt } from '../../../shared/base/attempt';
import type { Logger } from '../../base/logging/log';
import type { SettingsService } from '../../base/settings/settings-service';
import type { LockFile } from './lock-file';

export type MissingSecretDeps = {
  file: Pick<LockFile, 'hasSecret' | 'isReadOnly' | 'findProblem'>;
  settings: Pick<SettingsService, 'get' | 'update'>;
  now: () => number;
  log: Logger;
};
export type MissingSecret = ReturnType<typeof createMissingSecret>;

export function createMissingSecret({ file, settings, now, log }: MissingSecretDeps) {
  const isRemembered = () => settings.get().lock.enabled;
  let problem = !file.hasSecret() && isRemembered() ? file.findProblem(now()) : undefined;

  /** While there is a problem the settings keep what they remember. */
  function remember() {
    if (problem || file.isReadOnly() || isRemembered() === file.hasSecret()) return;
    attempt(
      () => settings.update({ lock: { enabled: file.hasSecret() } }),
      (err) => log.warn('settings.lock.enabled gagal disamakan', { err }),
    );
  }

  return Object.freeze({
    problem: () => problem,
    remember,
    /** The user has set a new secret, or does without one. */
    settle() {
      problem = undefined;
      remember();
    },
  });
}
