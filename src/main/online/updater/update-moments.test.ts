// When an update installs or is told of without the person having asked.
import assert from 'node:assert/strict';
import { existsSync } from 'node:fs';
import { join } from 'node:path';
import { test } from 'vitest';
import { startUpdater } from '../../../testing/fixtures/played-updater';
import { parseUpdateTestOverrides } from './test-overrides';

/**
 * Plays the updater through spans of simulated time and looks at the steps it took and the notices
 * it showed. `world` holds the conditions a test may change while the updater runs: idle time,
 * sound, unfinished work, disk space, installation errors. Time passes through
 * `timers.advanceAsync`, so an empty `steps` after a span means that nothing was begun in it. A
 * further `startUpdater` with the same `home` stands for the next run of the application, with
 * what the earlier one saved. The last test checks the parsing of the environment overrides alone.
 */
const MINUTE = 60_000;
const DAY = 24 * 60 * MINUTE;

test('an unused computer installs by itself, once nothing would be disturbed, and brings the window back', async () => {
  const { world, steps, timers, makeReady, home } = startUpdater();
  await makeReady();
  await timers.advanceAsync(20 * MINUTE); // somebody works
  // An hour without input is not enough while sound plays, nor, further down, while something
  // holds the unloading of the page. Each hindrance gets a span of its own, so a lost condition
  // shows up as an early step.
  Object.assign(world.quiet, { idleSeconds: 3_600, isAudible: true });
  await timers.advanceAsync(20 * MINUTE);
  Object.assign(world.quiet, { isAudible: false, holdsUnload: true });
  await timers.advanceAsync(6 * MINUTE);
  assert.deepEqual(steps, []);
  world.quiet.holdsUnload = false;
  world.window = 'minimized';
  await timers.advanceAsync(6 * MINUTE);
  assert.match(steps.join(), /start .*Halvana-0\.6\.0\.AppImage/);

  // The new version starts on the same `home` and at the hour the old run had reached, so it finds
  // what that run left about the window.
  const next = startUpdater({ version: '0.6.0', userData: home, startMs: timers.monotonicMs() });
  assert.equal(next.service.startState(), 'minimized');
  await next.timers.advanceAsync(5_000);
  assert.deepEqual(
    next.notices.map(({ title }) => title),
    ['Halvana updated'],
  );
  // How the window stood is handed to one start. Without that, later starts would also open
  // minimized.
  assert.equal(startUpdater({ version: '0.6.0', userData: home }).service.startState(), null);
});

test('a version that failed to install by itself is left to the person', async () => {
  const { service, world, steps, timers, makeReady, until, home } = startUpdater();
  await makeReady();
  world.quiet.idleSeconds = 3_600;
  world.installError = new Error('no');
  await timers.advanceAsync(6 * MINUTE);
  // The trailing `restart` belongs to an installation nobody asked for. When the person asks and
  // it fails, the steps end at `abort`.
  assert.deepEqual(steps, ['begin', 'prepare', 'abort', 'restart']);
  assert.equal(service.status().state, 'error');

  // The new run has a fresh `world` without the error, so half an hour with no steps can come only
  // from the failure remembered in `home`.
  const again = startUpdater({ userData: home });
  again.world.quiet.idleSeconds = 3_600;
  await again.makeReady();
  await again.timers.advanceAsync(30 * MINUTE);
  assert.deepEqual(again.steps, []);
  await again.service.install();
  assert.equal(again.steps.at(-1), 'start /apps/Halvana-0.6.0.AppImage');
  // An installation the person asked for leaves no relaunch file, as there is no unseen return to
  // prepare.
  assert.equal(existsSync(join(home, 'update-relaunch.json')), false);
  await until('error');
});

test('on a full disk an update stops nothing, whoever asks for it', async () => {
  const { service, world, steps, timers, makeReady } = startUpdater();
  await makeReady();
  // Copies the other quiet conditions, since assigning a bare object would drop them.
  Object.assign(world, { isDiskFull: true, quiet: { ...world.quiet, idleSeconds: 3_600 } });
  await timers.advanceAsync(6 * MINUTE);
  assert.equal(service.status().errorCode, 'disk-full');
  // The failure has moved the stage to an error, so the update must be made ready again before the
  // person's own request can be tried.
  await makeReady();
  await assert.rejects(service.install(), /disk space/);
  assert.deepEqual(steps, []);
});

