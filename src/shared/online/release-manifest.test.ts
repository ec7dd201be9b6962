import assert from 'node:assert/strict';
import * as v from 'valibot';
import { test } from 'vitest';
import {
  RELEASE_APP_ID,
  RELEASE_MANIFEST_SCHEMA,
  RELEASE_VERSION_PATTERN,
  ReleaseManifestB64Schema,
  ReleaseManifestSchema,
  ReleaseSignaturesSchema,
} from './release-manifest';

const problems = (schema: v.GenericSchema, value: unknown) =>
  v.safeParse(schema, value).issues?.map((issue) => `${v.getDotPath(issue)}: ${issue.message}`) ?? [];

const file = (name: string) => ({ name, sha512: `${'A'.repeat(86)}==`, size: 1 });
const manifest = (changes: object = {}) => ({
  schema: RELEASE_MANIFEST_SCHEMA,
  app: RELEASE_APP_ID,
  version: '1.2.3',
  channels: ['latest', 'beta'],
  released_at: '2026-01-01T00:00:00Z',
  expires_at: '2026-12-31T00:00:00Z',
  platforms: { linux: { files: [file('Halvana-1.2.3.AppImage'), file('Halvana-1.2.3.deb')] } },
  revoke_kids: [],
  rollout_max_pct: 100,
  ...changes,
});
const beta = {
  version: '1.2.3-beta.0',
  channels: ['beta'],
  platforms: { win: { files: [file('H-1.2.3-beta.0.exe')] } },
};

const cases: Array<[string, object, string[]]> = [
  ['a stable release', {}, []],
  ['a beta', { ...beta, expires_at: '2026-01-31T00:00:00Z' }, []],
  ['a beta for a year', beta, ['expires_at: kedaluwarsa di luar batas kanal']],
  [
    'a beta for everybody',
    { ...beta, channels: ['beta', 'latest'], expires_at: '2026-01-31T00:00:00Z' },
    ['channels: kanal tidak sesuai versi'],
  ],
  [
    'expired before its release',
    { expires_at: '2025-12-31T00:00:00Z' },
    ['expires_at: kedaluwarsa di luar batas kanal'],
  ],
  ['a date that does not exist', { released_at: '2026-02-31T00:00:00Z' }, ['released_at: waktu UTC tidak sah']],
  ['a time with an offset', { released_at: '2026-01-01T00:00:00+00:00' }, ['released_at: waktu UTC tidak sah']],
  ['no platform', { platforms: {} }, ['platforms: platforms kosong']],
  [
    'files that are not this release',
    {
      platforms: {
        win: { files: [file('Halvana-1.2.3.exe')] },
        mac: { files: [file('Halvana-1.2.3.exe'), file('notes.txt')] },
      },
    },
    [
      'platforms.mac.files.0.name: nama berkas ganda',
      'platforms.mac.files.1.name: nama berkas tanpa versi',
      'platforms.mac.files.1.name: bukan artefak terpasang',
    ],
  ],
];
for (const [name, changes, expected] of cases) {
  test(name, () => assert.deepEqual(problems(ReleaseManifestSchema, manifest(changes)), expected));
}

test('refuses a manifest with a field it does not know', () => {
  assert.equal(problems(ReleaseManifestSchema, manifest({ channel: 'latest' })).length, 1);
});

test('knows the versions of releases', () => {
  const cases: Array<[string, boolean]> = [
    ['0.4.0', true],
    ['1.2.3-beta.0', true],
    ['01.2.3', false],
    ['1.2', false],
    ['1.2.3-rc.1', false],
    ['1.2.3-beta.01', false],
    ['10000.0.0', false],
  ];
  for (const [version, valid] of cases) assert.equal(RELEASE_VERSION_PATTERN.test(version), valid, version);
});

test('wants one or two signatures, each by another key', () => {
  const by = (kid: string) => ({ kid: kid.repeat(11), sig: 'A'.repeat(86) });
  const isValid = (...entries: unknown[]) => v.safeParse(ReleaseSignaturesSchema, entries).success;
  assert.deepEqual(
    [
      isValid(by('a')),
      isValid(by('a'), by('b')),
      isValid(by('a'), by('a')),
      isValid(),
      isValid(by('a'), by('b'), by('c')),
    ],
    [true, true, false, false, false],
  );
});

test('takes a manifest from the feed only whole and small enough', () => {
  const isValid = (text: string) => v.safeParse(ReleaseManifestB64Schema, text).success;
  assert.deepEqual(['QUJD', 'QUI=', 'QUJDR', 'A'.repeat(22_528), 'A'.repeat(22_532)].map(isValid), [
    true,
    true,
    false,
    true,
    false,
  ]);
});
