// A signed-in service goes back and forth between two computers, one of which is killed at some moment each time.
import { existsSync } from 'node:fs';
import { join } from 'node:path';
import { setTimeout as pause } from 'node:timers/promises';
import { expect, onTestFinished, test } from 'vitest';
import type { IncomingTransfer, TransferStatus } from '../../shared/online/transfer-status';
import type { Application } from '../desk/application';
import { until } from '../desk/private-desktop';
import { openPage, send, servicesOf } from '../desk/transfers';
import { invoke, startTwoApplications } from '../desk/two-applications';
import { ALL_FOUND, startDemandingSite } from '../fixtures/demanding-site';

const ROUNDS = Number(process.env['HV_SOAK_ROUNDS'] ?? 30);

/** Accepts whatever is offered, until the sender's transfer has ended. */
const seeThrough = (from: Application, to: Application) =>
  until(
    async () => {
      for (const { id, status, phase } of await invoke<IncomingTransfer[]>(to, 'transfer:incoming')) {
        // Leaves alone what is still uploading or already has a phase. A failed acceptance is
        // dropped on purpose, as the next turn of the loop tries again if the offer still stands.
        if (status !== 'uploading' && !phase) await invoke(to, 'transfer:accept', id, { targets: {} }).catch(() => {});
      }
      // The sender decides when it is over: the loop ends once nothing is outgoing there, whatever
      // the outcome was.
      return (await invoke<TransferStatus>(from, 'transfer:status')).outgoing.length === 0;
    },
    'the end of the transfer',
    120_000,
  );

test('after every kill the sign-in is on exactly one computer, and whole', { timeout: 3_600_000 }, async () => {
  const site = await startDemandingSite();
  onTestFinished(site.stop);
  const { first, second, rig, stop } = await startTwoApplications({
    services: [{ id: 'custom-aaaaa1', type: 'custom', name: 'Payroll', url: site.url }],
  });
  onTestFinished(stop);
  await site.signIn(await first.pageOf('custom-aaaaa1'));
  let [from, to] = [first, second];

  for (let round = 0; round < ROUNDS; round++) {
    // Most of a transfer is waiting for the browser; the kills belong where things are written.
    const moment = (['accepted', 'uploading', 'accepted', 'imported'] as const)[round % 4]!;
    // The receiver dies in the rounds with remainder 0 and 2, the sender at "uploading" with
    // remainder 1 and at "imported" with remainder 3.
    const victim = moment === 'accepted' ? to : from;
    // Listens before anything is sent, since a status that passes quickly would otherwise be
    // missed and the round would hang.
    const reached = new Promise((resolve) =>
      onTestFinished(rig.server.transfer.transfers.onChange(({ status }) => status === moment && resolve(null))),
    );
    await send(from, [(await servicesOf(from))[0]!.id], 'move');
    // Runs beside the kill, which may well make it fail. The catch keeps that from ending the test
    // as an unhandled rejection.
    const untilKilled = seeThrough(from, to).catch(() => {});
    await reached;
    const isWriting = () => existsSync(join(to.userData, 'transfer/import-journal.json'));
    // In one round of four the kill waits for the receiver's journal file, so that it falls into
    // the import itself.
    if (round % 4 === 0) await until(isWriting, 'the import', 120_000);
    await pause(Math.random() * (moment === 'accepted' ? 1_500 : 400));
    await victim.kill();
    // The old loop must be over before the restart, or two loops would be accepting at the same
    // time.
    await untilKilled;
    await victim.start();
    await seeThrough(from, to);

    // After the move the service lives on the former receiver. With the roles swapped, one here
    // and none there is right in each round, whichever computer was killed.
    [from, to] = [to, from];
    const [here, there] = [await servicesOf(from), await servicesOf(to)];
    expect([here.length, there.length], `killed when ${moment}`).toEqual([1, 0]);
    expect(await site.findings(await openPage(from, here[0]!.id))).toBe(ALL_FOUND);
    // Splitting at the phrase gives one part more than it occurs: two rollbacks make three parts.
    // Both logs are joined, so the number covers both computers.
    console.log(
      `round ${round + 1}: killed when ${moment}; rollbacks so far: ${(first.log() + second.log()).split('terputus; rollback').length - 1}`,
    );
  }
  expect(rig.faults).toEqual([]);
});
