/*
 * Drives the privacy service through its hook as a page would, with a real test bundle on disk but
 * with settings, registry and timers held in memory. `setup` starts the service; `open` then
 * registers a service instance, runs the session, view and DOM steps in turn and records the
 * request handlers and styles that result. The tests change the settings or a single service's
 * mode and read off which requests are cancelled, which services are loaded again and when the
 * engines are loaded or dropped. Time moves only when a test advances the manual timers, so the
 * delays are checked to the millisecond.
 */
import assert from 'node:assert/strict';
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { onTestFinished, test, vi } from 'vitest';
import type { RequestFacts, RequestFilter } from '../../../../host/api';
import { DEFAULT_SETTINGS, type Settings } from '../../../../shared/app/settings';
import type { ServiceDefinition } from '../../../../shared/services/catalog';
import type { ServiceInstance } from '../../../../shared/services/service';
import { createManualTimers } from '../../../../testing/fixtures/manual-timers';
import { writeTestBundle } from '../../../../testing/fixtures/test-bundle';
import { testDefinition, testService } from '../../../../testing/fixtures/test-views';
import { nullLogger } from '../../../base/logging/logger';
import type { SettingsListener } from '../../../base/settings/settings-service';
import type { PageHookContext } from '../../views/hooks/feature-hook';
import type { BeforeRequestHandler } from '../../views/requests/request-mux';
import { createPrivacyService } from './privacy-service';

const AD = 'https://other.example/ads/1.js';
const TRACKER = 'https://other.example/track/1.gif';

/**
 * With `hasBundle` false the "adblock" folder is never made, and the service has to get by without
 * engines.
 */
async function setup(privacy: Partial<Settings['privacy']>, hasBundle = true) {
  const resourcesDir = mkdtempSync(join(tmpdir(), 'blocking-'));
  onTestFinished(() => rmSync(resourcesDir, { recursive: true }));
  if (hasBundle) await writeTestBundle(join(resourcesDir, 'adblock'));
  const timers = createManualTimers();
  const services = new Map<string, ServiceInstance>();
  const reloaded: string[] = [];
  const logged: string[] = [];
  // Message and details become one line of text, so that a test can count either a word of the
  // message or a piece of the JSON, such as a reason.
  const write = (message: string, details?: object) => void logged.push(`${message} ${JSON.stringify(details)}`);
  let settings = { ...DEFAULT_SETTINGS, privacy: { ...DEFAULT_SETTINGS.privacy, ...privacy } };
  let followSettings: SettingsListener = () => {};
  const blocker = createPrivacyService({
    settings: {
      get: () => settings,
      onChange(listener) {
        followSettings = listener;
        return () => {};
      },
    },
    registry: { get: (id) => services.get(id), onChange: () => () => {} },
    resourcesDir,
    reloadService: (id) => void reloaded.push(id),
    timers,
    log: { ...nullLogger, info: write, warn: write },
  });
  // Has to come before the first `change`: until then `followSettings` is the empty function and a
  // change would reach nobody.
  blocker.start();

  async function open(id: string, changes: Partial<ServiceInstance> = {}, entry: Partial<ServiceDefinition> = {}) {
    const instance = testService(id, { url: 'https://mail.example.com/', ...changes });
    services.set(id, instance);
    // Keyed by handler, with its filter as the value. Removing a handler deletes its entry, so the
    // size tells how many are installed at the moment.
    const handlers = new Map<BeforeRequestHandler, RequestFilter | undefined>();
    const styles: string[] = [];
    const context = {
      instance,
      definition: testDefinition({ category: 'email', allowedHosts: ['*.cdn.example'], ...entry }),
      webRequest: {
        onBeforeRequest(_name: string, handler: BeforeRequestHandler, filter?: RequestFilter) {
          handlers.set(handler, filter);
          return () => handlers.delete(handler);
        },
      },
      page: { url: instance.url, insertStyle: async (css: string) => styles.push(css) },
    } as unknown as PageHookContext;
    // The order and the awaits matter. Where blocking applies, the first two steps wait for the
    // engines, and `onDomReady` inserts a style only if they are already there.
    await blocker.hook.onSession?.(context);
    await blocker.hook.onView?.(context);
    blocker.hook.onDomReady?.(context);
    return {
      handlers,
      styles,
      blocks: (url: string, facts: Partial<RequestFacts> = {}) =>
        [...handlers.keys()].some(
          (handler) => handler({ url, type: 'script', referrer: '', ...facts } as RequestFacts)?.cancel,
        ),
      /** Answers whether the page must load again. */
      async setMode(adblock: ServiceInstance['adblock']) {
        // The registry is updated before the hook is called, because the service looks the
        // instance up there while it also compares the two it is handed.
        const previous = services.get(id)!;
        services.set(id, { ...previous, adblock });
        return blocker.hook.onInstanceChanged?.(previous, services.get(id)!, context);
      },
    };
  }

  /** Answers the services that were loaded again. */
  async function change(changes: Partial<Settings['privacy']>) {
    // The new settings must be in place before the listener runs: the service reads them through
    // `get` as well as from the arguments. `splice(0)` empties the list, so each call answers only
    // its own reloads.
    const previous = settings;
    settings = { ...settings, privacy: { ...settings.privacy, ...changes } };
    await followSettings(settings, previous);
    return reloaded.splice(0);
  }
  const countLogged = (word: string) => logged.filter((line) => line.includes(word)).length;
  return { blocker, timers, open, change, countLogged };
}

