import assert from 'node:assert/strict';
import { createHash } from 'node:crypto';
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { onTestFinished, test } from 'vitest';
import type { ReleaseManifest, UpdateRejectReason } from '../../../../shared/online/release-manifest';
import { strictCanonicalJson } from './canonical-json';
import { verifyDownloadedFile } from './downloaded-file';
import { releaseKeysFor } from './release-keys';
import { isWithinRollout } from './rollout';
import { makeManifest, newSigningKey, publicKeyOf, signManifest, signRelease } from './sign-release';
import { type ReleaseContext, verifyRelease } from './verify-release';
import { isReasonableVersionJump } from './version-jump';

const [active, backup, stranger] = [newSigningKey(), newSigningKey(), newSigningKey()];
const keys = [publicKeyOf(active, 'active'), publicKeyOf(backup, 'backup')];
const [activeKid, backupKid] = keys.map(({ kid }) => kid) as [string, string];
const AT = new Date('2026-03-01T00:00:00Z');
const file = (name: string) => ({ name, sha512: createHash('sha512').update(name).digest('base64'), size: 9 });

const here: ReleaseContext = {
  platform: 'linux',
  channel: 'latest',
  currentVersion: '0.5.6',
  now: AT.getTime(),
  keys,
  revokedKids: [],
};
const makeRelease = (changes: Partial<ReleaseManifest> = {}, version = '0.6.0', signers = [active]) => {
  const name = `Halvana-${version}.AppImage`;
  return signRelease(makeManifest({ version, files: [file(name)], at: AT, changes }), signers);
};
const textOf = (release: { hvManifest: string }) => Buffer.from(release.hvManifest, 'base64').toString();
/** Another text under a valid signature. */
const rewrite = (change: (text: string) => string) => {
  const release = makeRelease();
  return { ...release, ...signManifest(Buffer.from(change(textOf(release))), [active]) };
};
const reasonOf = (info: unknown, context: Partial<ReleaseContext> = {}) => {
  const verdict = verifyRelease(info, { ...here, ...context });
  return verdict.ok ? 'accepted' : verdict.reason;
};

test('a signed release is accepted, with the file for this computer', () => {
  const verdict = verifyRelease(makeRelease(), here);
  assert.ok(verdict.ok);
  assert.deepEqual(verdict.entry, file('Halvana-0.6.0.AppImage'));
  assert.deepEqual(verdict.signer, { kid: activeKid, role: 'active' });
});

const release = makeRelease();
const DAY_MS = 86_400_000;
const lastMoment = AT.getTime() + 403 * DAY_MS;
const cases: Array<[string, unknown, UpdateRejectReason | 'accepted', Partial<ReleaseContext>?]> = [
  ['no record', null, 'unsigned'],
  ['no manifest', { ...release, hvManifest: undefined }, 'unsigned'],
  ['the same signature twice', { ...release, hvSig: [release.hvSig[0], release.hvSig[0]] }, 'unsigned'],
  ['another spelling of the same bytes', { ...release, hvManifest: 'QR==' }, 'unsigned'],
  ['a stranger’s signature', makeRelease({}, '0.6.0', [stranger]), 'unknown_key'],
  ['a revoked key', release, 'revoked_key', { revokedKids: [activeKid] }],
  ['one of two keys revoked', makeRelease({}, '0.6.0', [active, backup]), 'accepted', { revokedKids: [activeKid] }],
  ['a signature of something else', { ...release, hvSig: makeRelease({}, '0.6.1').hvSig }, 'bad_signature'],
  ['blanks', rewrite((text) => text.replace(':', ': ')), 'bad_manifest'],
  ['no line feed', rewrite((text) => text.trim()), 'bad_manifest'],
  ['a name given twice', rewrite((text) => text.replace('{', '{"app":"other",')), 'bad_manifest'],
  ['a field that nobody knows', rewrite((text) => text.replace('{', '{"aa":1,')), 'bad_manifest'],
  ['another application’s', rewrite((text) => text.replace('app.halvana.desktop', 'other.app')), 'mismatch'],
  ['another version in the feed', { ...release, version: '0.6.1' }, 'mismatch'],
  ['a file that the manifest lacks', { ...release, files: [...release.files, file('more')] }, 'mismatch'],
  ['another digest', { ...release, files: [{ ...release.files[0], sha512: file('x').sha512 }] }, 'mismatch'],
  ['another path', { ...release, path: 'Other.AppImage' }, 'mismatch'],
  ['a file without its size', { ...release, files: [{ ...release.files[0], size: undefined }] }, 'accepted'],
  ['a beta for who wants none', makeRelease({}, '0.6.0-beta.1'), 'channel'],
  ['a beta for who does', makeRelease({}, '0.6.0-beta.1'), 'accepted', { channel: 'beta' }],
  ['the last moment', release, 'accepted', { now: lastMoment }],
  ['a moment too late', release, 'expired', { now: lastMoment + 1 }],
  ['another system', release, 'platform', { platform: 'win32' }],
  ['a system without releases', release, 'platform', { platform: 'constructor' }],
  ['a version far ahead', makeRelease({}, '0.9.0'), 'version_jump'],
];
for (const [name, info, expected, context] of cases) {
  test(`${name}: ${expected}`, () => assert.equal(reasonOf(info, context), expected));
}

