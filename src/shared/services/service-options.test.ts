import assert from 'node:assert/strict';
import { test } from 'vitest';
import type { ServiceInstance } from './service';
import {
  applyServicePatch,
  resolveKeepSignedIn,
  resolveLiveViewPermission,
  resolveOpenLinks,
  resolvePageVisibilityMode,
  resolveServiceExtras,
  resolveSleepPolicy,
  resolveWebPermissions,
} from './service-options';

// Records from damaged files and older versions hold anything.
const stored = (fields: object) => fields as ServiceInstance;

test('what was not chosen, or cannot be read, falls back to the catalog entry and then to the default', () => {
  const inside = { defaultOpenLinks: 'inside' } as const;
  const likeBrowser = { defaultPageVisibility: 'browser' } as const;
  const cases: Array<[string, unknown, unknown]> = [
    ['sleep in another letter case', resolveSleepPolicy(stored({ sleep: 'Never' })), 'default'],
    ['chosen sleep', resolveSleepPolicy(stored({ sleep: 'never' })), 'never'],
    ['links as the entry says', resolveOpenLinks(inside, stored({})), 'inside'],
    ['links as chosen', resolveOpenLinks(inside, stored({ openLinks: 'browser' })), 'browser'],
    ['links of an unknown entry', resolveOpenLinks(null, null), 'browser'],
    ['visibility as the entry says', resolvePageVisibilityMode(likeBrowser, null), 'browser'],
    ['visibility as chosen', resolvePageVisibilityMode(likeBrowser, stored({ pageVisibility: 'always' })), 'always'],
    ['visibility of an unknown entry', resolvePageVisibilityMode(undefined, stored({})), 'always'],
    ['signed in unless refused', resolveKeepSignedIn(stored({ keepSignedIn: null })), true],
    ['refused to stay signed in', resolveKeepSignedIn(stored({ keepSignedIn: false })), false],
    ['a permission given as text', resolveWebPermissions(stored({ web: { read: 'true', send: true } })).read, false],
    ['an unknown live view permission', resolveLiveViewPermission(stored({ liveView: 'full' })), 'off'],
  ];
  for (const [name, actual, expected] of cases) assert.equal(actual, expected, name);
});

test('a partial appearance is completed when read and changes only what it names', () => {
  const service = stored({ id: 'chat-0a1b2c', name: 'Chat', appearance: { customCss: 'a{}', userAgent: 'Old' } });
  assert.deepEqual(resolveServiceExtras(service).appearance, {
    forceDark: false,
    customCss: 'a{}',
    customJs: '',
    userAgent: 'Old',
    acceptLanguage: null,
  });

  const changed = applyServicePatch(service, { name: 'Work', appearance: { forceDark: true, userAgent: null } });
  assert.equal(changed.name, 'Work');
  assert.deepEqual(changed.appearance, {
    forceDark: true,
    customCss: 'a{}',
    customJs: '',
    userAgent: null,
    acceptLanguage: null,
  });
  assert.equal(service.appearance.userAgent, 'Old');
});
