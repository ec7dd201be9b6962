// The id of the installation in a user-data folder. The application writes it before its first sign-in.
import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import * as v from 'valibot';
import { Uuid } from '../frame/rules';

export function readInstallId(userDataFolder: string): string | null {
  try {
    const record = JSON.parse(readFileSync(join(userDataFolder, 'account/install.json'), 'utf8'));
    return v.parse(v.object({ installId: Uuid }), record).installId;
  } catch {
    return null;
  }
}