test('the dashboard asks the person, or waits for quiet and counts down; a person who stops that is asked from then on', async () => {
  const { service, world, steps, timers, offer, until } = startUpdater({ updates: { auto: false } });
  assert.equal((await service.remoteUpdate({})).state, 'up_to_date');
  offer('0.6.0');
  const answer = await service.remoteUpdate({ install: 'when_idle' });
  assert.deepEqual([answer.state, answer.version, answer.install], ['downloading', '0.6.0', 'when_idle']);
  assert.equal(service.appStatus().install, 'when_idle');
  await until('downloaded');
  assert.equal(service.installOnQuit(), null); // the person wants no updates by themselves
  const countdown = () => service.status().remoteRequest?.countdownUntil ?? null;
  assert.equal(countdown(), null);
  world.quiet.idleSeconds = 600;
  // Ten idle minutes and one look half a minute later start the countdown, and the same look with
  // zero idle seconds takes it back without a step.
  await timers.advanceAsync(MINUTE / 2);
  assert.notEqual(countdown(), null);
  world.quiet.idleSeconds = 0; // somebody is back
  await timers.advanceAsync(MINUTE / 2);
  assert.deepEqual([countdown(), steps], [null, []]);
  world.quiet.idleSeconds = 600;
  await timers.advanceAsync(MINUTE / 2);
  assert.equal((await service.remoteRespond('cancel')).remoteRequest, null);
  await timers.advanceAsync(10 * MINUTE);
  // After the cancel even `when_idle` is answered with `ask`, though the computer is still idle.
  assert.equal((await service.remoteUpdate({ install: 'when_idle' })).install, 'ask');
  assert.equal(service.status().remoteRequest?.install, 'ask');
  service.remoteRespond('install');
  // Advancing by nothing lets the pending promises run, as the answer above was not awaited.
  await timers.advanceAsync(0);
  assert.equal(steps.at(-1), 'start /apps/Halvana-0.6.0.AppImage');
});

test('a ready update is told of once, after quiet and privacy have ended, and again a day after "later"', async () => {
  const { service, notices, timers, makeReady, update, setPrivacy, home } = startUpdater({ updates: { auto: true } });
  const titles = () => notices.map(({ title }) => title);
  update({ doNotDisturb: { enabled: true } });
  await makeReady();
  // The version counts as told although no notice has appeared, because it is noted before the
  // quiet hours are looked at.
  assert.deepEqual([titles(), service.status().notifiedVersion], [[], '0.6.0']);
  setPrivacy('hold');
  update({ doNotDisturb: { enabled: false } });
  await timers.advanceAsync(MINUTE);
  assert.deepEqual(titles(), []);
  setPrivacy(null);
  assert.deepEqual(titles(), ['Update ready to install']);
  // Button 1 is "later" and button 0 restarts. The reminder is due 24 hours on, which is exactly
  // the `DAY` advanced below.
  notices[0]?.handlers.onButton?.(1);
  assert.notEqual(service.status().snoozedUntil, null);
  await timers.advanceAsync(DAY);
  assert.deepEqual(titles(), ['Update ready to install', 'Reminder: update ready to install']);

  const next = startUpdater({ userData: home });
  await next.makeReady();
  assert.equal(next.notices.length, 0);
});

test('an end-to-end test may say how long nobody was there, and shorten the waits', () => {
  const warnings: string[] = [];
  // Blanks around a number are dropped and zero is a valid idle time. 99 is one below the lowest
  // poll wait, so it is left undefined with a warning while the other two values stand.
  const env = { HV_TEST_IDLE_S: ' 0 ', HV_TEST_AUTO_INSTALL_POLL_MS: '99', HV_TEST_UPDATE_JITTER_MS: '600000' };
  assert.deepEqual(
    parseUpdateTestOverrides(env, (message) => warnings.push(message)),
    { idleSeconds: 0, idlePollMs: undefined, maxSpreadMs: 600_000 },
  );
  assert.deepEqual(warnings, ['HV_TEST_AUTO_INSTALL_POLL_MS harus bilangan bulat 100..600000; diabaikan']);
});
