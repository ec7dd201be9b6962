// The id of the installation in a user-data folder. The application writes it before its first sign-in.
import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import * as v from 'valibot';
import { Uuid } from '../frame/rules';
import { digestOf } from '../frame/secrets';

export function readInstallId(userDataFolder: string): string | null {
  try {
    const record = JSON.parse(readFileSync(join(userDataFolder, 'account/install.json'), 'utf8'));
    return v.parse(v.object({ installId: Uuid }), record).installId;
  } catch {
    return null;
  }
}

/** The id of the account that a server makes for an installation. Other people see it, and learn nothing else from it. */
export function accountIdFor(installId: string): string {
  const hex = Buffer.from(digestOf(`hv-account-v1\n${installId}`), 'base64url').toString('hex');
  return [hex.slice(0, 8), hex.slice(8, 12), `8${hex.slice(13, 16)}`, `a${hex.slice(17, 20)}`, hex.slice(20, 32)].join(
    '-',
  );
}
