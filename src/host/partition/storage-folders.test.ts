import { cpSync, mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { createStorageFolders, resolveBrowserFolder } from './storage-folders';

const ORIGIN = 'https://app.invalid';
const SERVICE = 'persist:service';

function setUp() {
  const folder = mkdtempSync(join(tmpdir(), 'hv-partitions-'));
  onTestFinished(() => rmSync(folder, { recursive: true }));
  const computer = (name: string) => {
    const userDataFolder = join(folder, name);
    const profileFolder = join(userDataFolder, 'browser/Default');
    const folders = createStorageFolders({ userDataFolder });
    folders.place({ origin: ORIGIN, profileFolder });
    return {
      userDataFolder,
      open: () => folders.open(SERVICE),
      ours: join(folders.pathOf(SERVICE)!, 'Cookies'),
      browsers: join(profileFolder, resolveBrowserFolder(ORIGIN, 'service'), 'Cookies'),
    };
  };
  return { first: computer('first'), second: computer('second') };
}

test('sign-ins survive when the folder is copied by something that follows links', () => {
  const { first, second } = setUp();
  first.open();
  writeFileSync(first.browsers, 'signed in');
  cpSync(first.userDataFolder, second.userDataFolder, { recursive: true, dereference: true });
  second.open();
  expect(readFileSync(second.ours, 'utf8')).toBe('signed in');
  writeFileSync(second.browsers, 'signed in anew');
  expect([first, second].map(({ ours }) => readFileSync(ours, 'utf8'))).toEqual(['signed in', 'signed in anew']);
});

test('what the browser kept without a link moves to its place', () => {
  const { first } = setUp();
  mkdirSync(join(first.browsers, '..'), { recursive: true });
  writeFileSync(first.browsers, 'signed in');
  first.open();
  expect(readFileSync(first.ours, 'utf8')).toBe('signed in');
});
