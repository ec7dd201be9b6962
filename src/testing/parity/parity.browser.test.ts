// The judge of a service is the same browser by itself, on the same page. Nothing is attached to either.
import assert from 'node:assert/strict';
import { execFile } from 'node:child_process';
import { once } from 'node:events';
import { join } from 'node:path';
import { isDeepStrictEqual, promisify } from 'node:util';
import { onTestFinished, test } from 'vitest';
import { findBrowser } from '../../host/browser/process/find-browser';
import { isRecord } from '../../shared/base/identifiers';
import { prepareApplication } from '../desk/application';
import { startPrivateDesktop } from '../desk/private-desktop';
import { KNOWN_DIFFERENCES } from './known-differences';
import { type Answers, startProbeSite } from './probe-site';

/**
 * Both visits use one profile folder, so the second shows what the browser has kept from the
 * first. The desktop and the site are stopped when the test ends.
 */
async function visitTwiceInBrowser(): Promise<Answers[]> {
  const desktop = await startPrivateDesktop();
  onTestFinished(desktop.stop);
  await desktop.startScreen('1440x900');
  desktop.start('openbox', []);
  // The site's hands are `xdotool` on the private desktop; it takes only text, so the coordinates
  // become strings.
  const site = await startProbeSite((...words) =>
    promisify(execFile)('xdotool', words.map(String), { env: desktop.environment }),
  );
  onTestFinished(site.stop);
  const { file } = findBrowser({ platform: process.platform, environment: process.env });
  const switches = [
    `--user-data-dir=${join(desktop.folder, 'browser')}`,
    '--no-first-run',
    '--start-maximized',
    '--password-store=basic',
    '--ozone-platform=x11',
    // Nothing of the browser's own traffic leaves the computer.
    '--proxy-server=127.0.0.1:1',
    ...(process.getuid?.() === 0 ? ['--no-sandbox'] : []),
  ];
  async function visit() {
    const browser = desktop.start(file, [...switches, site.url]);
    // Nothing is left to open, as the browser is already starting. No await stands between the
    // start and this call, so the site is listening for answers before any can arrive.
    const answers = await site.visit(() => {});
    browser.kill('SIGINT');
    // The next visit opens the same profile, so the first browser must have ended and let go of
    // it.
    await once(browser, 'exit');
    return answers;
  }
  return [await visit(), await visit()];
}

async function visitTwiceAsService(): Promise<Answers[]> {
  // `app` and the site need each other: the application wants the site's address, the site wants
  // its hands. The arrow reads `app` only when the page asks for a key or click, long after it is
  // assigned.
  const site = await startProbeSite((...words) => app.xdotool(...words));
  onTestFinished(site.stop);
  const app = await prepareApplication({
    services: [{ id: 'custom-00000a', type: 'custom', url: site.url }],
    settings: { theme: 'light' },
    isAttached: false,
  });
  onTestFinished(app.stop);
  return [await site.visit(app.start), await site.visit(app.restart)];
}

/** An answer that is a record becomes one answer for each of its members. */
function flatten(answers: object, prefix = ''): Array<[string, unknown]> {
  return Object.entries(answers).flatMap(([name, answer]) => {
    // Answers arrive as text, so a record is parsed first: `request` with `{"method":"GET"}`
    // becomes `request > method` with `GET`. A list starts with another bracket and stays one
    // text.
    const value = typeof answer === 'string' && answer.startsWith('{') ? JSON.parse(answer) : answer;
    return isRecord(value) ? flatten(value, `${prefix}${name} > `) : [[prefix + name, value]];
  });
}

/** What the service answered where the browser answered something else. */
function findDifferences(browser: Answers, service: Answers) {
  const [expected, found] = [new Map(flatten(browser)), new Map(flatten(service))];
  // Names from both sides, so an answer that only the browser gave also counts, with `undefined`
  // as the service's value.
  const probes = [...new Set([...expected.keys(), ...found.keys()])];
  const different = probes.filter((probe) => !isDeepStrictEqual(expected.get(probe), found.get(probe)));
  return Object.fromEntries(different.map((probe) => [probe, found.get(probe)]));
}

test('a page gets the same answers as a service and in the browser, also after a restart', {
  timeout: 300_000,
}, async () => {
  const [browser, service] = await Promise.all([visitTwiceInBrowser(), visitTwiceAsService()]);
  for (const [visit, answers] of browser.entries()) {
    // A probe that is broken would be so on both sides.
    const failed = Object.keys(answers).filter((probe) => /^(fails|no answer)/.test(answers[probe]!));
    // These two probes are meant to fail. Any other failure in the plain browser means that the
    // probe itself is broken, and comparing it would prove nothing.
    assert.deepEqual(failed.sort(), ['cut answer', 'refused connection']);
    // The whole table must match at each visit: a new difference fails the test, and so does a
    // known one that has gone.
    assert.deepEqual(findDifferences(answers, service[visit]!), KNOWN_DIFFERENCES);
  }
});
