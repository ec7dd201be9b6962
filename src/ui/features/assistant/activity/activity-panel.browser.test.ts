// Fills the activity log of the built page, and uses its panel as people do.
import { afterAll, beforeAll, expect, test } from 'vitest';
import type { ActivityEntry } from '../../../../shared/assistant/activity-entry';
import { type PageTrial, tryPage } from '../../../../testing/desk/try-page';

/**
 * Laid over the first four entries by index: a failure, a refusal of a team member's command, a
 * very long name, and a list without target or service. Entries from index 4 on stay plain
 * successes.
 */
const KINDS: Array<Partial<ActivityEntry>> = [
  { status: 'failed', errorCode: 'chat_not_found', target: '+62812••••001' },
  { status: 'rejected', errorCode: 'consent_required', origin: 'web', actorId: 'somebody' },
  { type: 'conversation.read', serviceType: 'telegram', target: 'A group whose name goes on and on '.repeat(2) },
  { type: 'unread.list', serviceType: null, target: null, includeChats: true, scoped: false },
];

/**
 * A higher index means an older command: entry 0 came a minute ago, entry 119 two hours ago. Each
 * took 12,340 ms, which the panel shows as 12.3 s.
 */
const entry = (index: number): ActivityEntry => ({
  ...{ commandId: `c${index}`, type: 'message.send', serviceId: null, serviceType: 'whatsapp', summary: '' },
  ...{ status: 'succeeded', errorCode: null, target: `Chat ${index}`, ...KINDS[index] },
  receivedAt: new Date(Date.now() - (index + 1) * 60_000).toISOString(),
  finishedAt: new Date(Date.now() - (index + 1) * 60_000 + 12_340).toISOString(),
});

let trial: PageTrial;
beforeAll(async () => {
  trial = await tryPage({ width: 1_000, height: 700 });
});
afterAll(() => trial?.stop());

/**
 * The payloads travel as JSON inside a script that runs in the page, so they can hold only what
 * JSON can carry.
 */
const push = (event: string, payloads: object[]) =>
  trial.page.evaluate(`for (const payload of ${JSON.stringify(payloads)}) standIn.push('${event}', payload)`);

async function openWithEntries(look: string) {
  await trial.open(look);
  // Reversed so that the oldest is pushed first, as in real use, and entry 0 ends up as the
  // newest, at the top.
  await push('activity:entry', Array.from({ length: 120 }, (_, index) => entry(index)).reverse());
  await trial.page.getByTestId('sidebar-activity').click();
  const panel = trial.page.getByTestId('activity-panel');
  await panel.waitFor();
  await trial.check('activity panel');
  return panel;
}

// Needs no steps of its own, since openWithEntries already has the open panel checked.
test('everybody can read it in the dark and in Indonesian', async () => {
  await openWithEntries('theme=dark&lang=id');
});

test('pages, filters, goes to one command, and is emptied only after a question', async () => {
  const panel = await openWithEntries('theme=light&lang=en');
  const rows = panel.getByTestId('activity-row');
  const hasRows = (count: number) => expect.poll(() => rows.count()).toBe(count);
  // The second row is entry 1, the refused one, so its origin, member, duration and reason all
  // have to show.
  expect(await rows.nth(1).textContent()).toMatch(/Chat 1Rejected.*From web dashboardby Team member.*12\.3 s.*risk/);
  await panel.getByText('Showing 50 of 120').waitFor();
  await panel.getByRole('button', { name: 'Show more' }).click();
  await hasRows(100);
  await panel.getByRole('radio', { name: 'Failed' }).click();
  // Of the 120 entries only entry 0 has failed.
  await hasRows(1);

  // Entry 74 succeeded, so the panel has to leave the Failed filter. The new list starts at 50
  // rows, and index 74 raises that to 100 without a press of the button.
  await push('ui:openActivity', [{ commandId: 'c74' }]);
  await hasRows(100);
  // The list begins below the header and the filters, so its middle lies lower than that of the
  // 700 pixel window. The row's upper edge is measured, hence the generous margin.
  const distanceFromMiddle = async () => Math.abs((await panel.locator('[aria-current]').boundingBox())!.y - 400);
  await expect.poll(distanceFromMiddle).toBeLessThan(150);

  await panel.getByRole('button', { name: 'Clear' }).click();
  // Both buttons are called Clear. This one is looked up within the question, where the press
  // really empties the log.
  await trial.page.getByRole('alertdialog').getByRole('button', { name: 'Clear' }).click();
  await panel.getByText('No activity yet').waitFor();
  expect(await panel.getByRole('button', { name: 'Clear' }).isDisabled()).toBe(true);
});
