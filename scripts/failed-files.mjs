// A reporter that leaves the names of the failed test files for `npm test`, which gives browser tests a second try.
import { mkdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { dirname, join, relative } from 'node:path';

const root = join(import.meta.dirname, '..');
const list = join(root, 'build', 'failed-test-files.json');

export default class FailedFilesReporter {
  onTestRunEnd(modules, strayErrors) {
    const failed = modules.filter((module) => module.state() === 'failed').map((module) => module.moduleId);
    const files = [...failed, ...strayErrors.map((error) => error.VITEST_TEST_PATH)];
    // An error that belongs to no file cannot be tried again.
    const names = files.every(Boolean) ? [...new Set(files)].map((file) => relative(root, file)) : [];
    mkdirSync(dirname(list), { recursive: true });
    writeFileSync(list, JSON.stringify(names));
  }
}

export const forgetFailedFiles = () => rmSync(list, { force: true });

/** Empty also when the run never came to its end. */
export function failedFiles() {
  try {
    return JSON.parse(readFileSync(list, 'utf8'));
  } catch {
    return [];
  }
}
