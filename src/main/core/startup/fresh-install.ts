// Recognises the first start of an installation, which opens the application at login from then on.
import { readdirSync } from 'node:fs';
import type { Logger } from '../../base/logging/log';
import type { SettingsService } from '../../base/settings/settings-service';

// A set-aside damaged file counts too: "settings.json.corrupt-1730000000000".
const OF_EARLIER_RUN = /^(settings|services)\.json($|\.(corrupt|unreadable|missing)-)/i;

/** `names`: what the user-data folder holds; null when that is unknown. */
export const isFreshInstall = (names: readonly string[] | null): boolean =>
  names !== null && !names.some((name) => OF_EARLIER_RUN.test(name));

export function readUserDataEntries(folder: string): readonly string[] | null {
  try {
    return readdirSync(folder);
  } catch (error) {
    return (error as NodeJS.ErrnoException).code === 'ENOENT' ? [] : null;
  }
}

export function applyFreshInstallSettings(settings: Pick<SettingsService, 'update'>, log: Logger): void {
  const choices = { launchAtStartup: true, startMinimized: true };
  try {
    settings.update(choices);
    log.info('pemasangan baru: buka otomatis saat login (tersembunyi di tray) dinyalakan', choices);
  } catch (err) {
    log.warn('setelan pemasangan baru gagal diterapkan', { err });
  }
}
