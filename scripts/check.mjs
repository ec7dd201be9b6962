// The quick checks without tests: types, borders, style.
import { spawnSync } from 'node:child_process';
import { root } from './setup.mjs';

const path = `${root}/node_modules/.bin:${process.env.PATH}`;
const run = (program, ...words) =>
  spawnSync(program, words, { cwd: root, stdio: 'inherit', env: { ...process.env, PATH: path } }).status;
const results = [run('tsc', '-b'), run(process.execPath, 'scripts/check-imports.mjs'), run('biome', 'check', '.')];
process.exitCode = results.some((status) => status !== 0) ? 1 : 0;
