import assert from 'node:assert/strict';
import { mkdirSync, mkdtempSync, rmSync, symlinkSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, beforeAll, test } from 'vitest';
import { createMemoryHost } from '../../../testing/memory-host/memory-host';
import { nullLogger } from '../../base/logging/logger';
import { BLANK_PAGE_URL, handleAppProtocol, handleLiveViewProtocol } from './page-server';

const folder = mkdtempSync(join(tmpdir(), 'app-pages-'));
const rootFolder = join(folder, 'ui');

beforeAll(() => {
  mkdirSync(join(rootFolder, 'assets'), { recursive: true });
  mkdirSync(join(folder, 'ui-of-somebody'));
  writeFileSync(join(folder, 'secret.txt'), 'secret');
  writeFileSync(join(folder, 'ui-of-somebody/secret.txt'), 'secret');
  for (const page of ['index', 'liveview', 'picker']) writeFileSync(join(rootFolder, `${page}.html`), page);
  writeFileSync(join(rootFolder, 'assets/logo one.PNG'), 'picture');
  symlinkSync(join(folder, 'secret.txt'), join(rootFolder, 'link'));
  symlinkSync(join(folder, 'ui-of-somebody'), join(rootFolder, 'assets/neighbour'));
});
afterAll(() => rmSync(folder, { recursive: true }));

function setup({ root = rootFolder, hasBlankPage = false } = {}) {
  const host = createMemoryHost();
  const sessions = { ui: host.session(''), encoder: host.session('encoder') };
  const options = { rootFolder: root, log: nullLogger };
  handleAppProtocol(sessions.ui, { ...options, hasBlankPage });
  handleLiveViewProtocol(sessions.encoder, options);
  return async (site: 'ui' | 'encoder', url: string, method = 'GET') => {
    const response = await host.drive.session(sessions[site]).serveScheme({ url, method, headers: [] });
    assert.ok(response);
    const header = (name: string) => response.headers.find(([known]) => known === name)?.[1];
    return { status: response.status, text: Buffer.from(response.body).toString(), header };
  };
}

const served: Array<[site: 'ui' | 'encoder', url: string, text: string]> = [
  ['ui', 'app://hv', 'index'],
  ['ui', 'app://hv/?theme=dark#top', 'index'],
  ['ui', 'app://hv/settings/general', 'index'],
  ['ui', 'app://hv/assets', 'index'],
  ['ui', 'app://hv/picker.html', 'picker'],
  ['ui', 'app://hv//assets/logo%20one.PNG', 'picture'],
  ['encoder', 'app://liveview/liveview.html', 'liveview'],
  ['encoder', 'app://liveview/assets/logo%20one.PNG', 'picture'],
];
for (const [site, url, text] of served) {
  test(`${site} serves ${url}`, async () => {
    const answer = await setup()(site, url);
    assert.deepEqual([answer.status, answer.text], [200, text]);
  });
}

const refused: Array<[site: 'ui' | 'encoder', url: string, status: number, method?: string]> = [
  ['ui', 'app://hv/assets/gone.js', 404],
  ['ui', 'app://hv/%2e%2e%2fsecret.txt', 400],
  ['ui', 'app://hv/assets/..%2f..%2fsecret.txt', 400],
  ['ui', 'app://hv/..%5csecret.txt', 400],
  ['ui', 'app://hv/..\\secret.txt', 400],
  ['ui', 'app://hv/C:/secret.txt', 400],
  ['ui', 'app://hv/index.html%00.png', 400],
  ['ui', 'app://hv/%E0%A4%A', 400],
  ['ui', 'app://hv/../secret.txt', 404], // the address itself stops at its root
  ['ui', 'app://hv/%252e%252e%252fsecret.txt', 404],
  ['ui', `app://hv/${encodeURIComponent(join(folder, 'secret.txt'))}`, 404],
  ['ui', 'app://hv/link', 404],
  ['ui', 'app://hv/assets/neighbour/secret.txt', 404],
  ['ui', 'app://hv:80/index.html', 404],
  ['ui', 'app://me@hv/index.html', 404],
  ['ui', 'app://:word@hv/index.html', 404],
  ['ui', `app://hv/${'a'.repeat(300)}.js`, 404],
  ['ui', 'app://liveview/liveview.html', 404],
  ['ui', 'app://hv/index.html', 405, 'POST'],
  ['encoder', 'app://liveview', 404],
  ['encoder', 'app://liveview/index.html', 404],
  ['encoder', 'app://liveview/assets/gone', 404],
  ['encoder', 'app://liveview/assets/..%2findex.html', 400],
  ['encoder', 'app://liveview/assets/neighbour/secret.txt', 404],
  ['encoder', 'app://hv/index.html', 404],
];
for (const [site, url, status, method] of refused) {
  test(`${site} refuses ${method ?? ''} ${url.replace(folder, '')}`, async () => {
    const answer = await setup()(site, url, method);
    assert.equal(answer.status, status);
    assert.doesNotMatch(answer.text, /secret/);
  });
}

test('gives pages the policy of their site, and other files none', async () => {
  const get = setup();
  const policyOf = async (site: 'ui' | 'encoder', url: string) =>
    (await get(site, url)).header('content-security-policy');
  assert.match((await policyOf('ui', 'app://hv/settings')) ?? '', /^default-src 'self'; script-src 'self'; /);
  assert.match((await policyOf('encoder', 'app://liveview/liveview.html')) ?? '', /^default-src 'none'; /);

  const picture = await get('ui', 'app://hv/assets/logo%20one.PNG');
  assert.deepEqual(['content-type', 'x-content-type-options', 'content-security-policy'].map(picture.header), [
    'image/png',
    'nosniff',
    undefined,
  ]);
});

test('answers HEAD like GET, without a body', async () => {
  const answer = await setup()('ui', 'app://hv/index.html', 'HEAD');
  assert.deepEqual([answer.status, answer.text, answer.header('x-frame-options')], [200, '', 'DENY']);
});

test('has a blank page only when it is asked for', async () => {
  assert.equal((await setup()('ui', BLANK_PAGE_URL)).status, 404);
  assert.match((await setup({ hasBlankPage: true })('ui', BLANK_PAGE_URL)).text, /<title>Halvana \(uji\)/);
});

test('serves nothing while the folder is missing, and the pages once it is there', async () => {
  const root = join(folder, 'built-later');
  const get = setup({ root });
  assert.equal((await get('ui', 'app://hv/')).status, 404);
  mkdirSync(root);
  writeFileSync(join(root, 'index.html'), 'built');
  assert.equal((await get('ui', 'app://hv/')).text, 'built');
});
