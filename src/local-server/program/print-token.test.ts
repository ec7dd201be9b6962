import { execFileSync } from 'node:child_process';
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { createAccounts } from '../account/accounts';
import { createClock } from '../frame/clock';
import { openDatabase } from '../frame/database';
import { printToken } from './print-token';

test("a stranger's address stays one word in the lines that are offered for pasting", () => {
  const folder = mkdtempSync(join(tmpdir(), 'token-'));
  onTestFinished(() => rmSync(folder, { recursive: true }));
  const emails = ['owner@localhost', "x';echo$(id);'@a"];
  const frame = { database: openDatabase(folder), clock: createClock(console.error), onError: console.error };
  for (const email of emails) createAccounts(frame).create({ email, name: 'Somebody' });
  frame.database.close();

  let lines = '';
  try {
    printToken({ folder, port: 1 });
  } catch (error) {
    lines = (error as Error).message.replace('For which account?', '');
  }
  const heard = execFileSync('sh', ['-c', `npm() { printf '%s\\n' "$4"; }${lines}`], { encoding: 'utf8' });
  expect(heard.trim().split('\n').sort()).toEqual(emails.map((email) => `--account=${email}`));
});
