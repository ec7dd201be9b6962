/*
 * Runs the substitute against settings held in memory and a list that collects what would go to
 * the hub. The three tests cover its answers to the settings page, its answers to hub frames, and
 * which settings changes reach a listener. Each test calls setup for itself, so no settings,
 * listeners or frames pass from one to the next.
 */
import assert from 'node:assert/strict';
import { test } from 'vitest';
import { applySettingsPatch, DEFAULT_SETTINGS, type Settings, type SettingsPatch } from '../../../shared/app/settings';
import { nullLogger } from '../../base/logging/logger';
import type { SettingsListener } from '../../base/settings/settings-service';
import { createLiveViewSubstitute } from './substitute';

function setup() {
  let settings: Settings = DEFAULT_SETTINGS;
  const listeners = new Set<SettingsListener>();
  const toHub: object[] = [];
  const liveView = createLiveViewSubstitute({
    settings: {
      get: () => settings,
      onChange(listener) {
        listeners.add(listener);
        // Gives back the way to unsubscribe, which the last test needs for its stop.
        return () => listeners.delete(listener);
      },
    },
    sendToHub: (frame) => toHub.push(frame),
    lang: () => 'en',
    log: nullLogger,
  });
  return {
    liveView,
    toHub,
    change(patch: SettingsPatch) {
      const previous = settings;
      // Replaced before the listeners run: the substitute builds its status from get, which must
      // already return the new settings.
      settings = applySettingsPatch(previous, patch);
      for (const listener of listeners) listener(settings, previous);
    },
  };
}

test('it says that it is not there, and never pretends that something was done', async () => {
  const { liveView } = setup();
  assert.deepEqual(await liveView.setEnabled(true), { ok: false, reason: 'unavailable' });
  assert.deepEqual(await liveView.setEnabled(false), { ok: true }); // it is off
  // Permissions are refused by a rejected promise, whereas setEnabled resolves with ok: false.
  await assert.rejects(liveView.setServicePermission(), {
    code: 'not_implemented',
    message: /Live View is not available/,
  });
});

test('whoever asks the hub to watch a service gets an answer', () => {
  const { liveView, toHub } = setup();
  liveView.handleHubFrame({ op: 'start', sid: 'new' });
  liveView.handleHubFrame({ op: 'start', sid: 'old', redeliver: true });
  liveView.handleHubFrame({ op: 'start', sid: 'older', resume: true });
  // An offer gets no answer. The exact comparison with three frames below proves it.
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
  // Touches neither webControl nor liveView, so nothing may be seen.
  change({ theme: 'dark' });
  change({ liveView: { relayOnly: true } });
  stop();
  // A real change, but made after stop: a listener still attached would add false to the list.
  change({ liveView: { relayOnly: false } });
  assert.deepEqual(seen, [true]);
});
