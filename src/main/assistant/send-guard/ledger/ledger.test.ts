/*
 * Checks how chats are named, how the ledger is pruned, and what a start makes of a damaged,
 * unreadable or oddly filled file. The file tests drive a whole guard through a rig: they change
 * its file during a restart, then look at the status and at what a send answers. That answer is
 * "sent" or the name of the check that refused.
 */
import { mkdirSync, readdirSync, readFileSync, rmdirSync, rmSync, writeFileSync } from 'node:fs';
import { dirname } from 'node:path';
import { expect, test } from 'vitest';
import { prepareConsentedGuard, TG, WA } from '../../../../testing/fixtures/test-send-guard';
import { canonicalChatRef } from './digests';
import { emptyLedger, pruneLedger } from './ledger';

const HOUR = 3_600_000;

test.each([
  ['+62 812-0000-1111', '6281200001111@c.us'],
  ['0812 0000 1111', '6281200001111@c.us'],
  ['6281200001111@S.WhatsApp.net', '6281200001111@c.us'],
  ['120363700001-123456@G.US', '120363700001-123456@g.us'],
  ['\u202ASari\u00A0 Wulan\u202C', 'n:sariwulan'],
  ['12-34', 'n:12-34'],
  ['\u200B\uFEFF', null],
])('the chat %j is %j', (raw, canonical) => expect(canonicalChatRef(raw)).toBe(canonical));

test('pruning keeps the most recently active chats', () => {
  const now = 1_000 * HOUR;
  const ledger = emptyLedger('key');
  const chat = (lastIn: number) => ({ lastIn, lastOut: null, outSinceIn: 0 });
  // The times rise with the index, from 2,001 ms to 1 ms before now, so chat0 is the oldest of
  // these and the one that goes over the cap of 2,000. The single chat at time 0 goes by age, and
  // its emptied table goes with it. A second pass finds nothing more to drop.
  const recent = Array.from({ length: 2_001 }, (_, index) => [`chat${index}`, chat(now - 2_001 + index)]);
  ledger.chats = { [WA]: { old: chat(now - 192 * HOUR), ...Object.fromEntries(recent) }, [TG]: { old: chat(0) } };
  expect([pruneLedger(ledger, now), pruneLedger(ledger, now)]).toEqual([true, false]);
  expect(ledger.chats).toEqual({ [WA]: Object.fromEntries(recent.slice(1)) });
});

// The last column is how many hours of the pause survive. Torn text does not parse, so no pause
// can be saved from it. The other two parse but break the schema, and their pause is salvaged, the
// endless one cut to 72 hours.
test.each<[string, (text: string) => string, number | null]>([
  ['torn', (text) => text.slice(0, 100), null],
  ['of another version', (text) => text.replace('"v":1', '"v":2'), 24],
  ['holding an endless pause', (text) => text.replace(/"until":\d+/, '"until":9e15'), 72],
])('a file that is %s is set aside, and WhatsApp is held for an hour', async (_, damage, pauseHours) => {
  const rig = await prepareConsentedGuard();
  await rig.guard.pause(WA);
  await rig.restart(() => writeFileSync(rig.file, damage(readFileSync(rig.file, 'utf8'))));
  // This start reads the file that the one before wrote, so it shows that the salvaged pause and
  // the lock are stored in a form that loads.
  await rig.restart();
  expect(readdirSync(dirname(rig.file))).toContain(`sendguard.json.bad-${rig.now()}`);
  expect(rig.instance().pausedUntil).toBe(pauseHours && new Date(rig.now() + pauseHours * HOUR).toISOString());
  expect(await rig.send()).toBe('consent');
  await rig.consent();
  await rig.guard.resume(WA);
  expect([await rig.send(), await rig.send({ id: TG })]).toEqual(['limits', 'sent']);
  rig.timers.advance(HOUR);
  expect(await rig.send()).toBe('sent');
});

test('a file that cannot be read lets nothing through until the next start', async () => {
  const rig = await prepareConsentedGuard();
  // A directory in the file's place makes the read fail with an error other than "not found",
  // which would count as a first start.
  await rig.restart(() => {
    rmSync(rig.file);
    mkdirSync(rig.file);
  });
  rmdirSync(rig.file);
  await rig.consent();
  // Two hours outlast the lock, so what still refuses is the record that cannot be written. The
  // path is free again by now, and the empty folder shows that nothing was written there.
  rig.timers.advance(2 * HOUR);
  expect([await rig.send(), await rig.send({ id: TG })]).toEqual(['claim', 'claim']);
  expect(readdirSync(dirname(rig.file))).toEqual([]);
});

test('odd times and ids never make a file that the next start refuses', async () => {
  const rig = await prepareConsentedGuard();
  // Stored as they are, the negative, the fractional and the huge time would break the schema.
  for (const at of [-5, rig.now() - 0.5, Number.NaN, 1e300]) {
    rig.guard.observeIncoming(WA, `Chat ${at}`, at);
    expect(await rig.send({ origin: 'web', domLastIn: at })).toBe('sent');
  }
  expect(await rig.send({ id: '' })).toBe('claim');
  await rig.restart();
  // No lock means that the file was not set aside, and the four sends were all read back.
  expect([rig.guard.status().ledgerLockedUntil, rig.instance().usage.total.day]).toEqual([null, 4]);
});

test.each([
  [true, false],
  [false, true],
])('a service that leaves a list which was read cleanly (%s) keeps its consent: %s', async (isClean, isKept) => {
  // A list that was not read cleanly may have lost the service by itself, so its absence must not
  // cost the user's consent.
  const rig = await prepareConsentedGuard();
  rig.world.isRegistryClean = isClean;
  rig.remove(WA)();
  await rig.restart();
  expect(rig.instance().consent.sendRisk).toBe(isKept);
});
