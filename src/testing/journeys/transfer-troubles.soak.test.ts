// What can go wrong between two whole applications on one account: a server that lies, a package that nobody fetches
// in time, and a computer whose key has changed. The sign-in stays where it was, until it has truly arrived.
import { readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { DAY_MS } from '../../local-server/frame/clock';
import { until } from '../desk/private-desktop';
import { endOf, offerTo, openPage, peerOf, send, servicesOf } from '../desk/transfers';
import { invoke, startTwoApplications } from '../desk/two-applications';
import { ALL_FOUND, SITE_COOKIE, startDemandingSite } from '../fixtures/demanding-site';

const SOURCE = 'custom-aaaaa1';

test('a lying server, an expiry and a changed key cost nobody a sign-in', { timeout: 900_000 }, async () => {
  const site = await startDemandingSite();
  onTestFinished(site.stop);
  const { first, second, rig, stop } = await startTwoApplications({
    services: [{ id: SOURCE, type: 'custom', name: 'Payroll', url: site.url }],
  });
  onTestFinished(stop);
  await site.signIn(await first.pageOf(SOURCE));
  const { transfers, chunks } = rig.server.transfer;

  // Starts a move and returns its id as the second computer sees it. Nothing is accepted yet,
  // which leaves room to spoil the transfer first.
  async function offer() {
    await send(first, [SOURCE], 'move');
    return (await offerTo(second)).id;
  }
  // Run after each spoilt move: the sign-in must still work whole on the first computer, and the
  // second may keep neither a service nor a leftover partition folder.
  async function expectOnlySource() {
    await invoke(first, 'services:wake', SOURCE);
    expect(await site.findings(await openPage(first, SOURCE))).toBe(ALL_FOUND);
    const partitions = readdirSync(join(second.userData, 'Partitions')).filter((name) => name.startsWith('svc-'));
    expect([await servicesOf(second), partitions]).toEqual([[], []]);
  }

  const changed = await offer();
  // Looks through the files in the rig's folder while the package lies there. The site's cookie
  // must not be readable in one of them, and the file's name is given as the message for a
  // failure.
  const stored = readdirSync(rig.folder, { recursive: true, withFileTypes: true }).filter((entry) => entry.isFile());
  for (const { parentPath, name } of stored) {
    expect(readFileSync(join(parentPath, name)).includes(SITE_COOKIE), name).toBe(false);
  }
  const chunk = readFileSync(chunks.fileOf(changed, 1));
  // Turns over a single bit, as in 0x41 becoming 0x40. The length stays the same, so the change
  // has to be noticed by the decryption.
  chunk[1_000]! ^= 1;
  writeFileSync(chunks.fileOf(changed, 1), chunk);
  await invoke(second, 'transfer:accept', changed, { targets: {} });
  expect(await endOf(first, changed)).toMatchObject({ status: 'failed', reason: 'decrypt_failed' });
  await expectOnlySource();

  const falselyProven = await offer();
  // The server claims an import that the second computer has not accepted, with a made-up proof.
  // The sender must not delete on such word, hence sourceKept.
  transfers.move(falselyProven, 'imported', { proof: 'A'.repeat(43) });
  await first.ui.getByText('Sessions weren’t removed from this PC').first().waitFor();
  expect(await endOf(first, falselyProven)).toMatchObject({ status: 'imported', sourceKept: true });
  await expectOnlySource();

  const late = await offer();
  // A day passes at once for the server. The clock is put back only when no transfer is open any
  // more, so that the expiry has happened and the later steps run at the usual time.
  rig.server.clock.shift(DAY_MS);
  await until(() => transfers.open().length === 0, 'the expiry');
  rig.server.clock.shift(-DAY_MS);
  expect(await endOf(first, late)).toMatchObject({ status: 'expired' });
  await expectOnlySource();

  await second.quit();
  // The application has to be down while its key is removed. After the start the first computer
  // sees another key for the same peer.
  rmSync(join(second.userData, 'transfer/device-key.bin'));
  await second.start();
  const { name } = await until(async () => {
    const peer = await peerOf(first);
    return peer.pin === 'changed' ? peer : null;
  }, 'the new key');
  // Until the new key is trusted, sending is refused outright, so there is no transfer to clean up
  // here.
  await expect(send(first, [SOURCE], 'move')).rejects.toThrow('peer_key_changed');
  // Both settings are needed: one computer asks for trust, and the other shows the fingerprint to
  // compare with.
  for (const { ui } of [first, second]) {
    await ui.getByRole('button', { name: 'Settings' }).first().click();
    await ui.getByText('Session transfer', { exact: true }).first().click();
  }
  await first.ui.getByRole('button', { name: 'Trust new key' }).click();
  const compared = first.ui.getByRole('alertdialog', { name: `Trust the new key of ${name}?` });
  const fingerprint = await second.ui
    .locator('[data-setting-anchor="transfer.device"] [role=img]')
    .first()
    .textContent();
  // The text comes from the second computer's own window, so finding it in the dialog of the first
  // does what a person does when comparing.
  await compared.getByText(fingerprint!).waitFor();
  await compared.getByRole('button', { name: 'It matches, trust it' }).click();
  await first.ui.getByText('Trusted', { exact: true }).waitFor();

  // The offer is awaited before invoke is called, so the accepted id belongs to a transfer that
  // has already arrived.
  await invoke(second, 'transfer:accept', await offer(), { targets: {} });
  // Waits for both halves of the move, as the service leaves the first computer only after it has
  // come to the second.
  const [arrived] = await until(async () => {
    const services = await servicesOf(second);
    return services.length > 0 && (await servicesOf(first)).length === 0 ? services : null;
  }, 'the move');
  expect(await site.findings(await openPage(second, arrived!.id))).toBe(ALL_FOUND);
  expect(rig.faults).toEqual([]);
});
