// The updater as a whole, over a feed and an image that are played.
import assert from 'node:assert/strict';
import { test } from 'vitest';
import { active, backup, startUpdater } from '../../../testing/fixtures/played-updater';
import { newSigningKey, publicKeyOf } from './release/sign-release';
import { detectDisabledReason } from './release-facts';

// Runs the updater from finding a release to starting the new image, and through the ways this can
// stop: refusal, a full disk, a failed trial, a failed installation, a system going down. `offer`
// puts a release into the played feed, `until` waits for a state, and `makeReady` brings an update
// to the point where it can be installed. `steps` records what was done to the application and
// which refusals were reported, so its order is part of what is tested. The last test covers the
// conditions under which updates are possible at all.
test('a release is found, downloaded and installed when the person asks, and the new version knows the old one', async () => {
  const { service, steps, timers, offer, until, home } = startUpdater();
  offer('0.6.0');
  await timers.advanceAsync(30_000);
  await until('downloaded');
  await service.install();
  assert.deepEqual(steps, [
    'begin',
    'prepare',
    'install 0.6.0',
    'moved to /apps/Halvana-0.6.0.AppImage',
    'start /apps/Halvana-0.6.0.AppImage',
  ]);
  assert.equal(service.installOnQuit(), null); // not a second time
  // The first run saved 0.5.6 as the last version run in `home`. 0.6.0 finds it there and, being
  // newer, reports it.
  assert.equal(startUpdater({ version: '0.6.0', userData: home }).service.status().justUpdatedFrom, '0.5.6');
});

test('with automatic updates off the person downloads, and a required version comes all the same', async () => {
  const { service, offer, until } = startUpdater({ updates: { auto: false } });
  offer('0.6.0');
  assert.equal((await service.check()).state, 'available');
  // 0.6.0 is still below the required 0.7.0, yet it is downloaded as the best on offer, even with
  // automatic updates off.
  service.requireVersion('0.7.0');
  await until('downloaded');
  assert.deepEqual([service.status().mandatory, service.status().requiredVersion], [true, '0.7.0']);
  offer('0.7.0');
  // The requirement is the same as before, but repeating it makes the updater look again, and now
  // the feed has 0.7.0.
  service.requireVersion('0.7.0');
  // Waiting for `downloaded` alone would end at once, as 0.6.0 is already in that state. So the
  // version is polled first, for about half a second of real time at least before giving up.
  for (let tries = 0; tries < 100 && service.status().version !== '0.7.0'; tries++) {
    await new Promise((done) => setTimeout(done, 5));
  }
  await until('downloaded');
  assert.equal(service.status().version, '0.7.0');
});

test('a quit installs what is ready, but not while the computer goes down', async () => {
  const { service, world, steps, makeReady } = startUpdater();
  await makeReady();
  const installing = service.install();
  // Yields until the installation has reached `prepare`, so that the shutdown falls into the
  // middle of it.
  while (!steps.includes('prepare')) await Promise.resolve();
  world.isSystemEnding = true;
  await installing;
  // Neither an installation nor an abort follows, and the update remains ready for a later quit.
  assert.deepEqual(steps, ['begin', 'prepare']);
  assert.equal(service.installOnQuit(), null);
  world.isSystemEnding = false;
  assert.equal(service.installOnQuit(), '/apps/Halvana-0.6.0.AppImage');
});

test('a check that is answered during an installation leaves it alone', async () => {
  const { service, world, makeReady, offer } = startUpdater();
  await makeReady();
  offer('0.7.0');
  let answer = () => {};
  // Holds back the feed's answer, so the check begun by `requireVersion` is still open while the
  // installation runs.
  world.feedAnswers = new Promise((done) => {
    answer = done;
  });
  service.requireVersion('0.7.0');
  await service.install();
  answer();
  await service.check(); // joins the one under way
  // An installation under way is shown as `downloaded`. Had the late answer been taken up, 0.7.0
  // would stand here.
  assert.deepEqual([service.status().state, service.status().version], ['downloaded', '0.6.0']);
});

