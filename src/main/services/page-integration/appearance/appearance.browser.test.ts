// What a site and its user really see of a service's own look, browser and languages.
import assert from 'node:assert/strict';
import type { IncomingHttpHeaders } from 'node:http';
import { afterAll, beforeAll, test } from 'vitest';
import type { ServiceAppearance } from '../../../../shared/services/service';
import { DEFAULT_SERVICE_APPEARANCE } from '../../../../shared/services/service-options';
import { until } from '../../../../testing/desk/private-desktop';
import { openManager } from '../../../../testing/fixtures/test-manager';
import { startSite, type TestSite } from '../../../../testing/fixtures/test-sites';
import { testDefinition, testService } from '../../../../testing/fixtures/test-views';
import { type RealDesk, startRealDesk } from '../../../../testing/host-contract/real-desk';
import { nullLogger } from '../../../base/logging/logger';
import { systemTimers } from '../../../base/timing/timers';
import { createSharedDebugger } from '../debugger/shared-debugger';
import { createAppearance } from './appearance';
import { resolveUserAgent } from './user-agent';

/**
 * The site comes first because the service needs its address, and the desk before the application,
 * whose host the hook and the manager use. All tests share this one open service, so what a test
 * leaves in `policy` or in the settings is what the next one starts from.
 */
let desk: RealDesk;
let application: Awaited<ReturnType<RealDesk['start']>>;
let site: TestSite;
let views: ReturnType<typeof openManager>;
/**
 * Headers of each request for the front page, oldest first. The handler looks the variable up at
 * every request, so a test may put a new empty array here and later visits land in that one.
 */
let visits: IncomingHttpHeaders[] = [];
let policy = "default-src 'none'"; // lets no foreign style or script in

beforeAll(async () => {
  site = await startSite('site');
  site.answerWith((request, response) => {
    if (request.url === '/own.css') {
      response.writeHead(200, { 'Content-Type': 'text/css' }).end('p { color: rgb(4, 5, 6) }');
      return true;
    }
    // Anything but the style sheet and the front page is left to the site's own answer and is not
    // counted as a visit.
    if (request.url !== '/') return false;
    visits.push(request.headers);
    // A white page that knows nothing of dark.
    response.writeHead(200, { 'Content-Type': 'text/html', 'Content-Security-Policy': policy });
    response.end('<!doctype html><title>Site</title><p>Hello');
    return true;
  });
  desk = await startRealDesk();
  application = await desk.start();
  const { host } = application;
  const { viewHook } = createAppearance({
    // `views` gets its value only further down. The arrow function reads it when it is called,
    // which works as long as nobody asks before `openManager` has returned.
    isOwnPage: (id, address) => views.manager.isOnServiceHost(id, address),
    pageDebugger: createSharedDebugger({ timers: systemTimers, log: nullLogger }),
    timers: systemTimers,
    log: nullLogger,
  });
  views = openManager(
    host,
    {
      services: [testService('a', { url: site.url })],
      definitions: [testDefinition({ allowedHosts: [] })],
      hooks: [viewHook],
      deps: { resolveUserAgent: (wanted) => resolveUserAgent(wanted, host.app) },
    },
    systemTimers,
    Date.now,
  );
  views.manager.activate('a');
  await soon(() => views.status('a') === 'ready', 'the service');
});
afterAll(async () => {
  // When the setup fails halfway, the later variables are still unset. The optional calls then let
  // the parts that did start be stopped.
  await application?.end();
  await desk?.stop();
  await site?.stop();
});

const soon = <T>(ask: () => T | Promise<T>, what: string) => until(ask, what, 20_000);
/** Null while the page loads again. */
const run = async <T>(code: string) =>
  (await views
    .pageOf('a')
    .mainFrame?.run(code)
    .catch(() => null)) as T | null;
/**
 * Each change starts from the defaults and not from the change before, so an option that is left
 * out goes back to its default.
 */
const change = (appearance: Partial<ServiceAppearance>) =>
  views.change('a', { appearance: { ...DEFAULT_SERVICE_APPEARANCE, ...appearance } });

/** How the page is drawn, and which scheme it is told. */
async function readLook() {
  const picture = await views.pageOf('a').capture();
  // Only the first byte of the picture is looked at, the blue of its first pixel. That is enough
  // for a page of one background colour: white gives 255, so "light", and anything under 128
  // counts as "dark".
  const [blue = 0] = picture.pixels();
  const hearsDark = await run<boolean>(`matchMedia('(prefers-color-scheme: dark)').matches`);
  return `${blue < 128 ? 'dark' : 'light'}, hears ${hearsDark ? 'dark' : 'light'}`;
}
const looks = (wanted: string) => soon(async () => (await readLook()) === wanted, wanted);

test('turns dark and light again without a reload, whatever the application looks like', async () => {
  const { theme } = application.host;
  theme.setSource('light');
  await looks('light, hears light');
  // A mark on `window` lives as long as its document. If it is still 1 at the end, none of the
  // changes in between loaded the page again.
  await run('window.mark = 1');
  change({ forceDark: true });
  await looks('dark, hears dark');
  theme.setSource('dark');
  theme.setSource('light');
  // `looks` is content with the first match, so it could pass before a late effect of the theme
  // change arrives. The pause gives such an effect time to show.
  await new Promise((resolve) => setTimeout(resolve, 300));
  await looks('dark, hears dark');
  change({});
  await looks('light, hears light');
  assert.equal(await run('window.mark'), 1);
});

test('styles the page and runs in it, whatever the site lets in', async () => {
  const color = () => run(`getComputedStyle(document.querySelector('p')).color`);
  const turns = (wanted: string) => soon(async () => (await color()) === wanted, wanted);
  // The two colours tell which rule won. While the policy keeps `/own.css` out, the rule in the
  // layer gives 1, 2, 3. Once the import loads, it stands outside the layer and so beats the
  // layered rule, which gives 4, 5, 6.
  const customCss = '@import "/own.css"; p { color: rgb(1, 2, 3) }';
  change({ customCss });
  await turns('rgb(1, 2, 3)');
  // A document keeps the policy it came with, so the new one needs a new load. The changed script
  // brings that about.
  policy = '';
  change({ customCss, customJs: 'window.mine = document.title' });
  await soon(async () => (await run('window.mine')) === 'Site', 'the script');
  await turns('rgb(4, 5, 6)');
  // The script is the same text as before, so nothing asks for a reload and the style has to leave
  // the open document. Black is the browser's own text colour.
  change({ customJs: 'window.mine = document.title' });
  await turns('rgb(0, 0, 0)');
});

test('names the chosen browser and languages to the site', async () => {
  // Emptied before the change, so that the first entry is the reload that the change causes and
  // not an earlier visit.
  visits = [];
  change({ userAgent: 'firefox', acceptLanguage: 'id-ID, en' });
  await soon(() => visits.length > 0, 'the next visit');
  const [{ 'user-agent': userAgent = '', 'accept-language': languages, ...others } = {}] = visits;
  assert.match(userAgent, /Firefox\//);
  // The second language gets a weight of 0.9, although the setting names none.
  assert.equal(languages, 'id-ID,en;q=0.9');
  // Firefox sends no such client hints. One that stayed would contradict the user agent.
  assert.deepEqual(
    Object.keys(others).filter((name) => name.startsWith('sec-ch-ua')),
    [],
  );
  await soon(async () => (await run('navigator.userAgent')) === userAgent, 'the same browser in the page');
});
