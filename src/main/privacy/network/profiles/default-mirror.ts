// Keeps a copy of the default profile beside the profiles: damaged settings must not let its services out directly.
import type { Logger } from '../../../base/logging/log';
import type { SettingsService } from '../../../base/settings/settings-service';
import type { ProfileStore } from './profile-store';

export type DefaultMirrorDeps = {
  settings: Pick<SettingsService, 'get' | 'update' | 'loadProblem'>;
  store: Pick<ProfileStore, 'mirror' | 'setMirror'>;
  onRestored: () => void;
  log: Logger;
};

export function createDefaultMirror({ settings, store, onRestored, log }: DefaultMirrorDeps) {
  const currentDefault = () => settings.get().network.defaultProfileId;

  function write() {
    if ((store.mirror() ?? null) !== currentDefault()) store.setMirror(currentDefault());
  }

  return Object.freeze({
    /** A default whose profile is gone comes back too: it kept its services blocked before. */
    settle() {
      const profileId = store.mirror();
      if (!settings.loadProblem()) return write();
      if (currentDefault() !== null || !profileId) return;
      try {
        settings.update({ network: { defaultProfileId: profileId } });
        log.warn('settings.json bermasalah; profil bawaan dipulihkan dari cermin network.json', { profileId });
        onRestored();
      } catch (err) {
        log.error('profil bawaan gagal dipulihkan dari cermin', { err });
      }
    },
    /** A change is somebody's choice, whatever state the settings were found in. */
    noteChange: write,
  });
}
