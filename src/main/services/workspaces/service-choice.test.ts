import assert from 'node:assert/strict';
import { test } from 'vitest';
import { pickRestoreTarget, pickServiceForWorkspace, type RestoreFacts } from './service-choice';

const services = [
  { id: 'loose', enabled: true, workspaceId: null },
  { id: 'off', enabled: false, workspaceId: 'a' },
  { id: 'on', enabled: true, workspaceId: 'a' },
  { id: 'only-off', enabled: false, workspaceId: 'b' },
];

test('a workspace keeps the shown service or shows its first usable one', () => {
  const cases: Array<[workspace: string | null, shown: string | null, choice: string | null | undefined]> = [
    [null, 'on', undefined],
    ['a', 'off', undefined],
    ['a', 'loose', 'on'],
    ['b', 'on', 'only-off'],
    ['empty', 'on', null],
  ];
  for (const [workspace, shown, expected] of cases) {
    const choice = pickServiceForWorkspace(services, workspace, shown);
    assert.equal(choice.change ? choice.id : undefined, expected, `${shown} in ${workspace}`);
  }
});

test('the start brings back the last service', () => {
  const facts = { restore: true, lastServiceId: 'loose', legacyLast: 'on', services, activeWorkspace: null };
  const cases: Array<[string, Partial<RestoreFacts>, string | null]> = [
    ['last one', {}, 'loose'],
    ['not wanted', { restore: false }, null],
    ['from an older version', { lastServiceId: null }, 'on'],
    ['removed since', { lastServiceId: 'removed' }, null],
    ['removed since, in a workspace', { lastServiceId: 'removed', activeWorkspace: 'a' }, 'on'],
    ['in another workspace', { activeWorkspace: 'a' }, 'on'],
  ];
  for (const [name, change, target] of cases) {
    assert.equal(pickRestoreTarget({ ...facts, ...change }), target, name);
  }
});
