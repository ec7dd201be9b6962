import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import { expect, test } from 'vitest';
import { engineDigestFrom } from './build-settings';
import { resolveChatEndpoint } from './chat-endpoint';
import { resolveEngineBinary } from './engine-location';
import { parseEngineProxy } from './engine-proxy';
import { createLineSplitter } from './line-splitter';
import { createStderrFilter } from './stderr-filter';

test.each([
  ['PROXY proxy.lan:3128; DIRECT', 'http://proxy.lan:3128', false],
  ['SOCKS5 10.0.0.2', 'socks5://10.0.0.2:1080', false],
  ['PROXY [fe80::1]', 'http://[fe80::1]:80', false],
  ['direct; PROXY p.lan:1', null, false],
  ['HTTPS secure.lan:443; SOCKS 10.0.0.2:1080; DIRECT', null, true],
  ['HTTPS secure.lan:443; PROXY p.lan:8080', 'http://p.lan:8080', true],
  ['PROXY p.lan:0', 'http://127.0.0.1:0', true],
  ['SOCKS5 me:p%40ss@10.0.0.2', 'socks5://me:p%40ss@10.0.0.2:1080', false],
  ['', null, false],
])('the system says "%s"', (answer, proxy, unsupported) => {
  expect(parseEngineProxy(answer)).toEqual({ proxy, unsupported });
});

const [pin, nextPin] = ['a'.repeat(64), 'b'.repeat(64)];
const vendor = { url: 'wss://chat.example/v1/ws', pins: [pin, nextPin] };
test.each([
  ['a package', true, vendor, {}, { ...vendor, usable: true }],
  ['a package, pointed elsewhere', true, vendor, { HV_CHAT_URL: 'ws://127.0.0.1/' }, { ...vendor, usable: true }],
  ['a package without a vendor', true, { url: '', pins: [] }, {}, { url: '', pins: [], usable: false }],
  ['equal pins', true, { ...vendor, pins: [pin, pin] }, {}, { url: vendor.url, pins: [], usable: false }],
  [
    'development',
    false,
    vendor,
    { HV_CHAT_URL: ' ws://127.0.0.1:9/v1/ws ', HV_CHAT_PINS: `${pin.toUpperCase()},` },
    { url: 'ws://127.0.0.1:9/v1/ws', pins: [pin], usable: true },
  ],
  ['a bad address', false, vendor, { HV_CHAT_URL: 'wss://me@chat.example/' }, { ...vendor, usable: true }],
  [
    'bad pins',
    false,
    vendor,
    { HV_CHAT_URL: 'ws://127.0.0.1:9/', HV_CHAT_PINS: 'abc' },
    { url: 'ws://127.0.0.1:9/', pins: [], usable: false },
  ],
])('the chat server of %s', (_name, isPackaged, builtIn, environment, endpoint) => {
  expect(resolveChatEndpoint(isPackaged, environment, () => {}, builtIn)).toEqual(endpoint);
});

test('a package runs only the engine that it was built with; development may name another', () => {
  const folder = mkdtempSync(join(tmpdir(), 'hv-location-'));
  const app = { platform: 'linux', arch: 'x64', appFolder: folder, resourcesFolder: folder } as const;
  const place = (path: string) => {
    mkdirSync(dirname(path), { recursive: true });
    writeFileSync(path, '');
    return path;
  };
  const environment = { HV_CHAT_ENGINE_PATH: join(folder, 'own'), HV_CHAT_ENGINE_SHA256: pin.toUpperCase() };
  const find = (isPackaged: boolean, embeddedSha256: string) =>
    resolveEngineBinary({ app: { ...app, isPackaged }, environment, embeddedSha256 });
  expect(find(true, nextPin)).toEqual({ available: false, why: 'no_binary' });
  const shipped = place(join(folder, 'bin/hvchat-engine'));
  const own = place(join(folder, 'own'));
  expect(find(true, engineDigestFrom(`hvchat-engine-sha256:${nextPin}`))).toMatchObject({
    path: shipped,
    sha256: nextPin,
  });
  expect(find(true, engineDigestFrom(`hvchat-engine-sha256:${nextPin.toUpperCase()}`))).toMatchObject({
    why: 'no_fingerprint',
  });
  expect(find(false, '')).toEqual({ available: true, path: own, sha256: pin });
  rmSync(folder, { recursive: true });
});

test('a line may be as long as the limit, in any number of pieces', () => {
  const lines: string[] = [];
  let isTooLong = false;
  const onOversize = () => {
    isTooLong = true;
  };
  const { push } = createLineSplitter({ maxBytes: 4, onLine: (line) => lines.push(String(line)), onOversize });
  for (const piece of ['ab', 'cd\n\nx', '\nabc']) push(Buffer.from(piece));
  expect([lines, isTooLong]).toEqual([['abcd', '', 'x'], false]);
  push(Buffer.from('de\nlater\n'));
  expect([lines.length, isTooLong]).toEqual([3, true]);
});

test('only class words of the engine reach the log, twenty a minute', () => {
  const logged: string[] = [];
  const write = (_message: string, details?: object) => void logged.push(JSON.stringify(details));
  let now = 0;
  const filter = createStderrFilter({ log: { info: write, warn: write }, now: () => now });
  const refused = [
    'error timeout',
    'WARN: net.down',
    'warn: db.key_3f2a9c81d0e4',
    `warn: a.${'b'.repeat(300)}`,
    'Halo',
  ];
  filter.push(Buffer.from(`${refused.join('\n')}\nwarn: net.conn`));
  filter.push(Buffer.from('ect_failed\n'));
  filter.push(Buffer.from('info sync.done\n'.repeat(25)));
  expect(logged[0]).toBe('{"class":"net.connect_failed"}');
  expect(filter.summary()).toEqual({ logged: 20, suppressed: 6, other: 5 });
  now = 60_000;
  filter.push(Buffer.from('info sync.done\n'));
  expect(filter.summary().logged).toBe(21);
});