test('only the backup key revokes others, also with a release that is refused', () => {
  const revoking = { revoke_kids: [activeKid, backupKid, activeKid] };
  const revokedBy = (signers: string[], context = here) =>
    verifyRelease(makeRelease(revoking, '0.6.0', signers), context).revocations;
  assert.deepEqual(revokedBy([active]), []);
  assert.deepEqual(revokedBy([active, backup]), [activeKid]);
  assert.deepEqual(revokedBy([backup], { ...here, platform: 'win32' }), [activeKid]);
});

test('names that look like numbers keep their place in the signed text', () => {
  assert.equal(strictCanonicalJson({ b: 1, 10: 'ü\u2028', 9: [null, -0] }), '{"10":"ü\u2028","9":[null,0],"b":1}');
  for (const value of [0.5, 2 ** 53, '\ud800', { a: undefined }]) assert.equal(strictCanonicalJson(value), null);
});

const jumps: Array<[string, string, boolean]> = [
  ['0.5.6', '0.8.0', true],
  ['0.5.6', '0.9.0', false],
  ['0.5.6', '1.0.3', true],
  ['0.5.6', '1.1.0', false],
  ['2.3.1', '3.9.0', true],
  ['2.3.1', '4.0.0', false],
  ['2.3.1', 'next', false],
];
test('a release may be a little ahead', () => {
  for (const [from, to, isFine] of jumps) assert.equal(isReasonableVersionJump(from, to), isFine, `${from} ${to}`);
});

test('a share of the installations comes first, and stays in as the share grows', () => {
  const id = (last: string) => `0A0B0C0D-0000-4000-8000-0000${last}`;
  assert.deepEqual(
    [id('7fffffff'), id('7FFFFFFF'), id('80000000'), ''].map((one) => isWithinRollout(one, 50)),
    [true, true, false, false],
  );
  assert.ok(isWithinRollout('', 100));
});

test('a downloaded file counts only whole and unchanged', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'halvana-release-'));
  onTestFinished(() => rmSync(folder, { recursive: true }));
  const path = join(folder, 'image');
  const entry = { ...file('contents'), size: 8 };
  const check = (text: string) => {
    writeFileSync(path, text);
    return verifyDownloadedFile(path, entry);
  };
  assert.deepEqual([await check('contents'), await check('content'), await check('contentz')], [true, false, false]);
  assert.equal(await verifyDownloadedFile(folder, entry), false);
});

test('a release build believes no keys of the environment', () => {
  const HV_TEST_RELEASE_KEYS = JSON.stringify([publicKeyOf(stranger, 'active'), { ...keys[0], kid: backupKid }]);
  const env = { HV_E2E: '1', HV_TEST_RELEASE_KEYS };
  const warnings: string[] = [];
  const read = (isPackaged: boolean, changes = {}) =>
    releaseKeysFor(keys, isPackaged, { ...env, ...changes }, (text) => warnings.push(text)).map(({ kid }) => kid);
  assert.deepEqual(read(true), [activeKid, backupKid]);
  assert.deepEqual(warnings, []);
  assert.deepEqual(read(false), [publicKeyOf(stranger, 'active').kid]);
  assert.deepEqual(read(false, { HV_TEST_RELEASE_KEYS: '{' }), []);
  assert.equal(warnings.length, 3);
});
