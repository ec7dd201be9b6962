import assert from 'node:assert/strict';
import { test } from 'vitest';
import { applySettingsPatch, DEFAULT_SETTINGS, type Settings, type SettingsPatch } from '../../../shared/app/settings';
import { nullLogger } from '../../base/logging/logger';
import type { SettingsListener } from '../../base/settings/settings-service';
import { isSubstitute } from './substitute';
import { createSubstitutes } from './substitutes';

function setup() {
  let settings: Settings = DEFAULT_SETTINGS;
  const listeners = new Set<SettingsListener>();
  const toHub: object[] = [];
  const substitutes = createSubstitutes({
    settings: {
      get: () => settings,
      onChange(listener) {
        listeners.add(listener);
        return () => listeners.delete(listener);
      },
    },
    sendToHub: (frame) => toHub.push(frame),
    lang: () => 'en',
    log: nullLogger,
  });
  return {
    ...substitutes,
    substitutes,
    toHub,
    change(patch: SettingsPatch) {
      const previous = settings;
      settings = applySettingsPatch(previous, patch);
      for (const listener of listeners) listener(settings, previous);
    },
  };
}

test('a substitute is told from a real service, which may look the same', () => {
  const { substitutes } = setup();
  for (const [name, substitute] of Object.entries(substitutes)) assert.ok(isSubstitute(substitute), name);
  assert.deepEqual([{ ...substitutes.team }, null, undefined, 'team'].map(isSubstitute), [false, false, false, false]);
});

test('what is not there says so, and never pretends that something was done', async () => {
  const { liveView, team, chat, sendGuard, calls, hub } = setup();
  const unavailable = { ok: false, reason: 'unavailable' };
  assert.deepEqual(await liveView.setEnabled(true), unavailable);
  assert.deepEqual(await liveView.setEnabled(false), { ok: true }); // it is off
  assert.deepEqual(await team.setMemberPin(), unavailable);
  assert.deepEqual(await chat['hvchat:sendMessage'](), { ok: false, error: 'unavailable' });

  const refusals: Array<[() => Promise<never>, RegExp]> = [
    [liveView.setServicePermission, /Live View is not available/],
    [team.setEnabled, /Team Access is not available/],
    [sendGuard.pause, /send guard is not available/],
    [calls.open, /Call notifications are not available/],
    [hub.pair, /This feature is not available/],
  ];
  for (const [operation, message] of refusals) await assert.rejects(operation(), { code: 'not_implemented', message });
});

test('whoever asks the hub to watch a service gets an answer', () => {
  const { liveView, toHub } = setup();
  liveView.handleHubFrame({ op: 'start', sid: 'new' });
  liveView.handleHubFrame({ op: 'start', sid: 'old', redeliver: true });
  liveView.handleHubFrame({ op: 'start', sid: 'older', resume: true });
  liveView.handleHubFrame({ op: 'offer', sid: 'new' });
  const frame = { v: 1, type: 'live_view', op: 'state' };
  assert.deepEqual(toHub, [
    { ...frame, sid: 'new', state: 'rejected', reason: 'live_view_disabled' },
    { ...frame, sid: 'old', state: 'ended', reason: 'desktop_restarted' },
    { ...frame, sid: 'older', state: 'ended', reason: 'desktop_restarted' },
  ]);
});

test('live view shows what is chosen for it, and tells only of changes that it shows', () => {
  const { liveView, change } = setup();
  const seen: unknown[] = [];
  const stop = liveView.onChange((status) => seen.push((status as { relayOnly: boolean }).relayOnly));
  change({ theme: 'dark' });
  change({ liveView: { relayOnly: true } });
  stop();
  change({ liveView: { relayOnly: false } });
  assert.deepEqual(seen, [true]);
});

test('without a send guard every message may go', async () => {
  const ticket = await setup().sendGuard.preflight({ account: 'wa-1', service: 'whatsapp' }, 'ai');
  assert.deepEqual([ticket.kind, ticket.instanceId, ticket.family], ['ticket', 'wa-1', 'whatsapp']);
});
