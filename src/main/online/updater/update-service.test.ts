// The updater as a whole, over a feed and an image that are played.
import assert from 'node:assert/strict';
import { createHash } from 'node:crypto';
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import * as v from 'valibot';
import { onTestFinished, test } from 'vitest';
import { type Settings, type SettingsPatch, SettingsSchema } from '../../../shared/app/settings';
import type { ReleaseManifest } from '../../../shared/online/release-manifest';
import { createManualTimers } from '../../../testing/fixtures/manual-timers';
import { nullLogger } from '../../base/logging/logger';
import type { UpdateEngine } from './engine/image-engine';
import { makeManifest, newSigningKey, publicKeyOf, signRelease } from './release/sign-release';
import { detectDisabledReason } from './release-facts';
import { createUpdateService } from './update-service';

const [active, backup] = [newSigningKey(), newSigningKey()];
const AT = new Date('2026-03-01T00:00:00Z');
const CONTENTS = 'the new image';

function setup({
  updates = {},
  version = '0.5.6',
  userData = '',
}: {
  updates?: object;
  version?: string;
  userData?: string;
} = {}) {
  const home = userData || mkdtempSync(join(tmpdir(), 'halvana-updater-'));
  if (!userData) onTestFinished(() => rmSync(home, { recursive: true }));
  let settings: Settings = v.parse(SettingsSchema, { language: 'en', updates });
  const listeners: Array<(next: Settings, previous: Settings) => void> = [];
  const update = (patch: SettingsPatch) => {
    const previous = settings;
    settings = { ...settings, ...patch, updates: { ...settings.updates, ...patch.updates } } as Settings;
    for (const listener of listeners) listener(settings, previous);
    return settings;
  };
  const timers = createManualTimers();
  const world = {
    feed: null as object | null,
    contents: CONTENTS,
    isConfirmed: true,
    isSystemEnding: false,
    installError: null as Error | null,
  };
  const steps: string[] = [];
  const note = (step: string) => () => void steps.push(step);
  const engine: UpdateEngine = {
    check: async () => world.feed as Record<string, unknown> | null,
    async download({ name }) {
      writeFileSync(join(home, name), world.contents);
      return join(home, name);
    },
    install({ version: next }) {
      if (world.installError) throw world.installError;
      steps.push(`install ${next}`);
      return `/apps/Halvana-${next}.AppImage`;
    },
    stagingId: () => '0a0b0c0d-0000-4000-8000-0000ffffffff',
  };
  const service = createUpdateService({
    engine,
    keys: [publicKeyOf(active, 'active'), publicKeyOf(backup, 'backup')],
    currentVersion: version,
    platform: 'linux',
    userData: home,
    settings: {
      get: () => settings,
      update,
      onChange(listener) {
        listeners.push(listener);
        return () => {};
      },
    },
    steps: {
      confirm: async () => world.isConfirmed,
      begin: note('begin'),
      prepare: async () => void steps.push('prepare'),
      abort: note('abort'),
      isSystemEnding: () => world.isSystemEnding,
      onImageMoved: (image) => void steps.push(`moved to ${image}`),
      quitAndStart: (image) => void steps.push(`start ${image}`),
      exit: note('exit'),
    },
    refreshAccount() {},
    onRejected: ({ reason }) => void steps.push(`rejected ${reason}`),
    onWindowFocused: () => () => {},
    onWake: () => () => {},
    random: () => 0.5,
    lang: () => (settings.language === 'id' ? 'id' : 'en'),
    now: () => AT.getTime(),
    timers,
    log: nullLogger,
  });
  service.start();
  const offer = (next: string, changes: Partial<ReleaseManifest> = {}, signer = active) => {
    const file = { name: `Halvana-${next}.AppImage`, size: CONTENTS.length };
    const sha512 = createHash('sha512').update(CONTENTS).digest('base64');
    world.feed = signRelease(makeManifest({ version: next, files: [{ ...file, sha512 }], at: AT, changes }), [signer]);
  };
  /** Files are checked in the background. */
  const until = async (state: string) => {
    for (let tries = 0; tries < 200 && service.status().state !== state; tries++) {
      await new Promise((done) => setTimeout(done, 5));
    }
    assert.equal(service.status().state, state);
  };
  return { service, world, steps, timers, offer, until, update, home };
}

