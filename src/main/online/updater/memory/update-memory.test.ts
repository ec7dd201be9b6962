import assert from 'node:assert/strict';
import { mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { onTestFinished, test } from 'vitest';
import { nullLogger } from '../../../base/logging/logger';
import { addAnnouncement, hasAnnouncement } from './seen-announcements';
import { createUpdateMemory, mergeRevokedKids, rejectionIsNew } from './update-memory';

const kid = (letter: string) => letter.repeat(11);
const AT = '2026-03-01T00:00:00.000Z';

function open(file?: object) {
  const userData = mkdtempSync(join(tmpdir(), 'halvana-updates-'));
  onTestFinished(() => rmSync(userData, { recursive: true }));
  const path = join(userData, 'updates.json');
  if (file) writeFileSync(path, JSON.stringify(file));
  const memory = createUpdateMemory({ userData, log: nullLogger });
  return { memory, read: () => JSON.parse(readFileSync(path, 'utf8')) };
}

test('a damaged field costs no other, and the former file is read too', () => {
  const id = '0A0B0C0D-0000-4000-8000-000000000000';
  const { memory } = open({
    v: 2,
    seenVersion: '0.6.0',
    snooze: { version: '0.6.0', until: 'soon' },
    seenAnnouncements: [[id, 5.5], ['no id', 1], 7],
    revokedReleaseKids: [kid('a'), 'short', kid('a')],
  });
  const { seenVersion, snooze, seenAnnouncements, revokedReleaseKids, lastRejected } = memory.get();
  assert.deepEqual([seenVersion, snooze, lastRejected], ['0.6.0', null, null]);
  assert.deepEqual(seenAnnouncements, [[id.toLowerCase(), 5]]);
  assert.deepEqual(revokedReleaseKids, [kid('a')]);

  const former = open({ v: 1, seenVersion: '0.5.0', notifiedVersion: '0.5.1' });
  former.memory.save({ lastRunVersion: '0.5.6' });
  const { v, notifiedVersion, lastRunVersion } = former.read();
  assert.deepEqual([v, notifiedVersion, lastRunVersion], [2, '0.5.1', '0.5.6']);
});

test('revoked keys stay revoked, and what does not fit is told', () => {
  const incoming = [...'abcdefghij'].map(kid);
  const merged = mergeRevokedKids([kid('z')], [kid('z'), ...incoming, 7]);
  assert.deepEqual(merged.list, [kid('z'), ...incoming.slice(0, 7)]);
  assert.deepEqual([merged.added.length, merged.dropped], [7, incoming.slice(7)]);
});

test('the same refusal is told once a day', () => {
  const known = { version: '0.6.0', reason: 'expired', at: AT } as const;
  const now = Date.parse(AT);
  const cases: Array<[typeof known | null, string, number, boolean]> = [
    [null, 'expired', now, true],
    [known, 'expired', now + 3_600_000, false],
    [known, 'platform', now, true],
    [known, 'expired', now + 86_400_000, true],
  ];
  for (const [before, reason, at, isNew] of cases) {
    assert.equal(rejectionIsNew(before, { version: '0.6.0', reason: reason as 'expired' }, at), isNew, reason);
  }
});

test('an announcement counts once, for a week', () => {
  const [id, day] = ['0a0b0c0d-0000-4000-8000-000000000000', 86_400_000];
  const seen = addAnnouncement([], id.toUpperCase(), 10 * day);
  assert.deepEqual(
    [10, 17, 18, 2].map((at) => hasAnnouncement(seen, id, at * day)),
    [true, true, false, false],
  );
});