test('unfinished work keeps the update waiting, and a failed installation lets the application run on', async () => {
  const { service, world, steps, makeReady } = startUpdater();
  await makeReady();
  // Without confirmation the installation ends quietly, before its first step and without an
  // error.
  world.isConfirmed = false;
  await service.install();
  assert.deepEqual(steps, []);
  world.isConfirmed = true;
  world.installError = Object.assign(new Error('no'), { code: 'EACCES' });
  const reason = { code: 'update_failed', message: /can't write to its own folder/ };
  await assert.rejects(service.install(), reason); // told where the person clicked
  assert.deepEqual(steps, ['begin', 'prepare', 'abort']);
  assert.deepEqual([service.status().state, service.status().errorCode], ['error', 'permission']);

  // The failure replaced the ready stage, so the update is prepared afresh to see that an answer
  // to a remote request fails in the same way.
  await makeReady();
  await service.remoteUpdate({ install: 'ask' });
  await assert.rejects(service.remoteRespond('install'), reason);
});

test('a version that finds no room to unpack is not installed', async () => {
  const { service, world, offer, until } = startUpdater();
  // The error carries no code, so the full disk has to be recognised from the text of the message.
  world.unpackError = new Error('Command failed: tar: bin/node: Cannot write: No space left on device');
  offer('0.6.0');
  await service.check();
  await until('error');
  assert.equal(service.status().errorCode, 'disk-full');
  assert.equal(service.installOnQuit(), null);
});

test('a release that cannot start here is told and not tried again, until the person asks or the next one comes', async () => {
  const { service, world, steps, offer, until, home, timers } = startUpdater();
  world.trialFailure = "version `GLIBC_2.99' not found";
  offer('0.6.0');
  await timers.advanceAsync(30_000);
  await until('error');
  assert.match(service.status().error ?? '', /^Update 0\.6\.0 can't start on this computer\. You keep this version/);
  assert.equal(service.installOnQuit(), null);

  // This run has its own `world`, in which the trial would succeed. The error therefore comes from
  // the refusal remembered in `home`, and an explicit check sets it aside.
  const next = startUpdater({ userData: home, startMs: 3_600_000 });
  next.offer('0.6.0');
  await next.timers.advanceAsync(30_000);
  await next.until('error'); // although it would start now
  assert.equal(next.service.status().rejected?.reason, 'cannot_start');
  await next.service.check();
  await next.until('downloaded');

  world.contents = 'a better image';
  world.trialFailure = null;
  // The new contents are passed along so that the release describes the image the played download
  // delivers.
  offer('0.6.1', {}, active, world.contents);
  // Two hours are enough for the updater to look again by itself and find the next version.
  await timers.advanceAsync(2 * 3_600_000);
  await until('downloaded');
  assert.deepEqual(steps, ['rejected cannot_start']);
});

test('a refused release is told in the person’s language, reported once, and its file never installed', async () => {
  const { service, world, steps, offer, until, update } = startUpdater();
  // Signed with a key the application does not know. The second check meets the same refusal and
  // must not report it again.
  offer('0.6.0', {}, newSigningKey());
  await service.check();
  await service.check();
  assert.match(service.status().error ?? '', /^Update 0\.6\.0 was rejected/);
  // The message is built anew from the stored refusal, so it changes language without another
  // check.
  update({ language: 'id' });
  assert.match(service.status().error ?? '', /^Pembaruan 0\.6\.0 ditolak/);
  // The release is properly signed this time but still describes the usual image, so the
  // downloaded contents do not match it.
  world.contents = 'another image';
  offer('0.6.0');
  await service.check();
  await until('error');
  assert.deepEqual(steps, ['rejected unknown_key', 'rejected mismatch']);
  assert.equal(service.installOnQuit(), null);
});

test('a release for some comes to those alone, and the backup key’s revocations are kept', async () => {
  const { service, offer } = startUpdater();
  // The rollout leaves this installation out, but the revocation in the same release must count
  // all the same: the next release, signed with the revoked key, is refused.
  offer('0.6.0', { rollout_max_pct: 50, revoke_kids: [publicKeyOf(active, 'active').kid] }, backup);
  assert.equal((await service.check()).state, 'not-available');
  offer('0.6.0');
  assert.equal((await service.check()).rejected?.reason, 'revoked_key');
});

test('only an image that can replace itself is updated', () => {
  const release = { feedUrl: 'https://halvana.example/desktop/', keys: [] };
  const env = { APPIMAGE: '/apps/Halvana.AppImage', APPDIR: '/cache/0.5.6' };
  const image = { isPackaged: true, platform: 'linux', appFolder: '/cache/0.5.6', env, release };
  // Each case gives the changes to a working image, whether its place is writable, and the
  // expected reason; null means that updates are possible.
  const cases: Array<[object, boolean, string | null]> = [
    [{}, true, null],
    [{ isPackaged: false }, true, 'dev'],
    [{ platform: 'win32' }, true, 'unsupported'],
    [{ env: {} }, true, 'linux-package'],
    [{ appFolder: '/opt/halvana' }, true, 'linux-package'],
    [{}, false, 'appimage-readonly'],
    [{ release: null }, true, 'no-config'],
  ];
  for (const [changes, isWritable, reason] of cases) {
    assert.equal(
      detectDisabledReason({ ...image, ...changes }, () => isWritable),
      reason,
    );
  }
});
