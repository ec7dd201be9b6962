import assert from 'node:assert/strict';
import { createHash } from 'node:crypto';
import { once } from 'node:events';
import {
  chmodSync,
  linkSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  realpathSync,
  rmSync,
  statSync,
  utimesSync,
  writeFileSync,
} from 'node:fs';
import { createServer, type ServerResponse } from 'node:http';
import type { AddressInfo } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { onTestFinished, test } from 'vitest';
import { createManualTimers } from '../../../../testing/fixtures/manual-timers';
import { classifyUpdateError } from '../texts/update-failures';
import { createImageEngine } from './image-engine';
import { installImage } from './install-image';
import type { Fetch } from './release-download';

const IMAGE = '#!/bin/sh\necho new\n';
const entry = {
  name: 'Halvana-0.6.0.AppImage',
  sha512: createHash('sha512').update(IMAGE).digest('base64'),
  size: IMAGE.length,
};

type Answer = (response: ServerResponse, range?: string) => void;

async function setup(answer: Answer = (response) => void response.end(IMAGE)) {
  const home = mkdtempSync(join(tmpdir(), 'halvana-engine-'));
  const image = join(home, 'apps', 'Halvana-0.5.6.AppImage');
  mkdirSync(join(home, 'apps'));
  writeFileSync(image, 'old', { mode: 0o755 });
  const feed = { version: '0.6.0', status: 200 };
  const server = createServer(({ url = '', headers }, response) =>
    url.endsWith('.json') ? response.writeHead(feed.status).end(JSON.stringify(feed)) : answer(response, headers.range),
  );
  await once(server.listen(0, '127.0.0.1'), 'listening');
  onTestFinished(() => {
    server.closeAllConnections();
    server.close();
    rmSync(home, { recursive: true, force: true });
  });
  const timers = createManualTimers();
  const fetchPlainly = (address: string, options: RequestInit) =>
    fetch(address, { signal: options.signal, headers: options.headers }).then(({ status, body }) => ({ status, body }));
  const engine = createImageEngine({
    feedUrl: `http://127.0.0.1:${(server.address() as AddressInfo).port}/desktop/`,
    image,
    currentVersion: '0.5.6',
    userData: home,
    fetch: fetchPlainly as unknown as Fetch,
    timers,
  });
  const downloaded = () => readdirSync(join(home, 'update-download'));
  return { engine, feed, home, image, timers, downloaded };
}

test('a newer release is found, fetched, and put beside the image, whose name then leads to it', async () => {
  const { engine, feed, home, image, downloaded } = await setup();
  assert.equal((await engine.check('latest'))?.['version'], '0.6.0');
  const progress: number[] = [];
  const path = await engine.download(entry, (percent) => progress.push(percent));
  assert.equal(progress.at(-1), 100);
  const installed = engine.install({ version: '0.6.0', path, entry });
  assert.deepEqual(readdirSync(join(home, 'apps')), ['Halvana-0.5.6.AppImage', 'Halvana-0.6.0.AppImage']);
  assert.deepEqual(downloaded(), []);
  assert.deepEqual(
    [installed, image].map((file) => readFileSync(file, 'utf8')),
    [IMAGE, IMAGE],
  );
  assert.equal(realpathSync(image), realpathSync(installed));
  assert.equal(statSync(installed).mode & 0o777, 0o755);
  assert.equal(engine.stagingId(), engine.stagingId());
  feed.version = '0.5.6';
  assert.equal(await engine.check('latest'), null);
  Object.assign(feed, { version: '0.6.0', status: 404 }); // taken back
  assert.equal(await engine.check('latest'), null);
});

test('a download that failed leaves only what the next one can go on with', async () => {
  const cases: Array<[string, Answer, string, number]> = [
    ['too short', (response) => void response.end('#'), 'offline', 0],
    ['endless', (response) => void response.end(`${IMAGE}more`), 'checksum', 0],
    ['refused', (response) => void response.writeHead(503).end(), 'server', 0],
    ['stalled', (response) => void response.writeHead(200).write('#'), 'offline', 1],
  ];
  for (const [name, answer, kind, left] of cases) {
    const { engine, timers, downloaded } = await setup(answer);
    const failure = engine
      .download(entry, () => {})
      .then(
        () => null,
        (error: unknown) => error,
      );
    if (name === 'stalled') {
      await new Promise((done) => setTimeout(done, 100));
      timers.advance(60_000);
    }
    assert.equal(classifyUpdateError(await failure), kind, name);
    assert.equal(downloaded().length, left, name);
  }
});

test.each([true, false])('a download whose connection was lost goes on, if the server can: %s', async (canGoOn) => {
  const ranges: unknown[] = [];
  const { engine } = await setup((response, range) => {
    ranges.push(range);
    if (ranges.length === 1) response.write(IMAGE.slice(0, 7), () => setTimeout(() => response.destroy(), 50));
    else if (canGoOn) response.writeHead(206).end(IMAGE.slice(7));
    else response.end(IMAGE);
  });
  const progress: number[] = [];
  const download = () => engine.download(entry, (percent) => progress.push(percent));
  await assert.rejects(download());
  assert.equal(readFileSync(await download(), 'utf8'), IMAGE);
  assert.deepEqual([ranges, progress.at(-1)], [[undefined, 'bytes=7-'], 100]);
});

