/*
 * Runs the owner gate inside a whole test account, with a hub, a server, local services and a real
 * `owner.json` in its user data folder. Most cases bring about a mismatch, either by a second
 * sign-in or by writing a foreign owner into the file, and then try the choices of `resolve`. The
 * others cover wipes outside the gate and files that cannot be used. A restart makes the gate
 * judge the file anew, and `desk.world` holds the switches that make a step fail.
 */
import { randomUUID } from 'node:crypto';
import { existsSync, mkdirSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { startTestAccount } from '../../../testing/fixtures/test-account';
import { ownerBlocks } from './contract';
import { createOwnerFile, ownerOf } from './owner-file';

/** The owner has signed out and left the data; somebody else signs in. */
async function secondAccount() {
  const desk = await startTestAccount();
  await desk.signIn();
  // The data must stay: without any, the gate would make the second account the owner and no
  // mismatch would arise.
  await desk.account.logout({ clearLocalData: false });
  await desk.signIn(desk.rig.server.accounts.create({ email: 'second@example.org', name: 'Second' }).id);
  return desk;
}

test('another account is held, also after a restart, and leaves the data to its owner', async () => {
  const desk = await secondAccount();
  await desk.restart();
  expect([desk.owner.state(), desk.owner.hint()]).toEqual(['mismatch', 't•••@example.org']);
  await desk.pass(2_000);
  expect(desk.hub.status().device).toBeNull();
  // The file holds a digest, so the account's id must not be found in it.
  expect(readFileSync(join(desk.userData, 'owner.json'), 'utf8')).not.toContain(desk.rig.account().id);
  // Signing out keeps the data, so the first owner comes back to the same single service.
  await desk.owner.resolve('signout');
  await desk.signIn();
  expect([desk.owner.state(), desk.world.services.length]).toEqual(['ok', 1]);
});

test('data that came from another computer goes on with the owner, and nothing is deleted', async () => {
  const desk = await startTestAccount({ isOwners: true });
  await desk.signIn();
  const bring = async (id: string) => {
    createOwnerFile(desk.userData, Date.now).write(ownerOf({ id, email: 'sari@example.org' }));
    // The gate judges an account once per sign-in, so the changed file counts only after a
    // restart.
    await desk.restart();
    expect([desk.owner.state(), desk.owner.hint()]).toEqual(['mismatch', 's•••@example.org']);
  };
  await bring(desk.rig.account().id); // which somebody has here
  expect(await desk.owner.mayAdopt()).toBe(false);
  await expect(desk.owner.resolve('adopt')).rejects.toMatchObject({ code: 'forbidden' });

  // No account has this random id. Offline the answer is still no, because adopting needs the
  // server's word.
  await bring(randomUUID());
  desk.world.isOnline = false;
  expect(await desk.owner.mayAdopt()).toBe(false);
  desk.world.isOnline = true;
  expect(await desk.owner.mayAdopt()).toBe(true);
  await desk.owner.resolve('adopt');
  // The restart shows that the adoption reached the file and was not just held in memory.
  await desk.restart();
  expect([desk.owner.state(), desk.owner.hint(), desk.world.services.length]).toEqual(['ok', 'o•••@localhost', 1]);
});

test('only a whole wipe makes it the owner, and never while a service is locked', async () => {
  const desk = await secondAccount();
  // The lock is checked before the first step of the wipe, so the service is still there after the
  // refusal.
  desk.world.lockPin = '1234';
  await expect(desk.owner.resolve('wipe')).rejects.toMatchObject({ code: 'locked' });
  expect(desk.world.services).toHaveLength(1);
  Object.assign(desk.world, { lockPin: null, wipeFails: true });
  await expect(desk.owner.resolve('wipe')).rejects.toMatchObject({ code: 'storage_failed' });
  expect(desk.owner.state()).toBe('mismatch');
  desk.world.wipeFails = false;
  await desk.owner.resolve('wipe');
  await desk.pass(0);
  expect([desk.owner.hint(), desk.hub.status().connection]).toEqual(['s•••@example.org', 'connected']);
});

test("the wipe ends the former owner's pairing by a typed code, before the link may open again", async () => {
  const desk = await secondAccount();
  const { hub } = desk;
  hub.set({ connection: 'disconnected', device: { deviceId: 'former', name: 'PC', userRef: 'user', pairedAt: '' } });
  const { unpair } = hub;
  // A plain error carries no text for the user, so the gate answers with its own `storage_failed`.
  hub.unpair = () => Promise.reject(new Error('The disk is stuck'));
  await expect(desk.owner.resolve('wipe')).rejects.toMatchObject({ code: 'storage_failed' });
  // The data goes first and the pairing second. Although nothing is left, the same account is not
  // judged again, so the mismatch stays until a wipe succeeds as a whole.
  expect([desk.owner.state(), desk.world.services]).toEqual(['mismatch', []]);

  hub.unpair = unpair;
  // Notes the device at the moment of the change: a single null means that the pairing had ended
  // before the gate opened.
  const devicesWhenFreed: unknown[] = [];
  desk.owner.onChange(() => devicesWhenFreed.push(hub.status().device));
  await desk.owner.resolve('wipe');
  expect([desk.owner.state(), devicesWhenFreed]).toEqual(['ok', [null]]);
});

test('a wipe at the gate, which changes nothing of the account, frees the computer', async () => {
  const desk = await startTestAccount();
  await desk.signIn();
  // The second round runs with nobody signed in. The file must go then too, once no data is left.
  for (const clearLocalData of [false, true]) {
    await desk.account.logout({ clearLocalData });
    expect(existsSync(join(desk.userData, 'owner.json'))).toBe(!clearLocalData);
  }
});

test('a wipe that was cut off is finished by the next start, unless somebody has signed in', async () => {
  const desk = await startTestAccount();
  await desk.signIn();
  desk.world.isWipeUnfinished = true; // the former owner's: this one was asked, and has not answered yet
  await desk.restart();
  await desk.pass(1_000);
  expect(desk.world.services).toHaveLength(1);

  // Now nobody is signed in, so the next start may finish the wipe and clear its mark.
  await desk.account.logout({ clearLocalData: false });
  await desk.restart();
  await desk.pass(1_000);
  expect([desk.world.services, desk.world.isWipeUnfinished]).toEqual([[], false]);
});

// `{"v":1}` is valid JSON but lacks the other fields, so it is set aside and the account adopted.
// A folder at the path cannot be read as a file, so the owner stays unknown, which does not block.
test.for<[string, (path: string) => void, string]>([
  ['damaged', (path) => writeFileSync(path, '{"v":1}'), 'ok'],
  ['unreadable', (path) => mkdirSync(path), 'unknown'],
])('a file that is %s holds nobody', async ([, spoil, state]) => {
  const desk = await startTestAccount();
  // Done before the first sign-in, while the path is free; `mkdirSync` would throw on an existing
  // file.
  spoil(join(desk.userData, 'owner.json'));
  await desk.signIn();
  expect([desk.owner.state(), ownerBlocks(desk.owner), desk.hub.status().connection]).toEqual([
    state,
    false,
    'connected',
  ]);
});
