import assert from 'node:assert/strict';
import { test } from 'vitest';
import type { SettingsPatch } from '../../../shared/app/settings';
import { danglingRefs, guardSettingsPatch } from './references';

test('the settings screen can neither switch the lock nor name what does not exist', () => {
  const exists = (id: string) => id === 'known';
  const refs = { networkProfileExists: exists, workspaceExists: exists, serviceExists: exists };
  const accepted: Array<[SettingsPatch, SettingsPatch]> = [
    [{ lock: { enabled: false } }, {}],
    [
      { lock: { enabled: false, autoLockMinutes: 5 }, language: 'id' },
      { lock: { autoLockMinutes: 5 }, language: 'id' },
    ],
    [{ workspaces: { activeId: null } }, { workspaces: { activeId: null } }],
    [{ session: { lastServiceId: 'known' } }, { session: { lastServiceId: 'known' } }],
  ];
  for (const [patch, guarded] of accepted)
    assert.deepEqual(guardSettingsPatch(patch, refs), { ok: true, patch: guarded });

  const refused: Array<[SettingsPatch, string]> = [
    [{ session: { lastServiceId: 'gone' }, workspaces: { activeId: 'gone' } }, 'workspaces.activeId'],
    [{ session: { lastServiceId: 'gone' } }, 'session.lastServiceId'],
    [{ network: { defaultProfileId: '' } }, 'network.defaultProfileId'],
  ];
  for (const [patch, field] of refused) assert.deepEqual(guardSettingsPatch(patch, refs), { ok: false, field });
});

test('clears only references of a kind whose ids are known', () => {
  const services = [
    { id: 'fine', workspaceId: 'known', networkProfileId: null },
    { id: 'dangling', workspaceId: 'gone', networkProfileId: 'gone' },
  ];
  const workspaces = new Set(['known']);
  assert.deepEqual(danglingRefs(services, { workspaces }), [{ id: 'dangling', patch: { workspaceId: null } }]);
  assert.deepEqual(danglingRefs(services, {}), []);
});
