/*
 * Drives the configuration sync through a signed-in test account, with a test server that holds
 * the versions and a test hub that emits hints. Each test changes something on the server, lets
 * time pass with desk.pass, and then compares what was applied with how many requests it took. The
 * counts matter as much as the values, since they show which path found the change: the public
 * document, the versions endpoint or a long poll. Document counts include the one read that
 * belongs to the sign-in, so two means one more since then.
 */
import { expect, test } from 'vitest';
import type { TopicVersions } from '../../../shared/online/remote-config';
import { startTestAccount } from '../../../testing/fixtures/test-account';

const DOCUMENT = '/v1/public/config';
const VERSIONS = '/v1/desktop/config/versions';
const MINUTE = 60_000;

/**
 * Empties desk.applied after the sign-in, so that the tests see just what is applied later. The
 * request counts are not reset.
 */
async function setup() {
  const desk = await startTestAccount();
  await desk.signIn();
  desk.applied.length = 0;
  const { configuration } = desk.rig.server;
  return Object.assign(desk, {
    configuration,
    change: (accounts_max: number) => configuration.change('chat_beta', { accounts_max }),
    // The default is evaluated at each call, so a bare hint() claims the versions the server has
    // at that moment.
    hint: (topics: TopicVersions = configuration.globalVersions()) =>
      desk.hub.events.hint.emit({ scope: topics.chat_logins ? 'install' : 'global', topics, spreadMs: 0 }),
  });
}
const limits = (accounts_max: number) => ({ accounts_max, quota_open: true });

test('a hint brings the change, which is reported until the sign-out', async () => {
  const desk = await setup();
  desk.change(2);
  desk.configuration.change('desktop_updates', { min_supported_version: '2.0.0' });
  desk.hint();
  desk.hint();
  await desk.pass(2_000);
  expect([desk.applied, desk.count(DOCUMENT), desk.count(VERSIONS)]).toEqual([[limits(2)], 2, 0]);
  expect([desk.account.status().updateRequired, desk.config.covers('chat_beta')]).toEqual([true, true]);
  expect(desk.hub.report?.applied()).toEqual(desk.configuration.globalVersions());
  await desk.account.logout({ clearLocalData: false });
  await desk.pass(20 * MINUTE);
  expect([desk.hub.report?.applied(), desk.config.mode(), desk.count(VERSIONS)]).toEqual([{}, 'off', 0]);
});

// The first change waits for the poll that follows about 15 quiet minutes. After the disconnect,
// polling starts at 30 s and repeats about every 45 s, so 32 s hold one poll and the next 90 s two
// more: 1 + 1 + 2 = 4.
test('without a hint the safety net finds it, and polling while the hub is down', async () => {
  const desk = await setup();
  desk.change(2);
  await desk.pass(16 * MINUTE);
  expect([desk.applied, desk.count(VERSIONS)]).toEqual([[limits(2)], 1]);
  desk.hub.set({ connection: 'disconnected' });
  desk.change(3);
  await desk.pass(32_000);
  expect([desk.applied.at(-1), desk.config.mode()]).toEqual([limits(3), 'hub_down']);
  await desk.pass(90_000);
  expect(desk.count(VERSIONS)).toBe(4);
});

test('while suspended a long poll brings it at once', async () => {
  const desk = await setup();
  desk.rig.server.accounts.change(desk.rig.account().id, { status: 'suspended' });
  desk.hub.set({ connection: 'disconnected' });
  desk.hub.events.accountInactive.emit();
  const soon = (read: () => unknown) => expect.poll(() => desk.pass(250).then(read), { interval: 10, timeout: 10_000 });
  await soon(() => desk.count('wait=25')).toBe(2); // the first has no tag to wait on
  desk.change(2);
  await soon(() => desk.applied).toEqual([limits(2)]);
  expect([desk.config.mode(), desk.count('wait=0')]).toEqual(['suspended', 0]);
});

// Fifty hints a second for 200 s. Twenty fruitless reads use up the budget, and with the one from
// the sign-in that makes 21. The real change comes without a hint: a distrusted hub shortens the
// versions poll to about 45 s, and its trusted claim is not held back by the flood pause.
test('10,000 false hints apply nothing and cost few fetches; a real change still arrives', async () => {
  const desk = await setup();
  for (let claim = 1; claim <= 10_000; claim++) {
    desk.hint({ chat_beta: 2 ** 50 + claim });
    if (claim % 50 === 0) await desk.pass(1_000);
  }
  expect([desk.applied, desk.count(DOCUMENT)]).toEqual([[], 21]);
  expect(desk.config.stats()).toMatchObject({
    fetches: { public: 21, logins: 0 },
    unproductive: { public: 20 },
    hubDistrusted: true,
    capPauses: 0,
  });
  expect(desk.logged.length).toBeLessThan(50);
  desk.change(2);
  await desk.pass(50_000);
  expect(desk.applied).toEqual([limits(2)]);
});

// One read and three retries per source give 1 + 4 documents and 4 version reads. The second round
// repeats the same claims and costs nothing, because 99 has been given up for both topics.
test('a claim that the API never shows is tried four times, and then no more', async () => {
  const desk = await setup();
  for (const _ of [1, 2]) {
    desk.hint({ features: 99 });
    desk.hint({ chat_logins: 99 });
    await desk.pass(10_000);
  }
  expect([desk.applied, desk.count(DOCUMENT), desk.count(VERSIONS)]).toEqual([[], 5, 4]);
  expect(desk.config.stats()).toMatchObject({ verifyGiveUps: 2, topics: { features: { want: 0, giveUp: 99 } } });
  desk.configuration.noteChatLoginsChanged(desk.account.installId());
  desk.hint(desk.configuration.versionsFor(desk.account.installId()).install);
  await desk.pass(2_000);
  expect(desk.applied).toEqual(['logins']);
});

// The refused chat_beta part must also stay out of the report, so the hub is still told version 1.
test('an invalid part keeps its last value, and the others are applied', async () => {
  const desk = await setup();
  desk.change(6);
  desk.configuration.change('desktop_updates', { min_supported_version: '0.5.0' });
  desk.hint();
  await desk.pass(10_000);
  expect([desk.applied, desk.account.status().minSupportedVersion]).toEqual([[], '0.5.0']);
  expect(desk.hub.report?.applied().chat_beta).toBe(1);
});
