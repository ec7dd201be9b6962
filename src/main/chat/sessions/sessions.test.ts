// Chat sessions with real engines on the real relay and account API, driven by the requests of the page.
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { startSessionWorld } from '../../../testing/chat/chat-sessions';
import { until } from '../../../testing/desk/private-desktop';

/**
 * A new world for each test, so accounts, devices and logs of one don't reach the next.
 */
let world: Awaited<ReturnType<typeof startSessionWorld>>;
// The engines and the relay are real, and some tests enrol several accounts, so each gets two
// minutes.
vi.setConfig({ testTimeout: 120_000 });
beforeEach(async () => {
  world = await startSessionWorld();
});
afterEach(async () => {
  // Stopping returns a list that must be empty, so what is left over at the end fails a test whose
  // own checks passed.
  expect(await world.stop()).toEqual([]);
});

// Follows one message from the sender to the other's notification, text and badge. The log is read
// last, when every step has had its chance to write into it.
test('two accounts join the beta, take names, find each other and chat', async () => {
  const budi = await world.enrol('Budi');
  const sari = await world.enrol('Sari');
  await sari.expectOk(sari.requests['hvchat:claimUsername']('sari_w'));
  const found = await budi.expectOk(budi.requests['hvchat:lookupUser']('@sari_w'));
  expect(found).toEqual({ account_id: sari.id, username: 'sari_w', display_name: 'Sari' });
  // A name that nobody has is an answer with null, not an error.
  expect(await budi.requests['hvchat:lookupUser']('nobody_here')).toEqual({ ok: true, value: null });

  const conversation_id = await world.converse(budi, found!.account_id);
  await budi.expectOk(budi.requests['hvchat:sendMessage']({ conversation_id, text: 'Halo Sari' }));
  await until(() => sari.notices.length > 0, 'a notification');
  expect(sari.notices[0]).toMatchObject({ title: 'Budi', body: 'Halo Sari', privateTitle: 'HV Chat' });
  expect(await sari.texts(conversation_id)).toEqual(['Halo Sari']);
  expect(sari.session.badgeCount()).toBe(1);
  // Reading up to this position is what brings the badge from 1 to 0, and the drop is awaited
  // because it does not come with the answer.
  await sari.expectOk(sari.requests['hvchat:markRead'](conversation_id, 2));
  await until(() => sari.session.badgeCount() === 0, 'the end of the badge');
  const secrets = /Budi|Sari|sari_w|Halo|eyJ|[0-9a-f]{64}/; // names, texts, tokens and keys
  // Filtering instead of a plain yes or no makes a failure show the very lines that gave something
  // away.
  expect([...budi.logged, ...sari.logged].filter((line) => secrets.test(line))).toEqual([]);
});

// Walks through the refusals in order before the approval succeeds: no preview yet, then too soon
// after it. Afterwards the second computer is put out again and must stop counting.
test('a second computer is let in by its code, though not at once; the first is told, and can put it out', async () => {
  const accountId = world.newAccount('Budi');
  world.rig.server.chat.beta.invite(accountId);
  // The same account twice makes two computers of one user, not two users.
  const [first, second] = [await world.add({ accountId }), await world.add({ accountId })];
  for (const { session, phase } of [first, second]) {
    session.start();
    await phase('needs_enroll'); // the second one is there before the account has any device
  }
  await first.expectOk(first.requests['hvchat:setDisplayName']('Budi'));
  await first.expectOk(first.requests['hvchat:enrollFirst']('First'));
  // Reading the state as the page does marks the screen as ready, and alerts that were held go out
  // shortly after. The new device's alert is awaited further down.
  first.requests['hvchat:readState']();
  const { code } = await second.expectOk(second.requests['hvchat:linkStartNew']('Laptop'));

  expect(await first.requests['hvchat:linkApprove']({ code })).toMatchObject({ detail: 'link_preview_required' });
  expect(await first.expectOk(first.requests['hvchat:linkPreview']({ code }))).toMatchObject({ label: 'Laptop' });
  // The preview alone is not enough: an approval right after it is told to wait.
  expect(await first.requests['hvchat:linkApprove']({ code })).toMatchObject({ detail: 'link_confirm_wait' });
  // Moves this computer's clock on by 5 seconds, so the test gets past the waiting time without
  // spending it.
  first.desk.aheadMs += 5_000;
  const { device_id } = await first.expectOk(first.requests['hvchat:linkApprove']({ code }));
  await second.phase('ready');
  // Being let in does not hand over everything: only the first computer holds the AIK, which is
  // why the second one's attempt to revoke is refused below.
  expect([first, second].map(({ session }) => session.state().holdsAik)).toEqual([true, false]);

  // Only events about an added device count here; other device events give an empty list and drop
  // out.
  const alertsOf = ({ events }: typeof first) =>
    events.flatMap((event) => (event.type === 'devices' && event.added ? [event.added.device_id] : []));
  await until(() => alertsOf(first).includes(device_id), 'the alert');
  expect(await second.requests['hvchat:revokeDevice'](first.session.state().deviceId!)).toMatchObject({
    detail: 'aik_not_on_device',
  });
  const sari = await world.enrol('Sari');
  const conversation_id = await world.converse(sari, first.session.state().accountId!);
  await sari.expectOk(sari.requests['hvchat:sendMessage']({ conversation_id, text: 'Halo' }));
  await until(() => second.session.badgeCount() === 1, 'the badge');
  await first.expectOk(first.requests['hvchat:revokeDevice'](device_id));
  await second.phase('ended');
  // The unread message was never read on this device, so the 0 comes from the end of its chat.
  expect(second.session.badgeCount()).toBe(0);
  expect(second.session.state().sessionEnded).toBe('device_revoked');
  // Compared as a whole list, so a second alert for the same device, or one caused by its removal,
  // would fail here.
  expect(alertsOf(first)).toEqual([device_id]);
});