test('which requests are stopped', async () => {
  const { open, change } = await setup({ adblock: true });
  const { blocks } = await open('a');
  const embedded = 'https://other.example/embedded/1';
  // The page is on mail.example.com. Its own host passes even on another port, and "*.cdn.example"
  // lets a.cdn.example through but not cdn.example itself. In the last rows the initiator decides
  // over the referrer, unless it is the text "null"; then the referrer counts.
  const cases: Array<[string, Partial<RequestFacts>, boolean]> = [
    [AD, {}, true],
    [TRACKER, { type: 'image' }, true],
    ['wss://other.example/ads/live', { type: 'webSocket' }, true],
    ['https://other.example/app.js', {}, false],
    [AD, { type: 'mainFrame' }, false],
    ['ftp://other.example/ads/1.js', {}, false],
    ['https://mail.example.com:8443/ads/1.js', {}, false],
    ['https://a.cdn.example/ads/1.js', {}, false],
    ['https://cdn.example/ads/1.js', {}, true],
    [embedded, { initiator: 'https://mail.example.com' }, true],
    [embedded, { initiator: 'https://news.example', referrer: 'https://mail.example.com/' }, false],
    [embedded, { initiator: 'null', referrer: 'https://mail.example.com/' }, true],
  ];
  for (const [url, facts, expected] of cases)
    assert.equal(blocks(url, facts), expected, `${url} ${JSON.stringify(facts)}`);
  // No page is opened again here: the installed handler reads the setting at each request, so
  // trackers pass at once while ads are still stopped.
  await change({ blockTrackers: false });
  assert.deepEqual([blocks(AD), blocks(TRACKER)], [true, false]);
});

test('the browser asks about every request of a script that would be stopped, and about no other', async () => {
  const { open } = await setup({ adblock: true });
  const { handlers, blocks } = await open('a');
  const [{ code, data }] = [...handlers.values()] as [RequestFilter];
  // The filter's code is put into a function body as text. Running that yields a function of the
  // data, which in turn answers the predicate the browser would use.
  const mustAsk = new Function(`return ${code}`)()(data);
  const embedded = 'https://other.example/embedded/1';
  const cases: Array<[string, Pick<RequestFacts, 'type' | 'initiator'>, boolean]> = [
    [AD, { type: 'xhr', initiator: 'https://mail.example.com' }, true],
    [TRACKER, { type: 'ping', initiator: null }, true],
    ['https://other.example/app.js', { type: 'xhr', initiator: 'https://mail.example.com' }, false],
    [embedded, { type: 'xhr', initiator: 'https://mail.example.com' }, true],
    [embedded, { type: 'xhr', initiator: 'https://news.example' }, false],
    [embedded, { type: 'xhr', initiator: 'null' }, false],
    [embedded, { type: 'ping', initiator: null }, false],
  ];
  // Filter and handler are held to the same answer. A filter that says no too often would let a
  // request through unasked; one that says yes too often would make requests wait for nothing.
  for (const [url, facts, expected] of cases) {
    assert.deepEqual(
      [mustAsk({ url, ...facts }), blocks(url, facts)],
      [expected, expected],
      `${url} ${facts.initiator}`,
    );
  }
});

