import assert from 'node:assert/strict';
import { mkdtempSync, readFileSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { describe, test } from 'vitest';
import { DEFAULT_SETTINGS, type Settings, type SettingsPatch } from '../../../shared/app/settings';
import { nullLogger } from '../logging/logger';
import { createSettingsService } from './settings-service';

function setup(file?: string) {
  const path = join(mkdtempSync(join(tmpdir(), 'settings-')), 'settings.json');
  if (file !== undefined) writeFileSync(path, file);
  const errors: string[] = [];
  const log = { ...nullLogger, error: (message: string) => errors.push(message) };
  const settings = createSettingsService({ path, log });
  const onDisk = () => JSON.parse(readFileSync(path, 'utf8')) as Settings;
  return { settings, errors, onDisk };
}

test('a change reaches the listeners and the disk, and nobody can alter the record', () => {
  const { settings, onDisk } = setup();
  const previous = settings.get();
  const heard: Array<[Settings, Settings]> = [];
  settings.onChange((...records) => heard.push(records));
  const next = settings.update({ spellcheck: { languages: ['de'] } });
  assert.deepEqual(next.spellcheck, { enabled: true, languages: ['de'] });
  assert.deepEqual(heard, [[next, previous]]);
  assert.throws(() => next.spellcheck.languages.push('fr'), TypeError);
  settings.flush();
  assert.deepEqual(onDisk(), next);
});

test('what changes nothing answers the same record and tells nobody', () => {
  const { settings } = setup();
  const before = settings.get();
  settings.onChange(() => assert.fail('a listener was called'));
  const withUnknownField = { theme: 'dark', fromTheFuture: 1 } as SettingsPatch;
  for (const patch of [{}, { theme: 'dark' }, { network: { defaultProfileId: undefined } }, withUnknownField]) {
    assert.equal(settings.update(patch as SettingsPatch), before);
  }
  assert.throws(() => settings.update({ ai: { sendPerMinute: 0 } }));
  assert.equal(settings.get(), before);
});

test('a listener may fail, and may change the settings itself', () => {
  const { settings, errors } = setup();
  const heard: string[] = [];
  settings.onChange(() => {
    throw new Error('broken');
  });
  settings.onChange((next) => {
    if (next.theme === 'light') settings.update({ theme: 'system' });
  });
  settings.onChange((next, previous) => heard.push(`${previous.theme} > ${next.theme}`));
  assert.equal(settings.update({ theme: 'light' }).theme, 'system');
  assert.deepEqual(heard, ['light > system', 'dark > system']);
  assert.equal(errors.length, 2);
});

describe('a damaged file', () => {
  const cases: Array<[string, unknown, SettingsPatch]> = [
    [
      'keeps the valid fields, also inside a damaged part',
      { theme: 'blue', language: 'en', notifications: { enabled: false, sound: 'loud' }, calls: { fullscreen: false } },
      { language: 'en', notifications: { enabled: false }, calls: { fullscreen: false } },
    ],
    ['that is a list gives the defaults', [1], {}],
  ];
  for (const [name, file, kept] of cases) {
    test(name, () => {
      const { settings, onDisk } = setup(JSON.stringify(file));
      const expected = setup().settings.update(kept);
      assert.equal(settings.loadProblem(), 'repaired');
      assert.deepEqual(settings.get(), expected);
      settings.flush();
      assert.deepEqual(onDisk(), expected);
    });
  }

  test('that is not JSON gives the defaults', () => {
    const { settings } = setup('{"theme":');
    assert.equal(settings.loadProblem(), 'corrupt');
    assert.deepEqual(settings.get(), DEFAULT_SETTINGS);
  });
});
