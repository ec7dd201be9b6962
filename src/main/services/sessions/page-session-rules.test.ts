/*
 * Checks how a page's session storage is captured, judged and brought back. The two scripts run in
 * a bare context with a small storage object, and the snapshot's answer goes straight through the
 * parser, so script and parser are tested as a pair. The remaining rules are plain functions
 * checked by tables, where the order of the reasons matters as much as the reasons.
 */
import assert from 'node:assert/strict';
import { runInNewContext } from 'node:vm';
import { test } from 'vitest';
import {
  type CaptureFacts,
  parseSnapshot,
  type RestoreFacts,
  restoreNavTrusted,
  restoreUrlFor,
  snapshotOriginOk,
  snapshotProblem,
} from './page-session-rules';
import { SESSION_PROBE_SCRIPT, SESSION_SNAPSHOT_SCRIPT } from './page-session-scripts';

/** Runs a script as a page with that session storage would. */
function runInPage(script: string, entries: Array<[string, string]>): unknown {
  const sessionStorage = {
    length: entries.length,
    key: (index: number) => entries[index]?.[0] ?? null,
    // An empty value must come back as '' and not as null, which would mean that the key does not
    // exist.
    getItem: (key: string) => entries.find(([name]) => name === key)?.[1] ?? null,
  };
  return runInNewContext(script, { window: { sessionStorage, location: { origin: 'https://a.example' } } });
}
const capture = (entries: Array<[string, string]>) => parseSnapshot(runInPage(SESSION_SNAPSHOT_SCRIPT, entries));
const keys = (count: number) => Array.from({ length: count }, (_, index): [string, string] => [`k${index}`, '']);

test('brings a page’s session storage out whole, or says that it is too large', () => {
  const entries: Array<[string, string]> = [
    ['b', '{"token":"é\ud83d"}'],
    ['a', ''],
  ];
  // Names and values both count: 1 + 14 for the first entry and 1 + 0 for the second make 16. The
  // lone surrogate counts as one and has to survive the way out unchanged.
  assert.deepEqual(capture(entries), { kind: 'ok', origin: 'https://a.example', entries, chars: 16 });

  const quotes = '"'.repeat(999_999); // each takes two characters on the way
  // The limit is 1,000,000 characters before escaping: 999,999 quotes and a one-letter key just
  // fit, a two-letter key does not. Entries are limited to 4,096 on their own. The big flag wins
  // even over a well-formed empty list.
  const kinds = [
    capture([['k', quotes]]),
    capture([['kk', quotes]]),
    capture(keys(4_096)),
    capture(keys(4_097)),
    parseSnapshot('{"big":1,"o":"https://a.example","e":[]}'),
  ].map(({ kind }) => kind);
  assert.deepEqual(kinds, ['ok', 'too_large', 'ok', 'too_large', 'too_large']);
});

test('takes no other answer for a capture', () => {
  // Wrong types, broken JSON and incomplete pairs all end as an answer, never as an exception.
  for (const raw of [null, 7, 'x', '[]', '{"o":"a"}', '{"o":"a","e":[["k"]]}', '{"o":"a","e":[["k",1]]}']) {
    assert.deepEqual(parseSnapshot(raw), { kind: 'invalid' }, String(raw));
  }
  // Null is among the answers that the parser calls invalid, so a page without storage needs no
  // case of its own.
  assert.equal(runInNewContext(SESSION_SNAPSHOT_SCRIPT, { window: {} }), null);
});

test('counts the keys of a frame that look like a sign-in', () => {
  // Only names are judged, in any letter case: the values here are empty and two keys still count.
  assert.equal(
    runInPage(SESSION_PROBE_SCRIPT, [
      ['msal.ID', ''],
      ['theme', ''],
      ['AccessToken', ''],
    ]),
    2,
  );
  // -1 keeps a frame whose storage cannot be read apart from one that has no such keys, which
  // would give 0.
  assert.equal(runInNewContext(SESSION_PROBE_SCRIPT, { window: {} }), -1);
});

test('knows an exact web origin', () => {
  const long = `https://${'a.'.repeat(253)}example`;
  const origins = ['https://a.example', 'http://a.example:8080'];
  // An origin must be written just as the browser would write it, so a trailing slash, a capital
  // or the default port is enough to refuse it.
  const others = [
    'https://a.example/',
    'https://A.example',
    'https://a.example:443',
    'file://',
    'null',
    '',
    long,
    null,
  ];
  assert.deepEqual([...origins, ...others].filter(snapshotOriginOk), origins);
});

test('remembers an address only when the site itself led there', () => {
  // Two hosts of one registrable domain count as the same site, but the scheme must match too.
  // Neighbours under github.io belong to different owners, and addresses made of numbers have no
  // shared parent, however alike they look.
  const cases: Array<[initiator: string | null, address: string, isTrusted: boolean]> = [
    [null, 'https://a.example/', true],
    ['https://a.example', 'https://a.example/x', true],
    ['https://login.example.com', 'https://chat.example.com/', true],
    ['https://mallory.example', 'https://a.example/x', false],
    ['http://a.example', 'https://a.example/', false],
    ['https://a.github.io', 'https://b.github.io/', false],
    ['http://10.0.0.1', 'http://10.0.0.2/', false],
    ['unknown', 'https://a.example/', false],
  ];
  for (const [initiator, address, isTrusted] of cases) {
    assert.equal(restoreNavTrusted(initiator, address), isTrusted, `${initiator} > ${address}`);
  }
});

test('brings a page back only to its own site, or to where its links may open', () => {
  const own = { onServiceHost: true, openLinksInside: false };
  const inside = { onServiceHost: false, openLinksInside: true };
  const neither = { onServiceHost: false, openLinksInside: false };
  // The service's own host may use http, while links opened inside need https. User names in the
  // address, other schemes and overlong addresses are refused even on the own host.
  const cases: Array<[Omit<RestoreFacts, 'url'>, url: string, isRestored: boolean]> = [
    [own, 'http://a.example/x', true],
    [inside, 'https://b.example/x', true],
    [inside, 'http://b.example/x', false],
    [neither, 'https://b.example/x', false],
    [own, 'https://user@a.example/', false],
    [own, 'file:///etc/passwd', false],
    [own, `https://a.example/${'x'.repeat(2_048)}`, false],
  ];
  for (const [facts, url, isRestored] of cases) {
    assert.equal(restoreUrlFor({ ...facts, url }), isRestored ? url : null, url.slice(0, 40));
  }
});

test('names why a page’s session would be lost', () => {
  const full = { kind: 'ok', origin: 'https://a.example', entries: [['k', 'v']], chars: 2 } as const;
  const fine: CaptureFacts = { main: full, mainOriginOk: true, crossOriginStorageFrames: 0, stored: true };
  // Storage in a foreign frame is named first, even if the main origin is unfit. An unfit origin
  // alone is no problem, and a full store matters only when there were entries to lose.
  const cases: Array<[Partial<CaptureFacts>, ReturnType<typeof snapshotProblem>]> = [
    [{}, null],
    [{ crossOriginStorageFrames: 1, mainOriginOk: false }, 'iframe_storage'],
    [{ mainOriginOk: false, main: null }, null],
    [{ main: null }, 'capture_failed'],
    [{ main: { kind: 'too_large' } }, 'too_large'],
    [{ stored: false }, 'store_full'],
    [{ stored: false, main: { ...full, entries: [] } }, null],
  ];
  for (const [facts, problem] of cases) assert.equal(snapshotProblem({ ...fine, ...facts }), problem);
});
