import assert from 'node:assert/strict';
import { test } from 'vitest';
import type { Feature, FeatureDeps } from './feature';
import { FEATURES } from './feature-list';
import { createFeatureSet } from './feature-set';

type Wire = (deps: FeatureDeps) => Feature<unknown>;
const setup = (list: Record<string, Wire>) => createFeatureSet(list as never, {} as never);

test('a feature is made once, also when an earlier one of the list asks for it', () => {
  const made: string[] = [];
  const { lives, features } = setup({
    // `push` returns the new length, so a service shows its place in the order of making. Reading
    // `features.account` comes first and makes the account, 1; then the hub adds itself, 2.
    hub: ({ features }) => ({ service: [features.account, made.push('hub')] }),
    account: () => ({ service: made.push('account') }),
  });
  // `lives` keeps the order of the list, although the account was finished first.
  assert.deepEqual(Object.keys(lives()), ['hub', 'account']);
  assert.deepEqual(
    [features.hub, made],
    [
      [1, 2],
      ['account', 'hub'],
    ],
  );
});

test('two features that need each other to be made are named', () => {
  const { lives } = setup({
    hub: ({ features }) => ({ service: features.account }),
    account: ({ features }) => ({ service: features.hub }),
  });
  assert.throws(lives, /hub > account > hub/);
});

test('the network joins a view first, wherever it stands in the list', () => {
  const hooked = (name: string): [string, Wire] => [name, () => ({ service: null, viewHook: { name } })];
  // Reversed, the list has the network last, so only VIEW_HOOK_ORDER can bring it to the front.
  const { viewHooks } = setup(Object.fromEntries(Object.keys(FEATURES).reverse().map(hooked)));
  const names = viewHooks().map(({ name }) => name);
  assert.deepEqual(names.slice(0, 4), ['network', 'blocker', 'appearance', 'calls']);
  // The four named ones are also in the list; the count shows that none joins twice.
  assert.equal(names.length, Object.keys(FEATURES).length);
});

// The type check runs these: a marked line that compiles fails it.
// @ts-expect-error: no feature has this name
((): Feature<null> => ({ service: null, needs: ['sendGaurd'] }))();
// @ts-expect-error: no such member
((): Feature<null> => ({ service: null, strat() {} }))();
// @ts-expect-error: its requests have no answers
((): Feature<null, 'backup'> => ({ service: null }))();