test('a finished download is used by the next run, unless it was changed', async () => {
  let requests = 0;
  const { engine } = await setup((response) => {
    requests += 1;
    response.end(IMAGE);
  });
  const path = await engine.download(entry, () => {});
  assert.equal(await engine.download(entry, () => {}), path);
  assert.equal(requests, 1);
  writeFileSync(path, IMAGE.replace('new', 'bad'));
  await engine.download(entry, () => {});
  assert.deepEqual([requests, readFileSync(path, 'utf8')], [2, IMAGE]);
});

test('a disk without room for the unpacked release is told as such', async () => {
  const { engine, home } = await setup();
  const path = join(home, 'full');
  for (const words of ['./bin/node: Wrote only 1536 of 10240 bytes', './dist: Cannot mkdir: No space left on device']) {
    writeFileSync(path, `echo 'tar: ${words}' >&2; exit 1`);
    const failure = await engine.unpack(path).catch((error: unknown) => error);
    assert.equal(classifyUpdateError(failure), 'disk-full', words);
  }
});

test('a release that cannot start here is told apart from one that finds no room to try', async () => {
  const { engine, home } = await setup();
  const path = join(home, 'bad');
  const failWith = (words: string) => writeFileSync(path, `echo "${words}" >&2; exit 3`);
  failWith('GLIBC_2.99 not found');
  assert.match((await engine.unpack(path)) ?? '', /GLIBC_2\.99/);
  failWith('ENOSPC: no space left on device, write');
  await assert.rejects(engine.unpack(path), (error) => classifyUpdateError(error) === 'disk-full');
});

test('a disk without room is not filled by a download, nor by an installation', async () => {
  const { engine, home, downloaded } = await setup();
  const tooLarge = { ...entry, size: Number.MAX_SAFE_INTEGER };
  const isFull = (error: unknown) => classifyUpdateError(error) === 'disk-full';
  await assert.rejects(
    engine.download(tooLarge, () => {}),
    isFull,
  );
  assert.deepEqual(downloaded(), []);
  const path = await engine.download(entry, () => {});
  assert.throws(() => engine.install({ version: '0.6.0', path, entry: tooLarge }), isFull);
  assert.deepEqual(readdirSync(join(home, 'apps')), ['Halvana-0.5.6.AppImage']);
});

test('what a killed installation has left goes with the next check, and nothing else', async () => {
  const { engine, home } = await setup();
  const files = ['.Halvana-0.6.0.AppImage.new', '.Halvana-0.7.0.AppImage.new', '.notes.new', 'Halvana.AppImage.new'];
  const longAgo = new Date(Date.now() - 3_600_000);
  for (const name of files) {
    writeFileSync(join(home, 'apps', name), '');
    if (!name.includes('0.7.0')) utimesSync(join(home, 'apps', name), longAgo, longAgo); // that one goes on
  }
  await engine.check('latest');
  assert.deepEqual(readdirSync(join(home, 'apps')).sort(), [...files.slice(1), 'Halvana-0.5.6.AppImage'].sort());
});

test('nobody else’s file becomes the new image', async () => {
  const { engine, home } = await setup();
  const path = await engine.download(entry, () => {});
  const prepared = join(home, 'apps/.Halvana-0.6.0.AppImage.new');
  writeFileSync(join(home, 'theirs'), '');
  linkSync(join(home, 'theirs'), prepared);
  engine.install({ version: '0.6.0', path, entry });
  assert.equal(readFileSync(join(home, 'theirs'), 'utf8'), '');
});

test('the first name still leads to the image after many updates', async () => {
  const { home, image } = await setup();
  let current = image;
  for (let minor = 6; minor < 60; minor++) {
    const download = join(home, 'download');
    writeFileSync(download, IMAGE);
    const [currentVersion, version] = [current.match(/\d+\.\d+\.\d+/)![0], `0.${minor}.0`];
    current = installImage({ image: current, currentVersion, download, entry, version });
  }
  assert.equal(realpathSync(current), current);
  assert.equal(realpathSync(image), current);
  assert.equal(readFileSync(image, 'utf8'), IMAGE); // the system itself follows forty links
});

test('a download that was changed, or a folder that nobody may write to, leaves the old image as it is', async () => {
  const { engine, home, image } = await setup();
  const path = await engine.download(entry, () => {});
  writeFileSync(path, IMAGE.replace('new', 'bad'));
  assert.throws(() => engine.install({ version: '0.6.0', path, entry }), { code: 'ERR_CHECKSUM_MISMATCH' });
  assert.deepEqual(readdirSync(join(home, 'apps')), ['Halvana-0.5.6.AppImage']);
  if (process.getuid?.() === 0) return; // root may write everywhere
  chmodSync(join(home, 'apps'), 0o500);
  assert.throws(() => engine.install({ version: '0.6.0', path, entry }), { code: 'EACCES' });
  chmodSync(join(home, 'apps'), 0o700);
  assert.equal(readFileSync(image, 'utf8'), 'old');
});
