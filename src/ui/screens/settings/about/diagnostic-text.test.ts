/*
 * Checks that diagnosticText leaves out malformed automation entries and sorts the rest.
 */
import assert from 'node:assert/strict';
import { test } from 'vitest';
import { diagnosticText } from './diagnostic-text';

test('odd automation names stay out of the six lines', () => {
  const lines = diagnosticText({
    info: {
      name: 'Halvana',
      version: '1.0.0',
      isPackaged: true,
      hostVersion: '1',
      chrome: '156',
      platform: 'linux',
      arch: 'x64',
      locale: 'id',
    },
    connection: 'connected',
    listsVersion: null,
    selectors: { whatsapp: '2026.1', telegram: 'v3', Upper: '1', long: '1'.repeat(33), lines: '1\nhub: fine' },
  }).split('\n');
  // Upper fails on its capital, long on 33 characters where 32 fit, lines on its line break.
  assert.deepEqual(lines.slice(3), ['hub: connected', 'filters: -', 'automation: telegram v3, whatsapp 2026.1']);
});
