// Gives a run of tests a temporary folder of its own, and removes it with all that they left there.
import { chmodSync, mkdtempSync } from 'node:fs';
import { rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';

export default function makeTestFolder() {
  const folder = mkdtempSync(join(tmpdir(), 'hv-test-'));
  chmodSync(folder, 0o755); // some tests start programs as another user
  process.env.TMPDIR = folder;
  return () => rm(folder, { recursive: true, force: true, maxRetries: 3 });
}
