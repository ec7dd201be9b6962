/*
 * Checks the two lines of text below a download's name against the Indonesian dictionary. One base
 * item is spread into each case with a few changes, so a change to it affects both the table of
 * states and the detail test.
 */
import assert from 'node:assert/strict';
import { test } from 'vitest';
import type { DownloadItem } from '../../../../shared/services/download-item';
import { translatorFor } from '../../../texts/dictionaries';
import { downloadDetailText, downloadStateText } from './download-texts';

/**
 * A totalBytes of 0 stands for an unknown size, so the first case shows only the 3 MB received.
 */
const item: DownloadItem = {
  id: 'a',
  filename: 'katalog.pdf',
  sourceHost: null,
  serviceId: null,
  state: 'progressing',
  receivedBytes: 3 * 1_024 * 1_024,
  totalBytes: 0,
  savePath: null,
  startedAt: '2026-01-05T08:00:00',
  finishedAt: null,
};
const total = 12 * 1_024 * 1_024;

/**
 * The expected text doubles as the test's name. For 'completed' the larger of 3 MB and 12 MB is
 * shown.
 */
const states: Array<[changes: Partial<DownloadItem>, text: string]> = [
  [{}, 'Mengunduh · 3 MB'],
  [{ state: 'paused', totalBytes: total }, 'Dijeda · 3 MB dari 12 MB'],
  [{ state: 'completed', totalBytes: total }, '12 MB'],
  [{ state: 'cancelled' }, 'Dibatalkan'],
  [{ state: 'cancelled', cancelReason: 'not_visible' }, 'Dibatalkan: layanannya tidak sedang tampil'],
  [{ state: 'interrupted', totalBytes: total }, 'Gagal'],
];
for (const [changes, text] of states) {
  test(text, () => assert.equal(downloadStateText(translatorFor('id'), { ...item, ...changes }), text));
}

test('tells where a download came from and when it ended, once that is known', () => {
  const finished = { ...item, state: 'completed', finishedAt: '2026-01-05T09:30:00' } as const;
  // These times carry no zone, so Date.parse reads them as local time.
  const detail = (download: DownloadItem, service?: string, now = '2026-01-05T10:00:00') =>
    downloadDetailText(translatorFor('id'), download, service, Date.parse(now));
  assert.equal(detail(item), '');
  assert.equal(detail(item, 'Telegram'), 'Telegram');
  // A known host wins over the service name.
  assert.equal(detail({ ...finished, sourceHost: 'files.example' }, 'Telegram'), 'dari files.example · 09.30');
  assert.match(detail(finished, undefined, '2026-01-06T00:00:10'), /^5 Jan 2026/);
});
