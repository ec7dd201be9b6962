import assert from 'node:assert/strict';
import { test } from 'vitest';
import type { DownloadItem } from '../../../shared/services/download-item';
import { formatByteCount, formatBytes } from './byte-sizes';
import { contrastRatio } from './color';
import { downloadKind, downloadProgressTotal, downloadTransitions } from './downloads';
import { countryFlag, endpointText, latencyGrade, regionName } from './network';
import { middleEllipsis, unreadCountText } from './short-texts';

test('sizes follow the language, and a running count shows fewer decimals', () => {
  const cases: Array<[bytes: number, id: string, en: string, running: string]> = [
    [-1, '0 B', '0 B', '0 B'],
    [1_023, '1.023 B', '1,023 B', '1,023 B'],
    [1_536, '1,5 KB', '1.5 KB', '1.5 KB'],
    [10.5 * 1_024, '10,5 KB', '10.5 KB', '11 KB'],
    [1_024 ** 5, '1.024 TB', '1,024 TB', '1,024 TB'],
  ];
  for (const [bytes, id, en, running] of cases) {
    assert.deepEqual(
      [formatBytes(bytes, 'id'), formatBytes(bytes, 'en'), formatByteCount(bytes, 'en')],
      [id, en, running],
    );
  }
});

test('short texts', () => {
  assert.deepEqual([0, -3, Number.NaN, 3.7, 99, 100].map(unreadCountText), ['', '', '', '3', '99', '99+']);
  assert.equal(middleEllipsis('abcdefghij', 5), 'ab…ij');
  assert.equal(middleEllipsis('😀😀😀😀😀', 6), '😀…😀'); // no half characters
  assert.deepEqual([contrastRatio('#000', '#FFFFFF'), contrastRatio('#fff', 'white')], [21, 1]);
});

test('where a network profile leads', () => {
  const proxy = { type: 'http', host: '::1', port: 8_080, wireguard: null } as const;
  assert.equal(endpointText(proxy), '[::1]:8080');
  assert.equal(endpointText({ ...proxy, type: 'wireguard', wireguard: { endpoint: null } }), '');
  assert.deepEqual([countryFlag('id'), countryFlag('ID'), countryFlag('IDN')], ['🇮🇩', '🇮🇩', '']);
  assert.deepEqual(
    [regionName('de', 'id'), regionName('de', 'en'), regionName('??', 'en')],
    ['Jerman', 'Germany', '??'],
  );
  assert.deepEqual([149.9, 150, 500, undefined].map(latencyGrade), ['good', 'ok', 'slow', 'unknown']);
});

test('downloads', () => {
  const item = (id: string, state: DownloadItem['state'], receivedBytes = 0, totalBytes = 0) =>
    ({ id, state, receivedBytes, totalBytes }) as DownloadItem;
  assert.deepEqual(['A.PDF', 'x.tar.gz', 'Tool.AppImage', '.zip', 'zip.', 'zip'].map(downloadKind), [
    'pdf',
    'archive',
    'exec',
    'other',
    'other',
    'other',
  ]);
  const running = [item('1', 'progressing', 30, 100), item('2', 'paused', 500, 100), item('3', 'progressing', 5)];
  assert.deepEqual(downloadProgressTotal([...running, item('4', 'completed', 9, 9)]), { active: 3, ratio: 0.65 });
  const after = [item('1', 'completed'), item('2', 'interrupted'), item('3', 'cancelled'), item('new', 'completed')];
  assert.deepEqual(downloadTransitions(running, after), { completed: ['1'], failed: ['2'] });
});
