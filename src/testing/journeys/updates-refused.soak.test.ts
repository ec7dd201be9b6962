// What keeps a real release from being updated: a feed that does not hold, a broken download, no room, no rights.
import { execFileSync } from 'node:child_process';
import { createHash } from 'node:crypto';
import {
  copyFileSync,
  existsSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  rmSync,
  statfsSync,
  writeFileSync,
} from 'node:fs';
import type { ServerResponse } from 'node:http';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';
import { afterAll, beforeAll, expect, onTestFinished, test } from 'vitest';
import {
  makeManifest,
  newSigningKey,
  publicKeyOf,
  signManifest,
  signRelease,
} from '../../main/online/updater/release/sign-release';
import type { ReleaseManifest, UpdateRejectReason } from '../../shared/online/release-manifest';
import { updates as words } from '../../ui/texts/en/updates';
import { imageName, OLD, prepareReleasedApplication, startVendor, type Vendor } from '../desk/released-application';

const NEW = imageName('0.6.0');
const LIMIT = { timeout: 600_000 };
const YEAR_MS = 365 * 86_400_000;

let vendor: Vendor;
beforeAll(async () => {
  vendor = await startVendor();
  await vendor.release('0.6.0');
}, 600_000);
afterAll(() => vendor?.stop());

async function prepare() {
  const app = await prepareReleasedApplication(vendor);
  onTestFinished(app.stop);
  return app;
}

/** Until the test ends. */
function change(name: string, next: (contents: Buffer) => string | Buffer) {
  const file = join(vendor.feed, name);
  // This is what the file holds now, perhaps already changed. Vitest calls `onTestFinished`
  // callbacks in reverse order, so after several changes of one file the first contents are
  // written last. Calling `putBack` early as well does no harm, as long as no later change has to
  // stay.
  const original = readFileSync(file);
  const putBack = () => writeFileSync(file, original);
  onTestFinished(putBack);
  writeFileSync(file, next(original));
  return putBack;
}

test('each refusal tells its reason and installs nothing', LIMIT, async () => {
  const readKey = (name: string) => readFileSync(vendor.keyFile(name), 'utf8');
  const active = readKey('active');
  type Changes = Partial<ReleaseManifest>;
  // The hash has the right form, 88 characters for 64 bytes, but belongs to no image. That is
  // enough, because these releases are refused for what the feed says, before an image matters.
  const makeRelease = (version = '0.6.0', changes: Changes = {}, signer = active, at = new Date()) => {
    const file = { name: imageName(version), sha512: `${'A'.repeat(86)}==`, size: 9 };
    return signRelease(makeManifest({ version, files: [file], at, changes }), [signer]);
  };
  const good = makeRelease();
  const { name, ...file } = { name: 'Halvana-0.6.0.exe', sha512: `${'A'.repeat(86)}==`, size: 9 };
  // The manifest without its last byte is signed again with the active key. The signature
  // therefore holds, and only the form of the manifest is wrong.
  const withoutLineFeed = Buffer.from(good.hvManifest, 'base64').subarray(0, -1);
  // Two years back, or 730 days, so that the release has expired by now.
  const longAgo = new Date(Date.now() - 2 * YEAR_MS);
  const revoking = { revoke_kids: [publicKeyOf(active, 'active').kid] };
  // Each entry breaks one thing and keeps the rest right, so that only the expected reason can
  // come. `bad_signature` carries the signature of 0.6.1 on the manifest of 0.6.0, and `mismatch`
  // says 0.6.1 outside and 0.6.0 in the signed part. The last two have to stay last and in this
  // order: once the expired release has revoked the active key, whatever that key signed is
  // refused as `revoked_key`.
  const feeds: Array<[UpdateRejectReason, object]> = [
    ['unsigned', { ...good, hvSig: undefined }],
    ['unknown_key', makeRelease('0.6.0', {}, newSigningKey())],
    ['bad_signature', { ...good, hvSig: makeRelease('0.6.1').hvSig }],
    ['bad_manifest', { ...good, ...signManifest(withoutLineFeed, [active]) }],
    ['mismatch', { ...good, version: '0.6.1' }],
    ['channel', makeRelease('0.6.0-beta.1')],
    ['platform', makeRelease('0.6.0', { platforms: { win: { files: [{ name, ...file }] } } })],
    ['version_jump', makeRelease('0.9.0')],
    ['expired', makeRelease('0.6.0', revoking, readKey('backup'), longAgo)],
    ['revoked_key', good], // since the one before, although that was refused itself
  ];

  const app = await prepare();
  await app.start();
  await app.signIn();
  const rejected = async () => (await app.status()).rejected;

  // Flips the lowest bit of the last byte, for example 0x00 to 0x01. The size stays and the feed
  // is genuine, so only the hash of the downloaded image can tell.
  const putBack = change(NEW, (image) => Buffer.concat([image.subarray(0, -1), Buffer.from([image.at(-1)! ^ 1])]));
  await app.ask('updates:check');
  await expect.poll(rejected, { timeout: 60_000 }).toMatchObject({ reason: 'mismatch', version: '0.6.0' });
  putBack();

  for (const [reason, feed] of feeds) {
    change('latest.json', () => JSON.stringify(feed));
    await app.ask('updates:check');
    // No polling is needed: a feed is judged by the time `updates:check` answers, whereas the
    // damaged image above had to be downloaded first.
    expect(await rejected()).toMatchObject({ reason });
    const banner = app.ui.getByTestId('update-rejected');
    await banner.filter({ hasText: words.rejected.reasons[reason] }).waitFor();
  }
  expect(app.images()).toEqual([OLD]);
  expect(await app.status()).toMatchObject({ state: 'error', errorCode: 'signature' });
});

