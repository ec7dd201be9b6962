// Measures the application beside the browser that it stands on; see src/testing/bench.
import { spawnSync } from 'node:child_process';
import { buildIfStale } from './build.mjs';
import { getDictionaries } from './dictionaries.mjs';
import { ensurePackages, ensureTestDesktop, root } from './setup.mjs';

ensureTestDesktop();
ensurePackages();
getDictionaries();
await buildIfStale();
const runner = ['node_modules/vite-node/vite-node.mjs', '--config', 'vitest.config.ts'];
const words = [...runner, 'src/testing/bench/bench.ts', ...process.argv.slice(2)];
process.exitCode =
  spawnSync(process.execPath, words, { cwd: root, stdio: 'inherit', env: { ...process.env, NODE_ENV: 'production' } })
    .status ?? 1;
