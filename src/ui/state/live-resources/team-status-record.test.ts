import assert from 'node:assert/strict';
import { test } from 'vitest';
import { sanitizeTeamStatus } from './team-status-record';

const parse = (memberOf: unknown[], members: unknown[] = []) =>
  sanitizeTeamStatus({ available: true, signedIn: true, pc: { members }, memberOf });
const team = (changes: object) => ({ teamId: 't', role: 'agent', items: [], ...changes });
const channel = { status: 'available', deviceId: 'd', account: 'wa-1', key: 'k', badge: 3.9, openInbox: true };

test('anything but an exact yes means that there is no team access', () => {
  for (const raw of [null, 'on', { available: 'true' }, [], { available: 1 }]) {
    assert.equal(sanitizeTeamStatus(raw).available, false);
  }
});

test('a shared service that cannot be reached offers nothing', () => {
  const [open, offline] = parse([team({ items: [channel, { ...channel, status: 'pc_offline' }] })]).memberOf[0]!.items;
  assert.deepEqual(open, {
    status: 'available',
    deviceId: 'd',
    account: 'wa-1',
    key: 'k',
    deviceName: '',
    service: 'custom',
    name: 'wa-1',
    badge: 3,
    openInbox: true,
    liveView: false,
  });
  assert.deepEqual([offline?.badge, offline?.openInbox], [0, false]);
});

test('what breaks a rule is left out alone', () => {
  const items = [
    channel,
    { ...channel, status: 'no_access' },
    { ...channel, account: '' },
    { ...channel, key: 'k'.repeat(161) },
    { ...channel, kind: 'pc' }, // a computer that can be reached shows its services instead
    { ...channel, kind: 'pc', status: 'pc_offline' },
    null,
  ];
  const [membership] = parse([team({ items })]).memberOf;
  assert.deepEqual(
    membership!.items.map(({ kind, account }) => [kind, account]),
    [
      [undefined, 'wa-1'],
      ['pc', ''],
    ],
  );
  assert.equal(membership!.unreadTotal, 3);

  assert.equal(parse([team({ blocked: 'from_the_future' }), team({ role: 'owner' })]).memberOf.length, 0);
  const [blocked] = parse([team({ blocked: 'suspended', items: [channel] })]).memberOf;
  assert.deepEqual([blocked?.items.length, blocked?.unreadTotal], [0, 0]);
});

test('lists have an end', () => {
  const member = { id: 'm', role: 'admin', pin: 'set', name: 'x'.repeat(201) };
  const status = parse(Array(25).fill(team({})), Array(250).fill(member));
  assert.deepEqual([status.memberOf.length, status.pc.members.length], [20, 200]);
  assert.equal(status.pc.members[0]?.name, '');
});
