// Where the application keeps a person's data, as it finds that folder itself.
import { readFileSync } from 'node:fs';
import { homedir } from 'node:os';
import { join, resolve } from 'node:path';
import { root } from './setup.mjs';

export const { productName, version } = JSON.parse(readFileSync(join(root, 'package.json'), 'utf8'));

function settingsFolder() {
  if (process.platform === 'win32') return process.env.APPDATA ?? join(homedir(), 'AppData/Roaming');
  if (process.platform === 'darwin') return join(homedir(), 'Library/Application Support');
  return process.env.XDG_CONFIG_HOME || join(homedir(), '.config');
}

export const userDataFolder = () => resolve(root, process.env.HV_USER_DATA || join(settingsFolder(), productName));
/** Beside it, not in it: the server is no part of this computer's data. */
export const serverFolder = () => `${userDataFolder()} Server`;
export const keyringFolder = () => `${userDataFolder()} Keyring`;
