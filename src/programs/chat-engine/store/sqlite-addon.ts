// SQLite's native part lies beside the engine. The core checks only the engine's digest, so the engine checks this one.
import { createHash } from 'node:crypto';
import { readFileSync } from 'node:fs';
import { join } from 'node:path';

declare const SQLITE_ADDON_SHA256: string;

export function findCheckedAddon() {
  const file = join(__dirname, 'hvchat-sqlite.node');
  if (createHash('sha256').update(readFileSync(file)).digest('hex') === SQLITE_ADDON_SHA256) return file;
  throw Object.assign(new Error('The SQLite addon is not the one that was built.'), { code: 'addon_integrity' });
}
