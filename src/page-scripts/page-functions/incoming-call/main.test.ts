// @vitest-environment happy-dom
import assert from 'node:assert/strict';
import { test } from 'vitest';
import callDomProbePage from './main';

const SELECTORS = {
  version: '',
  container: ['[data-testid="call"]', ':::unknown', '.ringing'],
  accept: ['.yes'],
  decline: ['.no'],
  video: ['.camera'],
  caller: ['.name'],
  videoWords: ['video'],
  voiceWords: ['suara'],
};
const NOTHING = { ringing: false, kind: null, caller: null };
const around = (steps: number, inside: string) => `${'<div>'.repeat(steps)}${inside}${'</div>'.repeat(steps)}`;
const buttons = (steps: number) => `${around(steps, '<b class="yes">Y</b>')}<b class="no">N</b>`;

const pages: Array<[string, string, object]> = [
  ['a dialog', '<p class="ringing">Panggilan suara</p>', { ringing: true, kind: 'voice', caller: null }],
  [
    'with a caller and a camera',
    '<p class="ringing"><i class="camera"></i><i class="name" title="Ana">An…</i></p>',
    { ringing: true, kind: 'video', caller: 'Ana' },
  ],
  [
    'hidden',
    '<div aria-hidden="true"><p class="ringing">x</p></div><div hidden><p class="ringing">x</p></div>',
    NOTHING,
  ],
  ['not displayed', '<p class="ringing" style="display: none">x</p>', NOTHING],
  [
    'two buttons in a labelled box',
    `<div role="dialog" aria-label="Incoming video"><i class="name">Ana</i><div>${buttons(3)}</div></div>`,
    { ringing: true, kind: 'video', caller: 'Ana' },
  ],
  ['a lone button', '<b class="yes">Y</b>', NOTHING],
  ['buttons far apart', `<div>${buttons(8)}</div>`, NOTHING],
];
for (const [name, html, expected] of pages) {
  test(name, () => {
    document.body.innerHTML = html;
    assert.deepEqual(callDomProbePage(SELECTORS), expected);
  });
}
