/*
 * Checks the plain functions behind the update screens without rendering anything. The pill and
 * the mandatory phase are tested with tables, where each row gives the arguments and the expected
 * result, and the state goes into the failure message. The notice test depends on the order of its
 * calls, because each answer rests on what was asked before. The notes test reads package.json
 * from the working directory, so raising the version without writing its notes makes it fail.
 */
import assert from 'node:assert/strict';
import { readFileSync } from 'node:fs';
import { test } from 'vitest';
import type { UpdateState, UpdateStatus } from '../../../../shared/online/update-status';
import { isDueToday, isFirstTime } from './once-a-day';
import { releaseNotesFor } from './release-notes';
import { type MandatoryPhase, mandatoryPhase, type PillKind, updatePillState } from './update-words';

const status = (state: UpdateState, version: string | null = '0.6.0', changes = {}): UpdateStatus => ({
  state,
  version,
  progress: null,
  error: null,
  disabledReason: null,
  ...changes,
});

test('the pill tells what the person can do about, until it is put away', () => {
  // The columns are status, automatic updates, hidden keys and expected kind. The third row shows
  // that a key counts for its own kind only.
  const cases: Array<[UpdateStatus, boolean, string[], PillKind | null]> = [
    [status('downloaded'), true, [], 'ready'],
    [status('downloaded', '0.6.0', { seenVersion: '0.6.0' }), true, [], null],
    [status('downloading'), true, ['available 0.6.0'], 'downloading'],
    [status('downloading'), true, ['downloading 0.6.0'], null],
    [status('available'), true, [], null],
    [status('available'), false, [], 'available'],
    [status('error'), false, [], null],
    [status('available', null), false, [], null],
  ];
  for (const [given, isAutomatic, hidden, kind] of cases) {
    assert.equal(updatePillState(given, isAutomatic, hidden), kind, `${given.state} ${hidden}`);
  }
});

test('a version that is too old ends in the update, unless that is too old as well', () => {
  const cases: Array<[UpdateStatus, string | null, MandatoryPhase]> = [
    [status('disabled'), '0.6.0', 'manual'],
    [status('downloaded'), '0.6.0', 'ready'],
    [status('downloaded', '0.6.0-beta.1'), '0.6.0', 'too-old'],
    [status('downloading', '0.5.9'), '0.6.0', 'too-old'],
    [status('available'), null, 'available'],
    [status('idle'), '0.6.0', 'checking'],
    [status('not-available', null), '0.6.0', 'not-available'],
  ];
  for (const [given, required, phase] of cases) assert.equal(mandatoryPhase(given, required), phase, given.state);
});

test('a notice comes once, or once a day, also without storage', () => {
  // The second argument is what is remembered: the same '1>2' is refused the second time, while
  // '2>3' counts as new.
  assert.deepEqual([isFirstTime('a', '1>2'), isFirstTime('a', '1>2'), isFirstTime('a', '2>3')], [true, false, true]);
  const day = 86_400_000;
  // One millisecond later is still the same day and gives false. The last time lies before the
  // others, as after a clock was set back, and is due again.
  assert.deepEqual(
    [5 * day, 5 * day + 1, 6 * day, 2 * day].map((now) => isDueToday('b', 'x', now)),
    [true, false, true, true],
  );
});

test('a version has its notes in both languages, also while it is on trial', () => {
  const { version } = JSON.parse(readFileSync('package.json', 'utf8'));
  // The beta suffix must lead to the notes of the plain version.
  const [id, en] = [releaseNotesFor(version, 'id'), releaseNotesFor(`${version}-beta.3`, 'en')];
  assert.ok(id.length > 0 && id.length === en.length && id[0] !== en[0]);
  // 'constructor' makes sure that a name inherited from Object.prototype finds no notes.
  for (const unknown of ['', null, '0.4.1', 'constructor']) assert.deepEqual(releaseNotesFor(unknown, 'en'), []);
});
