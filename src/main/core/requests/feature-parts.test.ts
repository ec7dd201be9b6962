/*
 * Checks how features are tied to the page's requests and events, with substitutes playing the
 * features. `setup` builds the parts from a fresh set of substitutes, and a test that wants to
 * watch an operation first takes a substitute from one `setup`, then hands a changed copy to a
 * second. The handlers are called straight from `parts`, with no router between, so only what the
 * parts themselves do is tested. Events are taken up through `pushEvents`, which here notes just
 * the channel.
 */
import assert from 'node:assert/strict';
import { test } from 'vitest';
import { DEFAULT_SETTINGS } from '../../../shared/app/settings';
import { type EventChannel, REQUESTS_BY_FEATURE, type RequestFeature } from '../../../shared/bridge/ui-messages';
import { nullLogger } from '../../base/logging/logger';
import { pushEvents } from '../../base/ui-parts/event-sources';
import { createLockedServiceGuard } from '../../services/registry/locked-service-guard';
import { createSubstitutes } from '../substitutes/substitutes';
import { type FeaturePartsDeps, featureUiParts, type OptionalFeatures } from './feature-parts';

const settings = { get: () => DEFAULT_SETTINGS, onChange: () => () => {} };

/**
 * `changes` replace whole features, as the spread is shallow, so a test that alters one operation
 * has to spread the rest of the substitute itself. `deps` are laid over last and can replace even
 * the guard built here.
 */
function setup(changes: Partial<OptionalFeatures> = {}, deps: Partial<FeaturePartsDeps> = {}) {
  const substitutes = createSubstitutes({ settings, sendToHub() {}, lang: () => 'en', log: nullLogger });
  const features: OptionalFeatures = { ...substitutes, ...changes };
  // Five of the six services are locked, and their names are the ids in capitals: A to E. That is
  // more than the three names the refusal spells out, so its "+2" gets tested too.
  const lockedServices = createLockedServiceGuard({
    isLocked: (id) => id !== 'open',
    services: { list: () => ['open', 'a', 'b', 'c', 'd', 'e'].map((id) => ({ id, name: id.toUpperCase() })) },
    lang: () => 'en',
  });
  const parts = featureUiParts({
    features,
    lockedServices,
    isChatHidden: () => false,
    showWindow() {},
    now: () => Date.UTC(2030, 0, 1),
    ...deps,
  });
  return { parts, substitutes, features };
}

test('every event of every feature reaches the page', () => {
  const listeners: Array<[name: string, emit: (value: unknown) => void]> = [];
  const { substitutes } = setup();
  // Finds the event sources by name: "on" followed by a capital, so `onChange` counts. Each is
  // replaced by one that notes its `emit` when somebody subscribes, so `listeners` is in the order
  // of subscription.
  const listening = Object.entries(substitutes).map(([name, feature]) => {
    const sources = Object.keys(feature).filter((operation) => /^on[A-Z]/.test(operation));
    const listen = (source: string) => (emit: (value: unknown) => void) => {
      listeners.push([`${name}.${source}`, emit]);
      return () => {};
    };
    return [name, { ...feature, ...Object.fromEntries(sources.map((source) => [source, listen(source)])) }];
  });
  const { parts } = setup(Object.fromEntries(listening));
  const pushed: EventChannel[] = [];
  pushEvents(
    Object.values(parts).map((part) => ('events' in part ? part.events : {})),
    (channel) => pushed.push(channel),
  );
  // Fires one source at a time. `splice(0)` empties `pushed` after each, so a line names just the
  // channels this source caused: two would stand joined by a comma, and none would leave the name
  // with nothing after it.
  const heard = listeners.map(([source, emit]) => {
    emit('news');
    return `${source} ${pushed.splice(0)}`;
  });
  assert.deepEqual(heard, [
    'account.onChange account:changed',
    'owner.onChange owner:changed',
    'hub.onChange hub:statusChanged',
    'activity.onEntry activity:entry',
    'updates.onChange updates:statusChanged',
    'updates.onOpenWanted ui:openUpdates',
    'lock.onChange lock:changed',
    'privacyScreen.onChange privacyScreen:changed',
    'privacyScreen.onExitRequested privacyScreen:exitRequested',
    'privacyScreen.onMarketChange privacyScreen:marketChanged',
    'network.onChange network:changed',
    'network.onStatusChange network:statusChanged',
    'blocker.onChange privacy:statsChanged',
    'sync.onChange sync:statusChanged',
    'transfer.onChange transfer:changed',
    'transfer.onProgress transfer:progress',
    'liveView.onChange liveView:changed',
    'sendGuard.onChange sendGuard:changed',
    'sendGuard.onApprovalRequest sendGuard:approvalRequest',
    'diagnostics.onChange diagnostics:changed',
    'screenShare.onChange screenShare:state',
    'calls.onChange calls:state',
    'team.onChange team:changed',
    'chat.onChange hvchat:changed',
    'chat.onEvent hvchat:event',
    'chat.onOpenRequest hvchat:open',
    'chat.onAccounts hvchat:accounts',
  ]);
});

