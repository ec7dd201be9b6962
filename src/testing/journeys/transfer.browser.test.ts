// A person moves a signed-in service to their other computer, through the dialogs.
import { expect, onTestFinished, test } from 'vitest';
import { endOf, offerTo, openPage, peerOf, send, servicesOf } from '../desk/transfers';
import { invoke, startTwoApplications } from '../desk/two-applications';
import { ALL_FOUND, startDemandingSite } from '../fixtures/demanding-site';

const SOURCE = 'custom-aaaaa1';
/**
 * Given to the polls as their options, and its number to both windows as the default for their own
 * waits.
 */
const PATIENTLY = { timeout: 90_000 };

test('a moved sign-in arrives whole and only then leaves, and a copied one is on both', {
  timeout: 400_000,
}, async () => {
  const site = await startDemandingSite();
  onTestFinished(site.stop);
  // The second computer already has a service for the same site, so the arriving one must be added
  // beside it and not take its place.
  const { first, second, rig, stop } = await startTwoApplications(
    { services: [{ id: SOURCE, type: 'custom', name: 'Payroll', url: site.url }] },
    { services: [{ id: 'custom-bbbbb1', type: 'custom', name: 'Holidays', url: site.url, enabled: false }] },
  );
  onTestFinished(stop);
  for (const { ui } of [first, second]) ui.setDefaultTimeout(PATIENTLY.timeout);
  // Has to come before the move, as this sign-in is what the findings look for on the other side.
  await site.signIn(await first.pageOf(SOURCE));
  const { name } = await peerOf(first);

  await first.ui.locator(`[data-service-id=${SOURCE}]`).click({ button: 'right' });
  await first.ui.getByRole('menuitem', { name: 'Send session to…' }).click();
  await first.ui.getByText(`First transfer to ${name}`).waitFor();
  await first.ui.getByRole('button', { name: `Send to ${name}` }).click();
  await first.ui.getByText('Payroll is being moved').first().waitFor();

  // A toast offers it too, but only for a while.
  await second.ui.getByRole('button', { name: 'Settings' }).first().click();
  await second.ui.getByText('Session transfer', { exact: true }).first().click();
  // An outer section contains the text of an inner one and matches too. The last match in document
  // order is the innermost, or the later of two neighbours.
  const waiting = second.ui.locator('section', { hasText: 'Waiting for your decision' }).last();
  await waiting.getByRole('button', { name: 'Review' }).click();
  await first.ui.getByText('Waiting for the destination PC').waitFor();
  // Checked between review and acceptance: as long as the other side hasn't decided, the service
  // must stay where it is.
  expect(await servicesOf(first)).toHaveLength(1);
  await second.ui.getByRole('button', { name: 'Accept', exact: true }).click();
  await second.ui.getByRole('button', { name: 'Open Payroll', exact: true }).waitFor();

  // Skips the first entry, which is the service the second computer had from the start.
  const [, arrived] = await servicesOf(second);
  await second.ui.getByRole('button', { name: 'Open Payroll', exact: true }).click();
  expect(await site.findings(await second.pageOf(arrived!.id))).toBe(ALL_FOUND);
  // Polled, because the source is cleared some time after the arrival and not in the same moment.
  await expect.poll(() => servicesOf(first), PATIENTLY).toEqual([]);
  await expect
    .poll(() => first.readJson('transfer/history.json').entries, PATIENTLY)
    .toMatchObject([{ status: 'imported' }]);

  // The way back is a copy and goes without the dialogs. The first computer is empty by now, so
  // its one service afterwards is this copy.
  await send(second, [arrived!.id], 'copy');
  const { id } = await offerTo(first);
  await invoke(first, 'transfer:accept', id, { targets: {} });
  expect(await endOf(second, id)).toMatchObject({ status: 'imported' });
  const [copy] = await servicesOf(first);
  expect(await site.findings(await openPage(first, copy!.id))).toBe(ALL_FOUND);
  // Unlike the move, the copy must leave the sender's sign-in usable, so both ends are examined.
  expect(await site.findings(await second.pageOf(arrived!.id))).toBe(ALL_FOUND);
  expect(rig.faults).toEqual([]);
});
