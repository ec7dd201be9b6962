/*
 * Pins down how calls are told from notifications, dialogs, popup addresses and titles, and which
 * probe answers are accepted. Each case feeds plain values to one pure function, so neither a page
 * nor a timer is needed. Near misses stand beside the matches, because a false call is as wrong as
 * an unseen one.
 */
import assert from 'node:assert/strict';
import { test } from 'vitest';
import { callerInDialog, matchCallNotification } from './call-phrases';
import { isCallPopupUrl, titleSuggestsRinging } from './call-windows';
import { parseProbeResult } from './dialog-probe';

/**
 * The expected text is class, kind and caller joined by spaces, with null parts left out:
 * "incoming video" means that no caller was accepted.
 */
const notifications: Array<[type: string, title: string, body: string, expected: string]> = [
  ['whatsapp', 'Ana', 'Incoming voice call', 'incoming voice Ana'],
  ['whatsapp-business', 'Ana', 'Panggilan video tak terjawab', 'missed video Ana'],
  ['whatsapp', 'WhatsApp (2)', 'Incoming video call', 'incoming video'],
  ['whatsapp', 'kerja', 'Incoming video call', 'incoming video'],
  ['whatsapp', '+62 812 0000 001', 'Incoming video call', 'incoming video'],
  ['whatsapp', '٠٨١٢٣٤٥', 'Incoming video call', 'incoming video'],
  ['whatsapp', 'Ana', 'Incoming voice call from Ana', 'none'],
  ['telegram', 'Incoming call', 'Ana\nTelegram', 'incoming Ana'],
  ['messenger', 'Ana', 'is calling you', 'incoming Ana'],
  ['slack', 'Ana', 'Incoming call', 'none'],
];
for (const [type, title, body, expected] of notifications) {
  test(`${type}: "${title}", "${body}"`, () => {
    // "Kerja" is the user's name for the service in every row, which is why the title "kerja"
    // yields no caller.
    const { class: found, kind, caller } = matchCallNotification(type, { title, body }, 'Kerja');
    assert.equal([found, kind, caller].filter((part) => part !== null).join(' '), expected);
  });
}

test('a dialog names a person, not itself', () => {
  const service = { type: 'telegram', name: 'Kerja' };
  // Only the first is a person; the rest are two headings, a brand, the service's own name, a
  // telephone number and nothing.
  const names = ['Ana', 'Incoming call', 'Panggilan suara', 'telegram', 'KERJA', '08123456', null];
  assert.deepEqual(
    names.map((name) => callerInDialog(name, service)),
    ['Ana', null, null, null, null, null, null],
  );
});

test('only call windows of the services that open some', () => {
  const room = 'https://www.messenger.com/groupcall/ROOM/';
  assert.equal(isCallPopupUrl('messenger', room), true);
  assert.equal(isCallPopupUrl('instagram', 'https://instagram.com/call/?id=1'), true);
  // Each breaks a different rule: scheme, user name in the address, lookalike host, other path,
  // longer path, no web address.
  const others = [
    'http://www.messenger.com/groupcall/ROOM/',
    'https://ana@www.messenger.com/groupcall/ROOM/',
    'https://notmessenger.com/groupcall/ROOM/',
    'https://www.messenger.com/messages/',
    'https://instagram.com/call/more',
    'about:blank',
  ];
  for (const address of others) assert.equal(isCallPopupUrl('messenger', address), false, address);
  // The address that passed for messenger fails here through the service type alone.
  assert.equal(isCallPopupUrl('whatsapp', room), false);
});

test('titles that ring', () => {
  const rings = (type: string, title: string) => titleSuggestsRinging(type, title);
  assert.equal(rings('instagram', 'Ana is video calling you'), true);
  assert.equal(rings('slack', 'Ana is video calling you'), false);
  assert.equal(rings('slack', '(2) Panggilan suara masuk'), true);
  // The filler is 600 characters long, so the phrase lies beyond the 512 that are read.
  assert.equal(rings('slack', `${'x '.repeat(300)}incoming call`), false);
  assert.equal(rings('slack', 'Missed call'), false);
});

test('an answer of the page is taken only in its exact form', () => {
  const answer = { ringing: true, kind: 'voice', caller: 'Ana' };
  assert.deepEqual(parseProbeResult(answer), answer);
  // A name without a ringing dialog is dropped, though the answer itself stays valid.
  assert.equal(parseProbeResult({ ...answer, ringing: false })?.caller, null);
  const wrong = [
    null,
    [],
    { ...answer, more: 1 },
    { ...answer, kind: 'audio' },
    { ...answer, caller: 'x'.repeat(257) },
  ];
  // Wrong types, an extra key, an unlisted kind and an overlong caller each spoil the whole
  // answer; nothing is repaired.
  for (const raw of wrong) assert.equal(parseProbeResult(raw), null);
});
