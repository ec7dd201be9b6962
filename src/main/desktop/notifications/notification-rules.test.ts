import assert from 'node:assert/strict';
import { test } from 'vitest';
import { DEFAULT_SETTINGS } from '../../../shared/app/settings';
import { accountTitle, messageContent } from './notification-content';
import { decideNative, type GateVerdict, gateNotice, type ShowFacts, type ShowVerdict } from './notification-rules';

const NOON = new Date(2026, 5, 1, 12);
const service = { enabled: true, muted: false, snoozeUntil: null, notificationPreview: 'default' } as const;
const usual: ShowFacts = { settings: DEFAULT_SETTINGS, service, at: NOON, isWorkspaceMuted: false, isInView: false };
const quiet = { ...DEFAULT_SETTINGS, doNotDisturb: { ...DEFAULT_SETTINGS.doNotDisturb, enabled: true } };
const off = { ...quiet, notifications: { ...DEFAULT_SETTINGS.notifications, enabled: false } };
const until = (ms: number) => ({ ...service, snoozeUntil: new Date(NOON.getTime() + ms).toISOString() });

const verdicts: Array<[string, Partial<ShowFacts>, ShowVerdict]> = [
  ['usual', {}, 'show'],
  ['all notifications are off', { settings: off, service: { ...service, muted: true } }, 'switched_off'],
  ['the service is disabled', { service: { ...service, enabled: false, muted: true } }, 'service_disabled'],
  ['the service is muted', { service: { ...service, muted: true } }, 'muted'],
  ['its workspace is muted', { isWorkspaceMuted: true, settings: quiet }, 'workspace_muted'],
  ['snoozed', { service: until(1), settings: quiet }, 'snoozed'],
  ['the snooze is over', { service: until(0) }, 'show'],
  ['the snooze is no time', { service: { ...service, snoozeUntil: 'soon' } }, 'show'],
  ['do not disturb', { settings: quiet, isInView: true }, 'do_not_disturb'],
  ['in view', { isInView: true }, 'in_view'],
];
for (const [name, facts, verdict] of verdicts) {
  test(name, () => assert.equal(decideNative({ ...usual, ...facts }), verdict));
}

test('a muted lock wins over the privacy screen, which wins over a hidden lock', () => {
  const cases: Array<[...Parameters<typeof gateNotice>, GateVerdict]> = [
    ['hold', 'muted', 'drop'],
    ['hold', 'hidden', 'hold'],
    ['generic', 'hidden', 'generic'],
    [null, 'hidden', 'hidden'],
    [null, null, 'open'],
  ];
  for (const [privacy, lock, verdict] of cases) assert.equal(gateNotice(privacy, lock), verdict);
});

test('texts are cleaned, and cut between characters', () => {
  const { title, body } = messageContent({ title: ` \tAna\tB\n${'🙂'.repeat(300)}`, body: ' \0 ' }, 'Work', 'en');
  assert.equal(title, `Ana B\n${'🙂'.repeat(249)}…`);
  assert.equal(body, 'New message');
  assert.equal(messageContent({ title: '', body: 'x' }, ' ', 'en').title, 'Halvana');
});

test('the account is named only where it tells something', () => {
  assert.equal(accountTitle('Alice', 'Work', 2, 'id'), 'Alice · Work');
  assert.equal(accountTitle('Alice', 'Work', 1, 'id'), 'Alice');
  assert.equal(accountTitle('Work', 'Work', 2, 'id'), 'Work');
  assert.equal([...accountTitle('a'.repeat(300), 'b'.repeat(80), 2, 'id')].length, 256);
});
