import { execFileSync } from 'node:child_process';
import { expect, test } from 'vitest';
import { allowAllLetters } from './file-name-letters';

test.skipIf(process.platform !== 'linux').each([
  ['no language', {}],
  ['one that is not installed', { LANG: 'xx_XX.UTF-8' }],
  ['a part of it that is not installed', { LANG: 'C.UTF-8', LC_ALL: 'xx_XX.UTF-8' }],
])('with %s programs can name every file', (_, given) => {
  const env = allowAllLetters({ PATH: process.env['PATH'], ...given });
  // Also tells of what is not installed.
  expect(execFileSync('sh', ['-c', 'locale charmap 2>&1'], { env, encoding: 'utf8' })).toBe('UTF-8\n');
});

test('a language that is installed stays', () => {
  const environment = { PATH: process.env['PATH'], LANG: 'C.UTF-8' };
  expect(allowAllLetters(environment)).toBe(environment);
});