// The new computer can't enrol as a first one, since the account has an identity. It needs a reset
// that was requested, and the right code for it.
test('an identity that is started over leaves the old device outside', async () => {
  const old = await world.enrol('Budi');
  const { resets } = world.rig.server.chat;
  const fresh = await world.add({ accountId: old.accountId });
  fresh.session.start();
  await fresh.phase('needs_enroll');
  const reset = (code: string) => fresh.requests['hvchat:identityReset']({ label: 'New', code });
  expect(await fresh.requests['hvchat:enrollFirst']('New')).toMatchObject({ detail: 'account_has_identity' });
  // Before any request the reset is not ready, whatever the code. The same wrong code after the
  // request gives a different error.
  expect(await reset('WRONG')).toMatchObject({ error: 'reset_not_ready' });

  resets.request(old.accountId);
  const code = resets.makeCode(old.accountId);
  expect(await reset('WRONG')).toMatchObject({ error: 'reset_code_invalid' });
  await fresh.expectOk(reset(code));
  expect(fresh.session.state()).toMatchObject({ phase: 'ready', holdsAik: true });
  // The old device was not touched by the test; it learns of its end by itself.
  await old.phase('ended');
  expect(old.session.state().sessionEnded).toBe('identity_reset');
  // A retry must not revive it: after an identity reset retryStart leaves an ended chat as it is.
  expect((await old.requests['hvchat:retryStart']()).phase).toBe('ended');
});

// Two ways of losing the chat, with the same text read back after each to show that the local data
// outlived it.
test('who signs out is out, and finds everything again; who loses the beta keeps the data', async () => {
  const budi = await world.enrol('Budi');
  const sari = await world.enrol('Sari');
  const conversation_id = await world.converse(budi, sari.id);
  await budi.expectOk(budi.requests['hvchat:sendMessage']({ conversation_id, text: 'Halo' }));

  budi.desk.signedInId = null;
  budi.tellAccount();
  await budi.phase('off');
  // The request is refused as soon as no chat runs, rather than answered from what is still on
  // disk.
  expect(await budi.requests['hvchat:readConversations']()).toEqual({ ok: false, error: 'unavailable' });
  budi.desk.signedInId = budi.accountId;
  budi.tellAccount();
  await budi.phase('ready');
  expect(await budi.texts(conversation_id)).toEqual(['Halo']);

  world.rig.server.chat.beta.revoke(budi.accountId);
  // The server's change reaches the session once the account is read again, so this call follows
  // both the revocation and the new invitation.
  budi.readAccount();
  await budi.phase('no_access');
  expect(budi.session.state().betaRevoked).toBe(true);
  world.rig.server.chat.beta.invite(budi.accountId);
  budi.readAccount();
  await budi.phase('ready');
  expect(await budi.texts(conversation_id)).toEqual(['Halo']);
});
