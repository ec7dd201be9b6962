import { expect, test } from 'vitest';
import { type EntityData, type EntityRecord, perKind, recordOf, type SyncDoc } from '../document/sync-doc';
import { orderHash, recordHash } from './last-writer';
import { type LocalView, mergeDocs } from './merge-docs';
import { TOMBSTONE_LIFETIME_MS } from './merge-entity';
import { emptyShadow, type ShadowEntry } from './shadow';

const KEY = 'constructor';
const LONG_AFTER = { ttlNow: TOMBSTONE_LIFETIME_MS + 1_000, goneAfterSeen: true };
const [MINE, THEIRS] = [{ name: 'mine' }, { name: 'theirs' }];

const live = (updatedAt: number, data: EntityData = THEIRS): EntityRecord => ({ data, updatedAt });
const dead = (time: number): EntityRecord => ({ data: null, updatedAt: time, deletedAt: time });
const agreed = (t: number): ShadowEntry => ({
  localId: 'local',
  localHash: 'h',
  time: t,
  deletedAt: null,
  isPending: false,
  groupHash: 'earlier',
});
const edited = (t: number): ShadowEntry => ({ ...agreed(t), isPending: true });
const deleted = (t: number): ShadowEntry => ({ ...edited(t), localId: null, deletedAt: t });

const docOf = (services: Record<string, EntityRecord>, more = {}): SyncDoc => ({
  schema: 1,
  entities: { ...perKind(() => ({})), services },
  settings: null,
  ...more,
});
const emptyView = (): LocalView => ({
  entities: perKind(() => new Map()),
  settings: new Map(),
  order: { services: [], workspaces: [] },
});

test.each<[string, EntityRecord | null, ShadowEntry, EntityRecord | undefined, string, object?]>([
  [
    'an edit of an untouched record, whatever its time',
    live(200),
    { ...edited(100), groupHash: recordHash(live(200)) },
    live(100, MINE),
    'pushed',
  ],
  ['an edit against a later one', live(200), edited(100), live(200), 'applied'],
  ['an edit against an earlier deletion', dead(50), edited(100), live(100, MINE), 'pushed'],
  ['an edit against a deletion of the same time', dead(100), edited(100), dead(100), 'applied'],
  ['a deletion against an edit of the same time', live(100), deleted(100), dead(100), 'pushed'],
  ['a deletion against a later edit', live(101), deleted(100), live(101), 'applied'],
  [
    'an edit keeps the fields of a later version',
    live(50, { name: 'x', later: 1 }),
    edited(100),
    live(100, { ...MINE, later: 1 }),
    'pushed',
  ],
  ['a record that was rolled back', live(50), agreed(100), live(100, MINE), 'pushed'],
  [
    'a deletion that was rolled back to the last edit',
    live(50),
    { ...deleted(100), time: 50, isPending: false },
    { ...dead(100), updatedAt: 50 },
    'pushed',
  ],
  ['a record that is agreed', live(100), { ...agreed(100), groupHash: recordHash(live(100)) }, live(100), ''],
  [
    'a record that could not be written yet',
    live(100),
    { ...agreed(100), groupHash: recordHash(live(100)), isUnapplied: true },
    live(100),
    'applied',
  ],
  ['a key that the group lacks', null, agreed(100), live(100, MINE), 'pushed'],
  ['a key that the group dropped long ago', null, agreed(100), undefined, 'applied pruned', LONG_AFTER],
  [
    'the same in a rolled-back document',
    null,
    agreed(100),
    live(100, MINE),
    'pushed',
    { ...LONG_AFTER, goneAfterSeen: false },
  ],
  ['an old tombstone of what is still here', dead(200), agreed(100), undefined, 'applied pruned', LONG_AFTER],
  ['a key that nobody holds', null, { ...agreed(100), localId: null }, undefined, 'dropped'],
])('%s', (_, remote, entry, record, outcome, ageing = {}) => {
  const [shadow, view] = [emptyShadow(null), emptyView()];
  shadow.entities.services.set(KEY, entry);
  if (entry.localId) view.entities.services = new Map([[KEY, MINE]]);
  const { doc, pushed, entityOps, pruned, dropped } = mergeDocs(
    docOf(remote ? { [KEY]: remote } : {}),
    shadow,
    view,
    500,
    ageing,
  );

  const lists = Object.entries({ pushed: pushed.entities, applied: entityOps, pruned, dropped });
  expect(lists.flatMap(([name, { length }]) => (length > 0 ? name : [])).join(' ')).toBe(outcome);
  expect(recordOf(doc, 'services', KEY)).toEqual(record);
  expect(doc.maxTime ?? 0).toBeGreaterThanOrEqual(remote?.updatedAt ?? 0);
});

test('two edits of the same time have the same winner on both computers', () => {
  const winners = [
    [MINE, THEIRS],
    [THEIRS, MINE],
  ].map(([local, remote]) => {
    const [shadow, view] = [emptyShadow(null), emptyView()];
    shadow.entities.services.set(KEY, edited(100));
    view.entities.services = new Map([[KEY, local!]]);
    return recordOf(mergeDocs(docOf({ [KEY]: live(100, remote) }), shadow, view, 500).doc, 'services', KEY);
  });
  expect(winners[0]).toEqual(winners[1]);
});

test('settings are decided leaf by leaf, and what a later version wrote stays', () => {
  const shadow = emptyShadow(null);
  for (const path of ['theme', 'language'])
    shadow.settings.set(path, { localHash: 'h', time: 100, isPending: true, groupHash: 'earlier' });
  const view = {
    ...emptyView(),
    settings: new Map([
      ['theme', 'light'],
      ['language', 'id'],
    ]),
  };
  const settings = {
    data: { theme: 'dark', language: 'en', later: { on: true } },
    updatedAt: 200,
    fields: { theme: 50 },
  };
  const remote = docOf({}, { settings, extra: 1, order: { tabs: 2 } });
  const { doc, settingOps, pushed } = mergeDocs(remote, shadow, view, 500);

  expect(doc).toMatchObject({ extra: 1, order: { tabs: 2 }, settings: { data: { ...settings.data, theme: 'light' } } });
  expect(doc.settings?.fields).toEqual({ theme: 100, language: 200, 'later.on': 200 });
  expect([pushed.settings, settingOps.map(({ path }) => path)]).toEqual([['theme'], ['language', 'later.on']]);
});

test('a local order keeps a place for what has not arrived, and none for what is deleted', () => {
  const order = { ids: ['a', 'gone', 'b', 'c'], updatedAt: 200 };
  const remote = docOf({ a: live(1), b: live(1), c: live(1), gone: dead(1) }, { order: { services: order } });
  const [shadow, view] = [emptyShadow(null), emptyView()];
  shadow.order.services = { localHash: 'h', time: 100, isPending: true, groupHash: orderHash(order) };
  view.order.services = ['b', 'gone', 'a'];
  expect(mergeDocs(remote, shadow, view, 500).doc.order).toEqual({
    services: { ids: ['b', 'a', 'c'], updatedAt: 100 },
  });
});