/** The release as a careless vendor makes it: changed after its trial, and signed. */
function spoilRelease(spoil: (folder: string) => void) {
  const folder = mkdtempSync(join(tmpdir(), 'halvana-spoiled-'));
  onTestFinished(() => rmSync(folder, { recursive: true }));
  // `change` calls its function at once, so hash and size are filled in before the manifest below
  // is made from them.
  let file = { name: NEW, sha512: '', size: 0 };
  const putImageBack = change(NEW, (image) => {
    // An image is a shell script followed by an archive, and the script names the place in its
    // `tail` command. `tail` counts from 1 and a buffer from 0: `+4097` means that the archive
    // starts at 4096. In latin1 one byte is one character, so text and bytes have the same
    // positions.
    const start = Number(/tail -c \+(\d+)/.exec(image.toString('latin1', 0, 4_096))![1]) - 1;
    execFileSync('tar', ['-xzf', '-', '-C', folder], { input: image.subarray(start) });
    spoil(folder);
    // Without `maxBuffer` Node would stop at 1 MiB of output and throw.
    const archive = execFileSync('tar', ['-czf', '-', '-C', folder, '.'], { maxBuffer: 2 ** 31 - 1 });
    const digest = createHash('sha256').update(archive).digest('hex').slice(0, 12);
    // The head carries the first twelve digits of the archive's hash, so they have to follow the
    // new archive. Twelve replace twelve, which keeps the length of the head and with it the
    // number for `tail`. With a single group in the pattern, `$1` followed by a digit still means
    // that group.
    const head = image.toString('latin1', 0, start).replace(/(0\.6\.0-)[0-9a-f]{12}/, `$1${digest}`);
    const spoiled = Buffer.concat([Buffer.from(head, 'latin1'), archive]);
    file = { name: NEW, sha512: createHash('sha512').update(spoiled).digest('base64'), size: spoiled.length };
    return spoiled;
  });
  const manifest = makeManifest({ version: '0.6.0', files: [file], at: new Date() });
  // Signed with the real active key, so signature, hash and size all hold and only the trial start
  // can find the fault.
  const record = signRelease(manifest, [readFileSync(vendor.keyFile('active'), 'utf8')]);
  const putFeedBack = change('latest.json', () => JSON.stringify(record));
  // Puts back image and feed together, so that the next round spoils the good release and not the
  // one that is spoiled already.
  return () => {
    putImageBack();
    putFeedBack();
  };
}

test('a release that cannot start leaves people the one they have, and the next good one arrives', LIMIT, async () => {
  const bad: Array<(folder: string) => void> = [
    (folder) => {
      const program = join(folder, 'dist/core/start.js');
      writeFileSync(program, `throw new Error('bad');\n${readFileSync(program, 'utf8')}`);
    },
    (folder) => {
      const node = join(folder, 'bin/node');
      // Asks for a glibc that this computer does not offer, so the loader refuses the program
      // before any JavaScript runs. `GLIBC_2.17` becomes `GLIBC_2.99`, equally long, so nothing in
      // the binary moves; latin1 both ways keeps all other bytes.
      const wanted = readFileSync(node, 'latin1').replace(/GLIBC_2\.\d\d(?=\0)/g, 'GLIBC_2.99');
      writeFileSync(node, wanted, 'latin1');
    },
  ];
  const app = await prepare();
  const quit = async () => {
    await app.ask('app:quit').catch(() => {});
    // The file is there while the storage is open. Only when it is gone may the wait for an
    // installation begin, and a kill before that would cut the quit short.
    await expect.poll(() => existsSync(join(app.userData, 'storage-open.json')), { timeout: 30_000 }).toBe(false);
    await sleep(3_000); // an installation comes last
    await app.kill();
  };
  for (const [index, spoil] of bad.entries()) {
    const putBack = spoilRelease(spoil);
    expect(await app.start()).toBe('0.5.6');
    if (index === 0) await app.signIn();
    await app.ask('updates:check');
    const isRefused = { state: 'error', rejected: { reason: 'cannot_start' } };
    await expect.poll(app.status, { timeout: 120_000 }).toMatchObject(isRefused);
    if (index === 0) await app.ui.getByText("Update 0.6.0 rejected: it can't start on this computer").waitFor();
    await quit();
    // The quit is when a waiting update would be installed, so this shows that the refused one was
    // not kept for it.
    expect(app.images()).toEqual([OLD]);
    putBack();
  }
  expect(await app.start()).toBe('0.5.6');
  // The good release has the same version as the two refused ones, and the user data are the same.
  // A refusal must therefore not block 0.6.0 for good.
  await app.download();
  await quit();
  expect(app.images()).toEqual([NEW]);
  expect(await app.start()).toBe('0.6.0');
});

