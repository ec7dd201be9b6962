// Everything that must hold before a change lands: types, borders, style, and all tests.
import { spawnSync } from 'node:child_process';
import { ensurePackages, ensureTestDesktop, root } from './setup.mjs';
import { ensureTunnelProgram } from './tunnel-program.mjs';

ensurePackages();
ensureTestDesktop();
ensureTunnelProgram();

const wanted = process.argv.slice(2);
const testRuns =
  wanted.length > 0
    ? [['tests', 'vitest', ['run', ...wanted]]]
    : [
        ['unit tests', 'vitest', ['run', '--project', 'unit']],
        ['browser tests', 'vitest', ['run', '--project', 'browser']],
      ];
const steps = [
  ['types', 'tsc', ['-b']],
  ['borders', process.execPath, ['scripts/check-imports.mjs']],
  ['style', 'biome', ['check', '--diagnostic-level=error', '.']],
  ...testRuns,
];
const path = `${root}/node_modules/.bin:${process.env.PATH}`;
for (const [name, program, words] of steps) {
  const { status } = spawnSync(program, words, { cwd: root, stdio: 'inherit', env: { ...process.env, PATH: path } });
  if (status !== 0) {
    console.error(`Failed: ${name}`);
    process.exit(status ?? 1);
  }
}
