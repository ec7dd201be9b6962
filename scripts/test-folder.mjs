// Gives a run of tests a temporary folder of its own, and removes it with all that they left there.
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';

export default function makeTestFolder() {
  const folder = mkdtempSync(join(tmpdir(), 'hv-test-'));
  process.env.TMPDIR = folder;
  return () => rmSync(folder, { recursive: true, force: true, maxRetries: 3 });
}
