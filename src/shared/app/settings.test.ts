import assert from 'node:assert/strict';
import * as v from 'valibot';
import { test } from 'vitest';
import {
  applySettingsPatch,
  callsDefaults,
  DEFAULT_SETTINGS,
  resolveAutoSleep,
  resolveCallsSettings,
  resolveDiagnosticsSettings,
  resolveLiveViewSettingsV2,
  SettingsPatchSchema,
  SettingsSchema,
} from './settings';

test('sections that nobody has touched stay absent, and count as their defaults', () => {
  for (const section of ['liveView', 'diagnostics', 'calls']) assert.ok(!(section in DEFAULT_SETTINGS), section);
  assert.deepEqual(resolveCallsSettings(DEFAULT_SETTINGS), callsDefaults());
  assert.equal(resolveDiagnosticsSettings(DEFAULT_SETTINGS).telemetry, true);
  assert.deepEqual(resolveAutoSleep(DEFAULT_SETTINGS), { onDemand: false, minutes: 30 });
  assert.deepEqual(resolveLiveViewSettingsV2(DEFAULT_SETTINGS), {
    inputPolicy: 'shared',
    newServicePermission: 'off',
    lanDirect: true,
    compat: false,
    permissionsPromptSeen: false,
  });
});

test('the first choice in a section fills in only what must be there', () => {
  const { liveView } = applySettingsPatch(DEFAULT_SETTINGS, { liveView: { relayOnly: true } });
  assert.deepEqual(liveView, { enabled: false, allowWhileLocked: false, relayOnly: true });
});

const records: Array<[unknown, isValid: boolean]> = [
  [{ doNotDisturb: { from: '00:00', to: '23:59' } }, true],
  [{ doNotDisturb: { from: '7:00' } }, false],
  [{ doNotDisturb: { from: '24:00' } }, false],
  [{ hibernation: { afterMinutes: 4 } }, false],
  [{ lock: { autoLockMinutes: 0 } }, true],
  [{ privacyScreen: { watchlist: Array(20).fill('BTC') } }, true],
  [{ privacyScreen: { watchlist: Array(21).fill('BTC') } }, false],
  [{ privacyScreen: { watchlist: ['btc'] } }, false],
  [{ notifications: null }, false],
];
for (const [record, isValid] of records) {
  test(`${isValid ? 'accepts' : 'refuses'} ${JSON.stringify(record).slice(0, 70)}`, () => {
    assert.equal(v.is(SettingsSchema, record), isValid);
  });
}

test('a patch from the user interface fills nothing in', () => {
  const patch = { calls: { devices: { audioInput: null } }, privacyScreen: { enabled: true, shortcut: 'Ctrl+K' } };
  assert.deepEqual(v.parse(SettingsPatchSchema, patch), patch);
});

const refusedPatches: Array<[unknown, path: string, message: RegExp]> = [
  [{ webControl: { enabled: true } }, 'webControl', /./],
  [{ lock: { services: [] } }, 'lock.services', /./],
  [{ lock: { biometric: true } }, 'lock.biometric', /./],
  [{ liveView: { enabled: true } }, 'liveView.enabled', /./],
  [{ diagnostics: { telemetry: false } }, 'diagnostics.telemetry', /./],
  [JSON.parse('{"__proto__":{"theme":"light"}}'), '__proto__', /./],
  [{ ai: { sendPerMinute: 61 } }, 'ai.sendPerMinute', /./],
  [{ privacyScreen: { shortcut: 'Alt+Tab' } }, 'privacyScreen.shortcut', /^pintasan dicadangkan sistem: Alt\+Tab$/],
  [{ privacyScreen: { shortcut: 'K' } }, 'privacyScreen.shortcut', /^pintasan tidak sah \(no_modifier\)$/],
];
for (const [patch, path, message] of refusedPatches) {
  test(`the user interface may not send ${JSON.stringify(patch)}`, () => {
    const [issue, ...others] = v.safeParse(SettingsPatchSchema, patch).issues ?? [];
    assert.equal(issue && v.getDotPath(issue), path);
    assert.match(issue!.message, message);
    assert.equal(others.length, 0);
  });
}