test('a release is found, downloaded and installed when the person asks, and the new version knows the old one', async () => {
  const { service, steps, timers, offer, until, home } = setup();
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
  assert.equal(setup({ version: '0.6.0', userData: home }).service.status().justUpdatedFrom, '0.5.6');
});

test('with automatic updates off the person downloads, and a required version comes all the same', async () => {
  const { service, offer, until } = setup({ updates: { auto: false } });
  offer('0.6.0');
  assert.equal((await service.check()).state, 'available');
  service.requireVersion('0.7.0');
  await until('downloaded');
  assert.deepEqual([service.status().mandatory, service.status().requiredVersion], [true, '0.7.0']);
  offer('0.7.0');
  service.requireVersion('0.7.0');
  for (let tries = 0; tries < 100 && service.status().version !== '0.7.0'; tries++) {
    await new Promise((done) => setTimeout(done, 5));
  }
  await until('downloaded');
  assert.equal(service.status().version, '0.7.0');
});

test('a quit installs what is ready, but not while the computer goes down', async () => {
  const { service, world, offer, until } = setup();
  offer('0.6.0');
  await service.check();
  await until('downloaded');
  world.isSystemEnding = true;
  assert.equal(service.installOnQuit(), null);
  world.isSystemEnding = false;
  assert.equal(service.installOnQuit(), '/apps/Halvana-0.6.0.AppImage');
});

test('unfinished work keeps the update waiting, and a failed installation lets the application run on', async () => {
  const { service, world, steps, offer, until } = setup();
  offer('0.6.0');
  await service.check();
  await until('downloaded');
  world.isConfirmed = false;
  await service.install();
  assert.deepEqual(steps, []);
  world.isConfirmed = true;
  world.installError = Object.assign(new Error('no'), { code: 'EACCES' });
  await service.install();
  assert.deepEqual(steps, ['begin', 'prepare', 'abort']);
  assert.deepEqual([service.status().state, service.status().errorCode], ['error', 'permission']);
});

test('a refused release is told in the person’s language, reported once, and its file never installed', async () => {
  const { service, world, steps, offer, until, update } = setup();
  offer('0.6.0', {}, newSigningKey());
  await service.check();
  await service.check();
  assert.match(service.status().error ?? '', /^Update 0\.6\.0 was rejected/);
  update({ language: 'id' });
  assert.match(service.status().error ?? '', /^Pembaruan 0\.6\.0 ditolak/);
  world.contents = CONTENTS.toUpperCase();
  offer('0.6.0');
  await service.check();
  await until('error');
  assert.deepEqual(steps, ['rejected unknown_key', 'rejected mismatch']);
  assert.equal(service.installOnQuit(), null);
});

test('a release for some comes to those alone, and the backup key’s revocations are kept', async () => {
  const { service, offer } = setup();
  offer('0.6.0', { rollout_max_pct: 50, revoke_kids: [publicKeyOf(active, 'active').kid] }, backup);
  assert.equal((await service.check()).state, 'not-available');
  offer('0.6.0');
  assert.equal((await service.check()).rejected?.reason, 'revoked_key');
});

test('only an image that can replace itself is updated', () => {
  const release = { feedUrl: 'https://halvana.example/desktop/', keys: [] };
  const env = { APPIMAGE: '/apps/Halvana.AppImage', APPDIR: '/cache/0.5.6' };
  const image = { isPackaged: true, platform: 'linux', appFolder: '/cache/0.5.6', env, release };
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
