import { mkdirSync, mkdtempSync, readFileSync, renameSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { installApplication } from './install-application';

test('an installed application keeps its core and its engine while the next ones are built', () => {
  const folder = mkdtempSync(join(tmpdir(), 'hv-install-'));
  const [built, installed] = [join(folder, 'built'), join(folder, 'installed')];
  const files = ['package.json', 'dist/core/start.js', 'resources/bin/linux-x64/hvchat-engine'];

  function build(version: string) {
    for (const file of files) {
      const path = join(built, file);
      mkdirSync(join(path, '..'), { recursive: true });
      writeFileSync(`${path}.new`, version);
      renameSync(`${path}.new`, path);
    }
  }
  build('first');
  installApplication(built, installed);
  build('second');
  expect(files.map((file) => readFileSync(join(installed, file), 'utf8'))).toEqual(['first', 'first', 'first']);
});
