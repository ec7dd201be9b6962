import { expect, test } from 'vitest';
import type { NavigationVerdict } from '../../../base/addresses/address-policy';
import { classifyLoadError, type LoadFailure, loadErrorState } from './load-errors';
import { decideViewNavigation, type NavigationAction, type NavigationFacts } from './navigation-decision';

const OWN = 'https://chat.example/room';
const OTHER = 'https://news.example/';
const WRAPPED = 'https://chat.example/l.php?u=x';

/** Links open inside after a gesture only where that is asked for. */
const policy =
  (opensInside: boolean) =>
  (address: string, isLocalActivation: boolean): NavigationVerdict => {
    if (!address.startsWith('https:')) return 'deny';
    return address.startsWith('https://chat.example/') || (opensInside && isLocalActivation) ? 'allow' : 'external';
  };
const clicked: NavigationFacts = {
  url: OTHER,
  unwrapped: null,
  isInitiatorOnHost: true,
  isRemote: false,
  isOwnMove: false,
  hasGesture: true,
  hasAnyGesture: true,
};
const navigations: Array<[string, Partial<NavigationFacts>, NavigationAction, boolean?]> = [
  ['an own page', { url: OWN, hasGesture: false, hasAnyGesture: false }, { action: 'allow' }],
  ['a clicked link elsewhere', {}, { action: 'external', url: OTHER }],
  ['the same by itself', { hasGesture: false, hasAnyGesture: false }, { action: 'block', reason: 'no_gesture' }],
  ['a clicked link that opens inside', {}, { action: 'allow' }, true],
  ['a sign-in that moves on', { isOwnMove: true, hasGesture: false, hasAnyGesture: false }, { action: 'allow' }],
  ['a redirect link that a script follows', { unwrapped: OTHER, isOwnMove: true }, { action: 'external', url: OTHER }],
  ['a mail link', { url: 'mailto:a@b.example' }, { action: 'block', reason: 'scheme' }],
  ['a wrapped own link', { url: WRAPPED, unwrapped: OWN }, { action: 'load', url: OWN }],
  [
    'a wrapped link of a stranger',
    { url: WRAPPED, unwrapped: OWN, isInitiatorOnHost: false },
    { action: 'external', url: WRAPPED },
  ],
  ['a remote viewer’s click', { isRemote: true }, { action: 'offer', url: OTHER }],
  ['a remote click where links open inside', { isRemote: true }, { action: 'offer', url: OTHER }, true],
  ['a click from before the page left its hosts', { hasGesture: false }, { action: 'block', reason: 'no_gesture' }],
];
for (const [name, facts, expected, opensInside = false] of navigations) {
  test(`navigation: ${name}`, () => {
    expect(decideViewNavigation({ ...clicked, ...facts }, policy(opensInside))).toEqual(expected);
  });
}

const classes: Array<[number, boolean, string, boolean]> = [
  [-106, false, 'offline', true],
  [-105, false, 'dns', true],
  [-102, false, 'refused', true],
  [-324, false, 'timeout', true],
  [-324, true, 'proxy', true],
  [-130, true, 'proxy', true],
  [-130, false, 'system_proxy', true],
  [-127, false, 'system_proxy', false],
  [-104, false, 'generic', true],
  [-127, true, 'proxy', false],
  [-201, false, 'cert', false],
  [-300, false, 'generic', false],
];
test('sorts network errors by what the person can do about them', () => {
  expect(classes.map(([code, viaProxy]) => classifyLoadError(code, viaProxy))).toEqual(
    classes.map(([, , kind, isRetried]) => ({ kind, isRetried })),
  );
});

test('gives up on a suspended network after three attempts, and never promises a retry for a bad certificate', () => {
  const failure: LoadFailure = { code: -331, description: '', attempt: 3, viaProxy: false, now: 0, lang: 'en' };
  expect(loadErrorState(failure)).toMatchObject({ code: 'ERR_-331', retryAt: '1970-01-01T00:00:20.000Z' });
  expect(loadErrorState({ ...failure, attempt: 4 }).retryAt).toBeNull();
  expect(loadErrorState({ ...failure, code: -202, attempt: 1 }).retryAt).toBeNull();
});
