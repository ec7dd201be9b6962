import { readFileSync } from 'node:fs';
import { expect, test } from 'vitest';
import { prepareConsentedGuard, WA } from '../../../../testing/fixtures/test-send-guard';

const HOUR = 3_600_000;
const SARI = { refs: ['Sari'], domLastIn: null };
const OFFER = 'Half price on all shoes today';

test('the assistant only replies, to a chat that has written within the window under any of its names', async () => {
  const rig = await prepareConsentedGuard();
  expect(await rig.send(SARI)).toBe('reply_window');
  expect(await rig.send({ refs: ['\u200B'] })).toBe('reply_window');
  expect(await rig.send({ domLastIn: rig.now() - 24 * HOUR - 1 })).toBe('reply_window');
  expect(await rig.send({ ...SARI, origin: 'web' })).toBe('sent');
  expect(await rig.send({ ...SARI, domInAfterOut: true })).toBe('sent');
  rig.guard.observeIncoming(WA, '+62 812-0000-1111', rig.now());
  await rig.restart();
  expect(await rig.send({ refs: ['Budi', '6281200001111@c.us'], domLastIn: null })).toBe('sent');
});

test('unanswered messages count until the chat writes, also when their sends are long forgotten', async () => {
  const rig = await prepareConsentedGuard();
  const send = () => rig.send({ ...SARI, origin: 'web' });
  for (let day = 0; day < 3; day++) {
    expect(await send()).toBe('sent');
    rig.timers.advance(26 * HOUR);
  }
  expect(await send()).toBe('unanswered');
  rig.guard.observeIncoming(WA, 'sari', rig.now());
  expect(await send()).toBe('sent');
});

test('the same text goes to only so many chats, however it is dressed up; a short one may repeat', async () => {
  const rig = await prepareConsentedGuard();
  rig.setPolicy({ duplicate_text_max: 1, ai_per_minute: 10 });
  expect(await rig.send({ refs: ['Sari'], text: OFFER })).toBe('sent');
  expect(await rig.send({ refs: ['Sari'], text: OFFER })).toBe('sent');
  expect(await rig.send({ text: ` HALF  pri\u200Bce on all shoes today` })).toBe('same_text');
  const short = '😀'.repeat(19);
  expect([await rig.send({ text: short }), await rig.send({ text: short })]).toEqual(['sent', 'sent']);
  expect(readFileSync(rig.file, 'utf8')).not.toMatch(/sari|shoes/i);
});

test('new contacts need their consent, their option and room in the quota', async () => {
  const rig = await prepareConsentedGuard();
  const send = () => rig.send({ origin: 'web', newContact: true });
  const allow = () => rig.guard.setOptions(WA, { newContacts: true });
  expect(await allow()).toEqual({ ok: false, reason: 'consent_required' });
  await rig.consent('wa_new_contacts');
  expect(await send()).toBe('new_contact');
  rig.setPolicy({ new_contacts_per_day: 0 });
  expect(await allow()).toEqual({ ok: false, reason: 'new_contacts_disabled' });
  rig.setPolicy({ new_contacts_per_day: 1 });
  await allow();
  expect([await send(), await send()]).toEqual(['sent', 'new_contact']);
  rig.timers.advance(24 * HOUR);
  expect(await send()).toBe('sent');
});

test('a claim is on the disk before it answers, once; a release takes it back', async () => {
  const rig = await prepareConsentedGuard();
  rig.setPolicy({ total_per_minute: 1 });
  const before = readFileSync(rig.file, 'utf8');
  const ticket = await rig.ticket({ origin: 'web' });
  expect([ticket.exec.claim(SARI, OFFER, false), ticket.exec.claim(SARI, OFFER, false)]).toEqual([null, null]);
  expect(JSON.parse(readFileSync(rig.file, 'utf8')).sends[WA]).toHaveLength(1);
  ticket.release();
  ticket.commit({ chatRef: 'Sari', text: OFFER, newContact: false });
  expect(JSON.parse(readFileSync(rig.file, 'utf8'))).toEqual({ ...JSON.parse(before), chats: { [WA]: {} } });
});

test('a claim checks again what has changed since the preflight', async () => {
  const rig = await prepareConsentedGuard();
  const ticket = await rig.ticket({ origin: 'web' });
  await rig.guard.pause(WA);
  expect(ticket.exec.claim(SARI, 'Hi', false)).toMatchObject({ check: 'pause' });
});

test('what cannot be written is refused and leaves no trace; what may have gone out counts without a claim', async () => {
  const rig = await prepareConsentedGuard();
  rig.setPolicy({ unanswered_max: 1 });
  rig.world.isWritable = false;
  expect(await rig.send({ ...SARI, origin: 'web' })).toBe('claim');
  rig.world.isWritable = true;
  expect(rig.instance().usage.total.day).toBe(0);
  (await rig.ticket()).commit({ chatRef: 'Sari', text: 'Hi', newContact: false });
  await rig.restart();
  expect(await rig.send({ ...SARI, origin: 'web' })).toBe('unanswered');
});
