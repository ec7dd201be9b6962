// Everything that must hold before a change lands: types, borders, style, and all tests.
import { spawnSync } from 'node:child_process';
import { ensurePackages, ensureTestDesktop, root } from './setup.mjs';

ensurePackages();
ensureTestDesktop();

const steps = [
  ['types', 'tsc', ['-b']],
  ['borders', process.execPath, ['scripts/check-imports.mjs']],
  ['style', 'biome', ['check', '--diagnostic-level=error', '.']],
  ['tests', 'vitest', ['run', ...process.argv.slice(2)]],
];
const path = `${root}/node_modules/.bin:${process.env.PATH}`;
for (const [name, program, words] of steps) {
  const { status } = spawnSync(program, words, { cwd: root, stdio: 'inherit', env: { ...process.env, PATH: path } });
  if (status !== 0) {
    console.error(`Failed: ${name}`);
    process.exit(status ?? 1);
  }
}
