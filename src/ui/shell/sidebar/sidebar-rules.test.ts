// The decisions behind the sidebar, without a page.
import assert from 'node:assert/strict';
import { test } from 'vitest';
import type { ServicePrivacy } from '../../kit/icons/service-privacy';
import { resolveFocusTarget, resolveTabStop } from '../../logic/keyboard/tile-keys';
import type { AppState } from '../../state/store/app-state';
import { translatorFor } from '../../texts/dictionaries';
import { resolveScrollHints } from './scroll-surroundings';
import type { ServiceFacts } from './service-facts';
import { serviceTooltipLines } from './service-tooltip-lines';
import { resolveStatusMarker } from './status-marker';
import { isWorthPrewarming } from './use-prewarm-on-hover';

const NOW = new Date(2026, 0, 5, 12).getTime();
const HOUR = 3_600_000;

const facts = (changes: Partial<ServiceFacts> = {}): ServiceFacts => ({
  state: { status: 'ready', unread: 0 },
  status: 'ok',
  isLocked: false,
  privacy: { kind: null, profileName: null, profileError: false, adblock: false } as ServicePrivacy,
  snoozedUntil: null,
  call: null,
  ...changes,
});

test('one mark, for what matters most', () => {
  const cases: Array<[changes: Partial<ServiceFacts>, expected: string | null]> = [
    [{}, null],
    [{ isLocked: true, status: 'error' }, 'error'],
    [{ isLocked: true, status: 'hibernated' }, 'locked'],
    [{ snoozedUntil: NOW, status: 'signed-out' }, 'signed-out'],
    [{ snoozedUntil: NOW, status: 'loading' }, 'snoozed'],
    [{ snoozedUntil: NOW, status: 'muted' }, 'muted'],
  ];
  for (const [changes, expected] of cases) assert.equal(resolveStatusMarker(facts(changes)), expected);
});

test('the tooltip tells everything that the marks stand for', () => {
  const lines = (changes: Partial<ServiceFacts>, workspaceName: string | null = null) =>
    serviceTooltipLines(translatorFor('id'), {
      ...facts(changes),
      service: { name: 'WhatsApp', enabled: true, showBadge: true },
      workspaceName,
      now: NOW,
    });
  assert.deepEqual(lines({ state: { status: 'ready', unread: 1_500 } }), ['Siap · 1.500 belum dibaca']);
  assert.deepEqual(lines({ state: { aiBusy: { type: 'message.send', since: '' } } }), [
    'AI sedang mengirim pesan di WhatsApp…',
  ]);
  assert.deepEqual(lines({ state: { aiBusy: { type: 'conversation.read', since: '', origin: 'web' } } }), [
    'Dasbor sedang membaca percakapan di WhatsApp…',
  ]);
  const asleep = { status: 'hibernated', state: { status: 'hibernated', sleepReason: 'idle' } } as const;
  const privacy = { kind: 'vpn', profileName: 'Kantor', profileError: true, adblock: true } as ServicePrivacy;
  assert.deepEqual(lines({ ...asleep, privacy, isLocked: true, snoozedUntil: NOW + HOUR, call: 'ringing' }, 'Toko'), [
    'Ditidurkan otomatis · klik untuk membangunkan',
    'Panggilan masuk',
    'Terkunci — buka dengan PIN',
    'Notifikasi ditunda sampai 13.00',
    'Lewat VPN Kantor (tidak tersambung) · Pemblokir iklan aktif',
    'Workspace: Toko',
  ]);
});

test('what is scrolled out of sight is counted by services, and the nearest one comes next', () => {
  const tile = (id: string, center: number, marks: string) => ({
    id,
    center,
    isUnread: marks.includes('u'),
    hasProblem: marks.includes('p'),
  });
  const tiles = [
    tile('a', -80, 'u'),
    tile('b', -20, 'p'),
    tile('c', 50, 'up'),
    tile('d', 120, 'up'),
    tile('e', 180, 'u'),
  ];
  assert.deepEqual(resolveScrollHints(tiles, { top: 0, bottom: 100 }), {
    above: { unread: 1, problems: 1, targetId: 'b' },
    below: { unread: 2, problems: 1, targetId: 'd' },
  });
  assert.deepEqual(resolveScrollHints([tile('c', 50, 'u')], { top: 0, bottom: 100 }), { above: null, below: null });
});

test('the Tab key finds one tile, and the arrows stop at the ends', () => {
  const ids = ['a', 'b', 'c'];
  assert.deepEqual(
    [resolveTabStop(ids, 'b', 'c'), resolveTabStop(ids, 'gone', 'c'), resolveTabStop(ids, null, 'elsewhere')],
    ['b', 'c', 'a'],
  );
  const keys = ['ArrowUp', 'ArrowDown', 'Home', 'End', 'Enter'];
  assert.deepEqual(
    [0, 2].map((place) => keys.map((key) => resolveFocusTarget(key, place, ids.length))),
    [
      [0, 1, 0, 2, null],
      [1, 2, 0, 2, null],
    ],
  );
});

test('only a service that fell asleep by itself wakes under the pointer', () => {
  const app = (state: object, changes: object = {}) =>
    ({
      lock: { locked: false },
      activeId: null,
      services: [{ id: 'a', enabled: true }],
      states: { a: { status: 'hibernated', sleepReason: 'memory', ...state } },
      ...changes,
    }) as unknown as AppState;
  assert.equal(isWorthPrewarming(app({}), 'a'), true);
  const refused = [
    app({ sleepReason: 'manual' }),
    app({ status: 'ready' }),
    app({ transfer: {} }),
    app({}, { activeId: 'a' }),
    app({}, { lock: { locked: false, lockedServices: ['a'] } }),
    app({}, { services: [{ id: 'a', enabled: false }] }),
  ];
  for (const state of refused) assert.equal(isWorthPrewarming(state, 'a'), false);
});
