// Whatever has happened to the host's notes or to the browser's record of the shell app, the next start works.
import assert from 'node:assert/strict';
import { mkdirSync, readFileSync, rmSync, statSync, symlinkSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { afterAll, beforeAll, test } from 'vitest';
import { type RealDesk, startRealDesk } from '../../testing/host-contract/real-desk';

let desk: RealDesk;
let folder = '';
const inFolder = (path: string) => join(folder, path);

/** A whole run: what the site's script answers. */
async function visit(code: string) {
  const { host, end } = await desk.start(folder);
  try {
    assert.equal(await host.app.requestInstanceLock(() => false), 'taken');
    const { page } = host.createView({ partition: 'persist:svc-a' });
    await page.load(desk.sites.first);
    return await page.mainFrame?.run(code);
  } finally {
    await end();
  }
}

beforeAll(async () => {
  desk = await startRealDesk();
  folder = join(desk.appFolder, 'user-data');
  mkdirSync(folder, { mode: 0o755 });
  await visit(`document.cookie = 'sid=1; max-age=9999'; localStorage.mark = 'kept'`);
});
afterAll(() => desk?.stop());

test('nobody else can look into the user-data folder', () => assert.equal(statSync(folder).mode & 0o777, 0o700));

const damages: Record<string, () => void> = {
  'damaged notes'() {
    writeFileSync(inFolder('browser/shell-app'), '');
    const versionNote = inFolder('browser/browser-version.json');
    writeFileSync(versionNote, readFileSync(versionNote, 'utf8').replace(/"version":"\d+/, '"version":"1'));
    mkdirSync(inFolder('instance.json'));
  },
  'a note of another app'() {
    const note = inFolder('browser/shell-app');
    writeFileSync(note, readFileSync(note, 'utf8').replace(/[a-z0-9]{56}/, 'a'.repeat(56)));
  },
  'the lock of a browser that ran on another computer': () =>
    symlinkSync('old-laptop-1', inFolder('browser/SingletonLock')),
  'a browser that has lost its record': () => rmSync(inFolder('browser/Default/Sync Data'), { recursive: true }),
};
for (const [name, damage] of Object.entries(damages)) {
  test(`starts with ${name}, and keeps the sign-ins`, async () => {
    damage();
    assert.deepEqual(await visit('[document.cookie, localStorage.mark]'), ['sid=1', 'kept']);
    assert.deepEqual(desk.errors, []);
  });
}