test('whatever is asked of a missing feature is answered or refused on purpose', async () => {
  // The guard is replaced by one that lets everything pass. With the usual one "backup:import"
  // would be refused for the locked services, and the substitute would not be reached.
  const parts = Object.entries(setup({}, { lockedServices: { needAllUnlocked() {} } }).parts);
  for (const [feature, { requests }] of parts) {
    for (const channel of REQUESTS_BY_FEATURE[feature as RequestFeature]) {
      // The async wrapper turns an error thrown at once into a rejection, so both kinds end in the
      // same `catch`. A channel without a handler fails too: calling undefined gives a TypeError,
      // whose `code` is not 'not_implemented'.
      const ask = async () => (requests as Record<string, (...args: unknown[]) => unknown>)[channel]!({}, {}, {});
      await ask().catch((error) => assert.equal(error.code, 'not_implemented', `${channel}: ${error}`));
    }
  }
});

test('locked services keep local data and backups as they are', async () => {
  const calls: string[] = [];
  const { account, backup } = setup().substitutes;
  const { parts } = setup({
    account: { ...account, logout: () => calls.push('logout') },
    backup: { ...backup, import: () => calls.push('import') },
  });
  const logout = parts.account.requests['account:logout'];
  assert.throws(() => logout({ clearLocalData: true }), /locked \(A, B, C \+2\)/);
  assert.throws(
    () => parts.backup.requests['backup:import']('token', { passphrase: null, mode: 'merge' }),
    /locked \(A, B, C \+2\)/,
  );
  // The refusal has to come before the operation, so neither of the two may have been called by
  // now.
  assert.deepEqual(calls, []);
  // The services are still locked, but a logout that leaves local data alone needs no unlocking.
  logout({ clearLocalData: false });
  assert.deepEqual(calls, ['logout']);
});

test('the page ends a session or a share, never the whole feature', () => {
  const ended: unknown[] = [];
  const { liveView, screenShare } = setup().substitutes;
  // Both features share this `stop`, so a request that reached it by its own name would leave 'the
  // feature' in `ended`.
  const stop = () => ended.push('the feature');
  const { parts } = setup({
    liveView: { ...liveView, stop, stopSession: (id) => ended.push(id) },
    screenShare: { ...screenShare, stop, stopSharing: (target) => ended.push(target) },
  });
  parts.liveView.requests['liveView:stop']('session');
  parts.screenShare.requests['screenShare:stop']('all', undefined);
  assert.deepEqual(ended, ['session', 'all']);
});

test('what was typed in the chat is neither kept nor shown while it is hidden', () => {
  const kept: unknown[] = [];
  const drafts = { accountId: '', drafts: {}, replies: {} };
  const chatDrafts = { keepDrafts: (slot: string) => kept.push(slot), keptDrafts: () => ({ slot: drafts }) };
  // Changed halfway through, with the same `parts` in use, so the test also shows that the state
  // is asked for at each request.
  let isHidden = true;
  const { parts } = setup({ chatDrafts }, { isChatHidden: () => isHidden });
  const { requests } = parts.chatDrafts;
  requests['hvchat:keepDrafts']('slot', drafts);
  assert.deepEqual([kept, requests['hvchat:keptDrafts']()], [[], {}]);
  isHidden = false;
  requests['hvchat:keepDrafts']('slot', drafts);
  // A single 'slot' is kept: the draft sent while hidden was dropped, not put off until the chat
  // was visible again.
  assert.deepEqual([kept, requests['hvchat:keptDrafts']()], [['slot'], { slot: drafts }]);
});
