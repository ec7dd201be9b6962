// Two computers form a group through the page, and meet everything that it can tell.
import { randomBytes } from 'node:crypto';
import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { parseSyncCode } from '../../main/online/sync/group/sync-code';
import { deriveSyncKeys } from '../../main/online/sync/group/sync-keys';
import { decryptSyncPayload, encryptSyncPayload } from '../../main/online/sync/group/sync-payload';
import { restingService, syncPageOf } from '../desk/sync-page';
import { invoke, startTwoApplications } from '../desk/two-applications';
import { call, pairThroughAccount, signIn } from '../fixtures/scripted-desktop';

const PATIENTLY = { timeout: 30_000 };

test('every notice is reached, and its buttons work', { timeout: 280_000 }, async () => {
  const services = [...'ABCDEFGHIJKLMN'].map(restingService);
  const { first, second, rig, stop } = await startTwoApplications(
    { services, settings: { theme: 'light' } },
    { services: [{ ...services[0]!, id: 'custom-bbbbbb' }] },
  );
  onTestFinished(stop);
  const [one, two] = [syncPageOf(first), syncPageOf(second)];
  const syncNow = () => invoke(first, 'sync:now');
  const state = (text: string) => first.ui.getByRole('status').filter({ hasText: text }).first().waitFor();

  async function takeCode() {
    const code = (await first.ui.getByRole('img', { name: /^HVS1/ }).textContent())!;
    await one.check('sync-code');
    await one.use('checkbox', /saved this code/);
    await one.press('Done');
    return code;
  }
  await one.open('Sync');
  await one.press(/^What gets synced/);
  await one.check('sync-off');
  await one.press('Create sync group');
  const code = await takeCode();
  await two.open('Sync');
  await two.fill('Sync code', code.toLowerCase());
  await two.press('Join');
  await two.sees('Data version');
  expect(await two.names()).toEqual(await one.names());
  await two.check('sync-joined');

  // The hub's document, as another member sees it.
  const keys = deriveSyncKeys(parseSyncCode(code)!);
  const deviceOf = async (accountId: string) =>
    (await pairThroughAccount(rig.origin, (await signIn(rig.server, accountId)).access_token)).token;
  let device = await deviceOf(rig.account().id);
  const ask = (method: string, body?: object, headers = {}) =>
    call(rig.origin, `/v1/sync/${keys.groupId}`, {
      method,
      body,
      token: keys.authKey.toString('base64url'),
      headers: { 'X-HV-Device-Token': device, ...headers },
    });
  async function read() {
    const { ciphertext, nonce } = (await ask('GET')).json;
    return JSON.parse(decryptSyncPayload(Buffer.from(ciphertext, 'base64'), Buffer.from(nonce, 'base64'), keys));
  }
  async function write(doc: object) {
    const { ciphertext, nonce } = encryptSyncPayload(JSON.stringify(doc), keys);
    const body = { ciphertext: ciphertext.toString('base64'), nonce: nonce.toString('base64') };
    await ask('PUT', body, { 'If-Match': String((await ask('GET')).json.version ?? 0) });
  }
  const oldDoc = await read();

  async function removeHalf() {
    const ids = services.slice(0, 7).map(({ id }) => id);
    await Promise.all(ids.map((id) => invoke(first, 'services:remove', id, { clearData: false })));
    await one.sees('7 services are missing');
  }
  await removeHalf();
  await one.check('sync-held');
  await one.press('Restore from group');
  await expect.poll(one.names, PATIENTLY).toHaveLength(14);
  await removeHalf();
  await one.press('Delete on all computers too');
  await one.press('Delete on all computers');
  await expect.poll(two.names, PATIENTLY).toEqual([...'HIJKLMN']);

  await write(oldDoc);
  await syncNow(); // before the other computer has mended it
  await one.sees('Older data from the server');
  const doc = await read();
  doc.entities.services['future-000001'] = { data: { type: 'future', name: 'Future' }, updatedAt: Date.now() };
  await write(doc);
  await one.sees('1 change from another computer');

  const setStyles = (style: () => string) =>
    Promise.all(
      services.slice(7).map(({ id }) => invoke(first, 'services:update', id, { appearance: { customCss: style() } })),
    );
  await setStyles(() => randomBytes(45_000).toString('base64'));
  await one.sees(/too large to sync: 3\d\d/);
  await one.check('sync-too-large');
  await setStyles(() => '');
  await one.press('Sync now');
  await state('Up to date');

  // The notice of a recovery goes with the first round that succeeds, so none may succeed for a while.
  await first.quit();
  writeFileSync(join(first.userData, 'services.json'), '{');
  rig.server.accounts.change(rig.account().id, { status: 'suspended' });
  await first.start();
  await one.open('Sync');
  await state('Paused');
  await one.sees('Restored from the group: services');
  await one.check('sync-paused');
  await one.press('Open Account settings');
  await first.ui.getByRole('heading', { name: 'Account', exact: true }).waitFor();
  rig.server.accounts.change(rig.account().id, { status: 'active' });
  await one.use('tab', /^Sync & backup/);
  await syncNow();
  await state('Up to date');
  expect(await one.names()).toEqual([...'HIJKLMN']);

  await two.press('Leave group');
  await two.use('checkbox', /^Also delete/);
  await two.press('Leave group');
  await two.sees('Start syncing');
  await syncNow();
  await one.sees('The sync group was deleted');
  await one.check('sync-gone');
  await one.press(/^Recreate the group/);
  await state('Up to date');

  await ask('DELETE');
  device = await deviceOf(rig.server.accounts.create({ email: 'other@example.org', name: 'Other' }).id);
  await write(doc);
  await syncNow();
  await one.press('Create a new sync code');
  await one.press('Create new code');
  expect(await takeCode()).not.toBe(code);
  await state('Up to date');
  await invoke(first, 'settings:update', { language: 'id', theme: 'dark' });
  await one.sees('Tersinkron');
  await one.check('sync-indonesian');
});