test('a broken download is told and leaves only what the next one can go on with', LIMIT, async () => {
  const half = readFileSync(join(vendor.feed, NEW)).subarray(0, 20_000_000);
  function sendForEver(response: ServerResponse) {
    // `write` answers false when the buffer is full, and the rest waits for `drain`. The body thus
    // grows without end while the test's memory does not.
    while (response.write(half));
    response.once('drain', () => sendForEver(response));
  }
  // Expected error, files that stay, and the answer to the download. A connection that breaks or
  // falls silent after 20 MB leaves its part for the next attempt; too many bytes or a 503 leave
  // nothing. The silent one comes last, so the good download at the end starts with a part on the
  // disk.
  const downloads: Array<[string, number, (response: ServerResponse) => void]> = [
    ['offline', 1, (response) => void response.write(half, () => response.destroy())],
    ['checksum', 0, sendForEver],
    ['server', 0, (response) => void response.writeHead(503).end()],
    ['offline', 1, (response) => void response.write(half)], // and then silence
  ];
  const app = await prepare();
  await app.start();
  for (const [errorCode, filesLeft, answer] of downloads) {
    vendor.server.server.mischief.answer(`/desktop/${NEW}`, (_, response) => answer(response), 1);
    await app.ask('updates:check');
    // The time also has to cover the silent answer, which ends only when the application gives up
    // waiting.
    await expect.poll(app.status, { timeout: 90_000 }).toMatchObject({ state: 'error', errorCode });
    expect(readdirSync(join(app.userData, 'update-download'))).toHaveLength(filesLeft);
  }
  await app.download();
});

/** Only root can make one. */
function makeSmallDisk(folder: string) {
  const mount = (options: string) => execFileSync('mount', ['-t', 'tmpfs', '-o', options, 'none', folder]);
  mkdirSync(folder, { recursive: true });
  mount('size=2g');
  // This runs before `app.stop`, which was registered earlier. The application may still hold
  // files there, and `--lazy` lets the unmount succeed all the same.
  onTestFinished(() => void execFileSync('umount', ['--lazy', folder]));
  return {
    leave(megabytes: number) {
      const { blocks, bfree, bsize } = statfsSync(folder);
      // The new size is what is used plus what shall be left: with 300 MB used, `leave(50)` makes
      // it 350 MB. A remount keeps the files.
      mount(`remount,size=${(blocks - bfree) * bsize + megabytes * 1_000_000}`);
    },
    forbidWriting: () => mount('remount,ro'),
  };
}

test.skipIf(process.getuid?.() !== 0)('without room or rights the old version goes on', LIMIT, async () => {
  const app = await prepare();
  const cache = makeSmallDisk(join(app.desktop.folder, '.cache'));
  const apps = makeSmallDisk(app.apps);
  // The mount hides what the folder held before, so the old image has to be copied in again.
  copyFileSync(vendor.oldImage, join(app.apps, OLD));
  await app.start();
  await app.signIn();

  cache.leave(50);
  await app.ask('updates:check');
  const isFull = { state: 'error', errorCode: 'disk-full' };
  await expect.poll(app.status, { timeout: 60_000 }).toMatchObject(isFull);

  // Now the download fits and only the installation lacks room, so the error comes at the click.
  cache.leave(1_000);
  apps.leave(10);
  await app.download();
  await app.ui.getByRole('button', { name: 'Install version 0.6.0 and restart the app' }).click();
  await app.ui.getByText('Something went wrong. Not enough disk space').waitFor(); // where the person clicked
  expect(await app.status()).toMatchObject(isFull);
  // The failed copy must not stay as half an image next to the old one.
  expect(readdirSync(app.apps)).toEqual([OLD]);

  await app.kill();
  // Only after the kill: Linux refuses to make a disk read-only while a file on it is open for
  // writing.
  apps.forbidWriting();
  expect(await app.start()).toBe('0.5.6');
  expect(await app.status()).toMatchObject({ state: 'disabled', disabledReason: 'appimage-readonly' });
});
