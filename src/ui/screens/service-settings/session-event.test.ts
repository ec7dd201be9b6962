/*
 * Checks the Indonesian sentences that sessionEventText makes of single events, among them kinds
 * and reasons it does not know, and then which event latestSignOutAt picks from a list.
 */
import assert from 'node:assert/strict';
import { test } from 'vitest';
import type { SessionEventFacts } from '../../../shared/services/session-info';
import { translatorFor } from '../../texts/dictionaries';
import { latestSignOutAt, sessionEventText } from './session-event';

/**
 * The casts to 'wake' let kinds through that the type does not have. The first entry has no n and
 * still expects a count of 1.
 */
const texts: Array<[event: Omit<SessionEventFacts, 'at'>, text: string]> = [
  [{ kind: 'logout_suspected', cause: 'expired-overwrite' }, 'Kemungkinan logout: 1 cookie login dihapus situs'],
  [{ kind: 'cookie_removed' }, 'Cookie login (lainnya) berubah'],
  [{ kind: 'newer_kind' as 'wake' }, 'Peristiwa lain (newer_kind)'],
  [{ kind: 'Odd-Kind' as 'wake' }, 'Peristiwa lain (?)'],
  [{ kind: 'wake', reason: 'restart' }, 'Aplikasi dibuka lagi; beranda layanan dimuat'],
  [{ kind: 'wake', url: 'last' }, 'Dibangunkan; halaman terakhir dibuka lagi'],
  [{ kind: 'sleep', reason: 'idle' }, 'Ditidurkan (lama tidak dipakai)'],
  [{ kind: 'sleep', reason: 'newer_reason' }, 'Ditidurkan'],
  [
    { kind: 'snapshot_discarded', reason: 'write_failed' },
    'Sesi halaman terbaru tidak tersimpan: gagal menulis ke disk',
  ],
  [
    { kind: 'session_cookies_dropped', n: 2, reason: 'linux_basic_text' },
    '2 cookie login sesi hilang saat aplikasi ditutup (penyimpanan tidak aman)',
  ],
];
for (const [event, text] of texts) {
  // The time is fixed at 0 because the sentence does not depend on it.
  test(text, () => assert.equal(sessionEventText(translatorFor('id'), { at: 0, ...event }), text));
}

test('only what looks like a sign-out counts as one', () => {
  const events = [
    { at: 3, kind: 'logged_out' },
    { at: 5, kind: 'logout_suspected' },
    { at: 9, kind: 'logged_in' },
  ] as const;
  assert.equal(latestSignOutAt(events), 5);
  // Only the sign-in is left after the slice, so there is no time to give.
  assert.equal(latestSignOutAt(events.slice(2)), null);
});