test('a switch reloads exactly the waking services whose blocking changed', async () => {
  const { blocker, open, change } = await setup({ adblock: false });
  const services = [
    await open('follows'),
    await open('always', { adblock: 'on', type: 'meta-ads' }),
    await open('never', { adblock: 'off' }),
    await open('ad-tool', {}, { adTool: true }),
    await open('asleep'),
  ];
  // Only the view is gone; the service stays attached. It therefore still gets a handler later on,
  // but is not loaded again.
  blocker.hook.onViewDestroyed?.('asleep');
  // One digit per service in the order above, giving its number of handlers: "01000" means that
  // only "always" has one.
  const asked = () => services.map(({ handlers }) => handlers.size).join('');
  assert.equal(asked(), '01000');
  assert.deepEqual(await change({ adblock: true }), ['follows']);
  assert.equal(asked(), '11001');
  // "asleep" is affected as well, but has no view that could be loaded again.
  assert.deepEqual(await change({ blockTrackers: false }), ['follows', 'always']);
  assert.deepEqual(await change({ webrtcProtection: false }), []);
  // "follows" was already blocking through the general switch, so its own "on" changes nothing.
  // "never" goes from off to on and has to load again.
  assert.deepEqual([await services[0]!.setMode('on'), await services[2]!.setMode('on')], [false, true]);
  // "follows" now has its own "on" and keeps its handler. "asleep" loses its handler, yet needs no
  // reload, so the list is empty.
  assert.deepEqual(await change({ adblock: false }), []);
  assert.equal(asked(), '11100');
});

test('the engines are in memory only while they are needed, and two minutes more', async () => {
  const { blocker, timers, open, change, countLogged } = await setup({ adblock: false });
  const service = await open('a');
  // The version comes from the manifest, which the probe started by `start` has read. The count
  // below shows that no engine was loaded for it.
  await vi.waitFor(() => assert.equal(blocker.stats().listsVersion, 'test-1'), 10_000);
  assert.equal(countLogged('dimuat'), 0);

  // The second change arrives while the state is still "loading", when no unloading can be
  // scheduled. The two minutes start once loading is over, so advancing by all of them must drop
  // the engines exactly once.
  await Promise.all([change({ adblock: true }), change({ adblock: false })]); // the need ends while they load
  timers.advance(120_000);
  assert.deepEqual([countLogged('dimuat'), countLogged('dilepas')], [1, 1]);

  // The first round loads the engines again. The second comes one millisecond before they would
  // go, cancels the unloading and starts the wait anew, so there are two loads in all and still
  // only one release.
  for (let times = 0; times < 2; times++) {
    assert.equal(await service.setMode('on'), true);
    assert.ok(service.blocks(AD));
    assert.equal(await service.setMode('off'), true);
    timers.advance(119_999);
  }
  assert.deepEqual([countLogged('dimuat'), countLogged('dilepas')], [2, 1]);
  timers.advance(1);
  assert.equal(countLogged('dilepas'), 2);
});

test('without a bundle nothing waits, nothing reloads, and the log says why', async () => {
  const { blocker, open, change, countLogged } = await setup({ adblock: true }, false);
  const service = await open('a');
  // `open` has returned although blocking is on, so waiting for engines that cannot come does end,
  // and no handler is left to delay requests.
  assert.equal(service.handlers.size, 0);
  assert.deepEqual(await change({ adblock: false }), []);
  assert.equal(await service.setMode('on'), false);
  assert.equal(blocker.stats().listsVersion, null);
  // Several steps asked for the engines, but the probe runs once and its refusal is logged once.
  assert.equal(countLogged('"reason":"missing"'), 1);
});

test('only mail, chat and social pages get a style, and only a harmless one of their own host', async () => {
  // Each of the three empty results differs from the first service in one thing only: the
  // category, the mode or the address.
  const { open } = await setup({ adblock: true });
  assert.deepEqual((await open('mail')).styles, ['.banner { display: none !important; }']);
  assert.deepEqual((await open('work', {}, { category: 'work' })).styles, []);
  assert.deepEqual((await open('off', { adblock: 'off' })).styles, []);
  assert.deepEqual((await open('leaky', { url: 'https://leaky.example.com/' })).styles, []);
});

test('counts are told at once, then once a second; the total outlasts a service', async () => {
  const { blocker, timers, open } = await setup({ adblock: true });
  const { blocks, handlers } = await open('a');
  // Time passes before anyone listens, so the first count below cannot fall within a second that
  // is already running.
  timers.advance(5_000);
  const totals: number[] = [];
  blocker.onStats(({ totalBlocked }) => totals.push(totalBlocked));
  for (let times = 0; times < 10; times++) {
    blocks(AD);
    timers.advance(100);
  }
  // The first block is told at once as 1. The others come at 100 to 900 ms and are told together
  // at 1,000 ms, which the last step of the loop reaches, as 10.
  assert.deepEqual(totals, [1, 10]);
  assert.deepEqual(blocker.stats().blockedByService, { a: 10 });
  blocker.hook.onInstanceRemoved?.('a');
  assert.deepEqual([blocker.stats().blockedByService, blocker.stats().totalBlocked, handlers.size], [{}, 10, 0]);
});
