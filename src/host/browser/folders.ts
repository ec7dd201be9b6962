// The folders that a person's system names for them.
import { readFileSync } from 'node:fs';
import { homedir } from 'node:os';
import { join } from 'node:path';
import type { FolderName } from '../api';

export type FoldersDeps = {
  platform: string;
  environment: Readonly<Record<string, string | undefined>>;
  appName: string;
  userDataFolder?: string;
};

const XDG_NAMES: Partial<Record<FolderName, string>> = {
  desktop: 'XDG_DESKTOP_DIR',
  documents: 'XDG_DOCUMENTS_DIR',
  downloads: 'XDG_DOWNLOAD_DIR',
};
const COMMON_NAMES: Partial<Record<FolderName, string>> = {
  desktop: 'Desktop',
  documents: 'Documents',
  downloads: 'Downloads',
};

export function createFolders({ platform, environment, appName, userDataFolder }: FoldersDeps) {
  const home = homedir();
  const settings = (): string => {
    if (platform === 'win32') return environment['APPDATA'] ?? join(home, 'AppData', 'Roaming');
    if (platform === 'darwin') return join(home, 'Library', 'Application Support');
    return environment['XDG_CONFIG_HOME'] || join(home, '.config');
  };
  const userData = userDataFolder ?? join(settings(), appName);

  return (name: FolderName): string => {
    if (name === 'userData') return userData;
    if (name === 'home') return home;
    if (name === 'crashDumps') return join(userData, 'Crash dumps');
    if (platform !== 'linux') return join(home, COMMON_NAMES[name] ?? '');
    const wanted = XDG_NAMES[name] ?? '';
    const folder = environment[wanted] || readUserFolders(settings())[wanted]?.replace(/^\$HOME/, home);
    // A system that sets none says so by naming the home folder itself; only icons may also lie there.
    if (folder === undefined) return join(home, COMMON_NAMES[name] ?? '');
    if (name !== 'desktop' && folder.replace(/\/$/, '') === home)
      throw new Error(`the system names no folder for ${name}`);
    return folder;
  };
}

/** Where Linux programs put what others read, such as menu entries. */
export const sharedDataFolder = (environment: FoldersDeps['environment']): string =>
  environment['XDG_DATA_HOME'] || join(homedir(), '.local/share');

function readUserFolders(settingsFolder: string): Record<string, string> {
  try {
    const text = readFileSync(join(settingsFolder, 'user-dirs.dirs'), 'utf8');
    return Object.fromEntries([...text.matchAll(/^(XDG_\w+)="(.*)"$/gm)].map(([, name, folder]) => [name, folder]));
  } catch {
    return {}; // a desktop without them
  }
}
