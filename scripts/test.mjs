// Everything that must hold before a change lands: types, borders, style, and all tests.
import './node-version.mjs';
import { spawnSync } from 'node:child_process';
import { failedFiles, forgetFailedFiles } from './failed-files.mjs';
import { forgetLeftOutTests, leftOutTests } from './left-out-tests.mjs';
import { ensurePackages, ensureTestDesktop, root } from './setup.mjs';
import { ensureTunnelProgram } from './tunnel-program.mjs';

ensureTestDesktop();
ensurePackages();
ensureTunnelProgram();

const path = `${root}/node_modules/.bin:${process.env.PATH}`;
const passes = (program, ...words) =>
  spawnSync(program, words, { cwd: root, stdio: 'inherit', env: { ...process.env, PATH: path } }).status === 0;

/** Machines are noisy. The tests of a file share one browser, so it is the file that gets a second try, by itself. */
function browserTestsPass() {
  const run = (...words) => passes('vitest', 'run', '--project', 'browser', ...words);
  forgetFailedFiles();
  if (run()) return true;
  const files = failedFiles();
  if (files.length === 0 || !run('--no-file-parallelism', ...files)) return false;
  for (const file of files) console.log(`Needed a second try, which is a fault to mend: ${file}`);
  return true;
}

const wanted = process.argv.slice(2);
const steps = {
  checks: () => passes(process.execPath, 'scripts/check.mjs'),
  ...(wanted.length > 0
    ? { tests: () => passes('vitest', 'run', ...wanted) }
    : { 'unit tests': () => passes('vitest', 'run', '--project', 'unit'), 'browser tests': browserTestsPass }),
};
forgetLeftOutTests();
for (const [name, step] of Object.entries(steps)) {
  if (step()) continue;
  console.error(`Failed: ${name}`);
  process.exit(1);
}

// All programs are there by now, so what is left out needs rights. A choice of tests leaves out what it likes.
const leftOut = wanted.length > 0 ? [] : leftOutTests();
if (leftOut.length > 0) {
  console.log('Left out, for want of the right to make a network of their own, which root usually has:');
  for (const name of leftOut) console.log(`  ${name}`);
}
