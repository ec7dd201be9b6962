// A reporter that notes which tests could not run here, for `npm test` to name them at its end.
import { appendFileSync, mkdirSync, readFileSync, rmSync } from 'node:fs';
import { dirname, join, relative } from 'node:path';

const root = join(import.meta.dirname, '..');
const list = join(root, 'build', 'left-out-tests.txt');

export default class LeftOutTestsReporter {
  onTestRunEnd(modules) {
    // Where a file fails, the tests after the failure count as skipped too.
    const names = modules
      .filter((module) => module.state() !== 'failed')
      .flatMap((module) => [...module.children.allTests('skipped')])
      .map((test) => `${relative(root, test.module.moduleId)}: ${test.fullName}\n`);
    mkdirSync(dirname(list), { recursive: true });
    appendFileSync(list, names.join(''));
  }
}

export const forgetLeftOutTests = () => rmSync(list, { force: true });

export const leftOutTests = () => [...new Set(readFileSync(list, 'utf8').split('\n').filter(Boolean))];
