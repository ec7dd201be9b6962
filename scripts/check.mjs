// The quick checks without tests: types, borders, style, and what nobody uses any more.
import { spawnSync } from 'node:child_process';
import { ensurePackages, root } from './setup.mjs';

ensurePackages();
const path = `${root}/node_modules/.bin:${process.env.PATH}`;
const checks = {
  types: ['tsc', '-b'],
  borders: [process.execPath, 'scripts/check-imports.mjs'],
  style: ['biome', 'check', '--diagnostic-level=error', '.'],
  'unused code': ['knip', '--no-progress', '--no-config-hints'],
};
for (const [name, [program, ...words]] of Object.entries(checks)) {
  const { status } = spawnSync(program, words, { cwd: root, stdio: 'inherit', env: { ...process.env, PATH: path } });
  if (status === 0) continue;
  console.error(`Failed: ${name}`);
  process.exitCode = 1;
}
