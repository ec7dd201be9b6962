// Updates for which the vendor, the dashboard or nobody asks, with real releases.
import { execFileSync } from 'node:child_process';
import { existsSync, mkdtempSync, readFileSync, renameSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';
import { afterAll, beforeAll, expect, onTestFinished, test } from 'vitest';
import { imageName, prepareReleasedApplication, startVendor, type Vendor } from '../desk/released-application';

/**
 * Fifteen minutes for each test, since a test here waits for real downloads, restarts and, in one
 * case, more than a minute of absence.
 */
const LIMIT = { timeout: 900_000 };

let vendor: Vendor;
// All tests share this one vendor and its feed, and they run in order. What a test releases stays
// for those after it: the beta test adds 0.6.1-beta.1 and the last one 0.7.0, so the tests that
// expect 0.6.0 have to come earlier.
beforeAll(async () => {
  vendor = await startVendor();
  await vendor.release('0.6.0');
}, 600_000);
afterAll(() => vendor?.stop());

async function prepare(environment?: NodeJS.ProcessEnv) {
  const app = await prepareReleasedApplication(vendor, environment);
  onTestFinished(app.stop);
  return app;
}

/** The desktop tells after a minute that nobody is there. */
const ABSENT_MS = 70_000;

/** A release believes no test variable, but its clock is the computer's: `passHour` moves on the one that it sees. */
function makeClock() {
  // The module reads its own clock at each `Date.now()` and looks whether the file `later` exists.
  // So the jump needs no message to the running process. `new Date()` without arguments and timers
  // do not go through `Date.now` and keep the real time.
  const folder = mkdtempSync(join(tmpdir(), 'halvana-clock-'));
  onTestFinished(() => rmSync(folder, { recursive: true }));
  const [code, mark] = [join(folder, 'clock.mjs'), join(folder, 'later')];
  writeFileSync(
    code,
    `import { existsSync } from 'node:fs';
    const { now } = Date;
    Date.now = () => now() + (existsSync(${JSON.stringify(mark)}) ? 3_600_000 : 0);`,
  );
  // Node loads the module before the program itself, so the environment has to be given when the
  // application is prepared, not later.
  return {
    environment: { NODE_OPTIONS: `--import=${code}` },
    /** From the moment on at which the application knows that nobody is there. */
    async passHour() {
      // Ten seconds more than the minute after which the desktop tells it. The clock moves only
      // then, so the hour is added to an absence that is already known.
      await sleep(ABSENT_MS);
      writeFileSync(mark, '');
    },
  };
}

test('the server announces a release, the dashboard asks for it, and the person agrees', LIMIT, async () => {
  const offer = join(vendor.feed, 'latest.json');
  // Without an offer the application settles at `idle`. The file returns only after that has been
  // checked, so `available` below cannot come from a look at the start.
  renameSync(offer, `${offer}.later`);
  const app = await prepare();
  await app.start();
  // With automatic updates on, the application would go on to download by itself, and there would
  // be nothing left for the dashboard to ask for.
  await app.ask('settings:update', { updates: { auto: false } });
  await app.signIn();
  const { server } = vendor;
  await server.link();
  expect(await app.status()).toMatchObject({ state: 'idle' });
  renameSync(`${offer}.later`, offer);
  // The test asks for no check here: the state has to change by itself within 30 seconds.
  await expect.poll(app.status, { timeout: 30_000 }).toMatchObject({ state: 'available', version: '0.6.0' });

  await app.ask('account:setWebControl', true);
  // The command is answered while the download still runs. `ask` leaves the restart to the person,
  // hence the text and the click below.
  expect(await server.command('app.update', { origin: 'web', payload: { install: 'ask' } })).toMatchObject({
    result: { state: 'downloading', version: '0.6.0', install: 'ask' },
  });
  await app.ui.getByText('The dashboard requested an update to 0.6.0').waitFor({ timeout: 60_000 });
  await app.ui.getByRole('button', { name: 'Restart now' }).click();
  expect(await app.arrive()).toBe('0.6.0');
});

test('an update installs itself once nobody is there, and the window comes back as it was', LIMIT, async () => {
  const clock = makeClock();
  const app = await prepare(clock.environment);
  const xdotool = (...words: string[]) =>
    execFileSync('xdotool', words, { env: app.desktop.environment, encoding: 'utf8' }).trim();
  // xdotool ends with an error when no window matches, and `execFileSync` then throws. An empty
  // text therefore means that no window is visible, and otherwise there is one window id on each
  // line.
  const shown = () => {
    try {
      return xdotool('search', '--onlyvisible', '--name', 'Halvana');
    } catch {
      return ''; // it found none
    }
  };
  await app.start();
  await app.signIn();
  await app.download();
  for (const window of shown().split('\n')) xdotool('windowminimize', window);
  await expect.poll(shown).toBe('');
  await clock.passHour();
  // Ten minutes, because nobody clicks: the application chooses the moment itself once it sees the
  // hour that has passed.
  expect(await app.arrive(600_000)).toBe('0.6.0');
  expect(shown()).toBe('');
});

test('a version that is no longer served leads to the newer one', LIMIT, async () => {
  const app = await prepare();
  await app.start();
  await app.ask('settings:update', { updates: { auto: false } });
  await app.signIn();
  // The feed is shared, so the file goes when the test ends. Otherwise 0.5.6 would be refused in
  // the next test too.
  const least = join(vendor.feed, 'least-version'); // as `--least` writes it
  writeFileSync(least, '0.6.0');
  onTestFinished(() => rmSync(least));
  await app.ui.getByRole('heading', { name: 'Update required' }).waitFor({ timeout: 60_000 });
  await app.ui.getByRole('button', { name: 'Install & restart' }).click({ timeout: 60_000 });
  expect(await app.arrive()).toBe('0.6.0');
  await app.ui.getByText('Halvana updated to 0.6.0').waitFor();
});

test('a beta reaches its share of those who joined, and nobody else', LIMIT, async () => {
  await vendor.release('0.6.1-beta.1', '--rollout', '50');
  const app = await prepare();
  // The last eight digits decide about the share. 80000000 is exactly half of what 32 bits can
  // count and stays outside 50 percent; 7fffffff is one less and falls inside.
  const joinShare = (end: string) =>
    writeFileSync(join(app.userData, 'update-staging-id'), `00000000-0000-4000-8000-0000${end}`);
  await app.start();
  joinShare('80000000');
  await app.ask('settings:update', { updates: { auto: false } });
  await app.ask('updates:check');
  expect(await app.status()).toMatchObject({ state: 'available', version: '0.6.0', channel: 'latest' });
  await app.ask('settings:update', { updates: { beta: true } });
  // Joining the beta makes the application look again without `updates:check`. Outside the share
  // it gets nothing, not even the 0.6.0 of the other channel.
  await expect.poll(app.status).toMatchObject({ state: 'not-available', channel: 'beta' });
  joinShare('7fffffff');
  await app.ask('updates:check');
  await app.ask('updates:install'); // which downloads it first
  await expect.poll(app.status, { timeout: 60_000 }).toMatchObject({ state: 'downloaded', version: '0.6.1-beta.1' });
  // The application leaves while it answers, so the call is not awaited and its failure is
  // swallowed.
  void app.ask('updates:install').catch(() => {});
  expect(await app.arrive()).toBe('0.6.1-beta.1');
});

test('after a theft a new key signs, and nobody believes the old one', LIMIT, async () => {
  const app = await prepare();
  await app.start();
  await app.ask('settings:update', { updates: { auto: false } });
  const { feed, keyFile, makeKeys, release } = vendor;
  // This has to be read before the release below writes a new offer.
  const stolen = readFileSync(join(feed, 'latest.json')); // signed with the key that is stolen now
  // Moving the key away leaves no active one, so `makeKeys` has to make another; the line after it
  // proves that it did.
  renameSync(keyFile('active'), keyFile('stolen'));
  await makeKeys();
  expect(existsSync(keyFile('active'))).toBe(true);
  await release('0.7.0', '--revoke', keyFile('stolen'));
  await app.ask('updates:check');
  expect(await app.status()).toMatchObject({ state: 'available', version: '0.7.0' });
  writeFileSync(join(feed, 'latest.json'), stolen);
  await app.ask('updates:check');
  // The old offer is refused for its key. The application learned of the revocation from merely
  // checking 0.7.0, which it never installed.
  expect(await app.status()).toMatchObject({ rejected: { reason: 'revoked_key' } });
  expect(app.images()).toEqual([imageName('0.5.6')]);
});
