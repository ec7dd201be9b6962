// @vitest-environment happy-dom
import assert from 'node:assert/strict';
import { act } from 'react';
import { test } from 'vitest';
import { hasButton, screenText, showScreen } from '../../../../testing/fixtures/shown-screen';
import { service } from '../../../../testing/played-core/scenes';
import { setPrivacyStats } from '../../../state/store/records';
import { setServicesBase } from '../../../state/store/services';
import { BlockingStatsPanel } from './blocking-stats-panel';

test('lists the five services with the most, and warns once it is known that the lists are missing', async () => {
  // The only service in the store; the other ids below have none, so the list has to show both
  // kinds of line.
  const known = { ...service('telegram', 1), name: 'Chat', adblock: 'off' as const };
  setServicesBase([known]);
  await showScreen(BlockingStatsPanel);
  assert.match(screenText(), /0 requestsNothing blocked yet in this session\.$/);

  // Without c, which has 0, six services remain: 9, 7, 7, 5, 3 and 2. Five are listed, b before d
  // because equal counts keep their order, and a is left for "+1 more".
  const blockedByService = { a: 2, b: 7, c: 0, [known.id]: 9, d: 7, e: 3, f: 5 };
  await act(async () => setPrivacyStats({ blockedByService, totalBlocked: 33, listsVersion: null }));
  const lines =
    /ChatOff9 blockedConfigureb7 blockedd7 blockedf5 blockede3 blocked\+1 more serviceThe filter lists aren’t/;
  assert.match(screenText(), lines);
  assert.ok(hasButton('Configure · Chat'));
});
