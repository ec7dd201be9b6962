/*
 * Checks the functions that read, write and flatten documents, from raw value to verdict, text or
 * path. Small builders wrap a bare value in an otherwise valid document, so that a refusal comes
 * from the one part under test. The tables then pair inputs with results, with many rows just at a
 * limit and just past it. No test changes what another uses, so they can run in any order.
 */
import { expect, test } from 'vitest';
import { canonicalJson, hashOf } from './canonical-json';
import { parseSyncDoc, parseSyncDocValue } from './parse-doc';
import { flattenSettingsData, isSyncedSettingsPath, unflattenLeaves } from './settings-leaves';

const live = { data: {}, updatedAt: 0 };
const withServices = (services: unknown) => ({ schema: 1, entities: { services } });
const withField = (value: unknown) => withServices({ a: { data: { value }, updatedAt: 0 } });
const many = (count: number) => Object.fromEntries(Array.from({ length: count }, (_, index) => [`k${index}`, live]));
/**
 * Built as text and parsed: `nested(3)` is `[[[]]]`.
 */
const nested = (depth: number) => JSON.parse('['.repeat(depth) + ']'.repeat(depth));

// The field's own array counts as a node, so 9,999 zeros make 10,000. "__proto__" comes through
// `JSON.parse`, which makes it an ordinary member, where an object literal would set the
// prototype.
test.each<[string, unknown, string]>([
  ['a later schema, whatever it holds', { schema: 2 }, 'newer'],
  ['no entities', { schema: 1 }, 'invalid'],
  ['entities as a list', { schema: 1, entities: [] }, 'invalid'],
  ['a key with a space', withServices({ 'a b': live }), 'invalid'],
  [
    'a key that would become the prototype',
    withServices(JSON.parse('{"__proto__":{"data":{},"updatedAt":0}}')),
    'invalid',
  ],
  ['a broken record under a name that every object has', withServices({ constructor: 5 }), 'invalid'],
  ['a time that is not whole', withServices({ a: { data: {}, updatedAt: 1.5 } }), 'invalid'],
  ['5,000 records', withServices(many(5_000)), 'ok'],
  ['5,001 records', withServices(many(5_001)), 'invalid'],
  ['a field 32 deep', withField(nested(32)), 'ok'],
  ['a field 33 deep', withField(nested(33)), 'invalid'],
  ['a field deeper than any stack', withField(nested(200_000)), 'invalid'],
  ['a field of 10,000 nodes', withField(Array(9_999).fill(0)), 'ok'],
  ['a field of 10,001 nodes', withField(Array(10_000).fill(0)), 'invalid'],
])('a document with %s', (_, raw, verdict) => {
  const parsed = parseSyncDocValue(raw);
  expect(parsed.ok ? 'ok' : parsed.reason).toBe(verdict);
});

test('reading fills in the defaults, and keeps all that it does not know', () => {
  const services = { constructor: { ...live, author: 'x' } };
  // `later`, `notes` and `author` are unknown to the schema and must come back unchanged, next to
  // the kinds and `fields` that get filled in.
  const raw = { schema: 1, later: [1], entities: { services, notes: { n: 1 } }, settings: { data: {}, updatedAt: 3 } };
  expect(canonicalJson(parseSyncDoc(JSON.stringify(raw)))).toBe(
    canonicalJson({
      ok: true,
      doc: {
        ...raw,
        entities: { ...raw.entities, workspaces: {}, networkProfiles: {} },
        settings: { ...raw.settings, fields: {} },
      },
    }),
  );
  expect(parseSyncDoc('{')).toEqual({ ok: false, reason: 'invalid' });
});

// 4294967295 is one above the highest array index, so it is sorted as text, after "01" and before
// "a", and not put in front with 9 and 10.
test.each<[unknown, string]>([
  [{ b: 1, a: [Number.NaN, -0, undefined], c: undefined }, '{"a":[null,0,null],"b":1}'],
  [{ a: 3, 10: 1, '!': 0, 9: 2, '01': 4, 4294967295: 5 }, '{"9":2,"10":1,"!":0,"01":4,"4294967295":5,"a":3}'],
  [['\ud800"\n', 1e21, {}, []], '["\\ud800\\"\\n",1e+21,{},[]]'],
  [JSON.parse('{"__proto__":1}'), '{"__proto__":1}'],
])('the canonical text of %j', (value, text) => expect(canonicalJson(value)).toBe(text));

test('a hash is the first half of SHA-256, and needs no stack', () => {
  expect(hashOf({})).toBe('44136fa355b3678a1146ad16f7e8649e');
  // Each of the 200,000 arrays adds two brackets.
  expect(canonicalJson(nested(200_000))).toHaveLength(400_000);
});

test('settings open four levels deep, and never by a forbidden name', () => {
  // `e` lies at the depth limit and stays a whole object, while the empty `none` leaves no leaf at
  // all.
  const data = JSON.parse('{"a":{"b":{"c":{"d":{"e":{"f":1}}}},"list":[1],"none":{},"__proto__":{"x":1}}}');
  expect([...flattenSettingsData(data)]).toEqual([
    ['a.b.c.d.e', { f: 1 }],
    ['a.list', [1]],
  ]);
  // An empty segment or a forbidden name drops the whole leaf. "toString" is allowed, and the
  // function that every object inherits under that name must not be taken for its parent.
  const leaves = Object.entries({ 'a.b': 1, 'a.c': 2, 'x..y': 3, 'constructor.z': 4, 'toString.q': 5 });
  expect(JSON.stringify(unflattenLeaves(leaves))).toBe('{"a":{"b":1,"c":2},"toString":{"q":5}}');

  const paths = [
    'theme',
    'network.defaultProfileId',
    'network.other',
    'lock.enabled',
    'ai.enabled',
    'privacy.__proto__',
  ];
  expect(paths.filter(isSyncedSettingsPath)).toEqual(['theme', 'network.defaultProfileId']);
});
