import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test, vi } from 'vitest';
import { createDictionaries } from './dictionaries';

const NONE_LEFT = Object.assign(new Error('System limit for number of file watchers reached'), { code: 'ENOSPC' });
vi.mock('node:fs', async (importOriginal) => ({
  ...(await importOriginal<typeof import('node:fs')>()),
  watch() {
    throw NONE_LEFT;
  },
}));

test('the application also opens where other programs watch as many files as the system allows', () => {
  const folder = mkdtempSync(join(tmpdir(), 'dictionaries-'));
  onTestFinished(() => rmSync(folder, { recursive: true }));
  const report = vi.fn();
  createDictionaries({ folder, profileFolder: folder, report }).start();
  expect(report).toHaveBeenCalledWith(NONE_LEFT);
});
