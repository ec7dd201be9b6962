import { expect, test } from 'vitest';
import type { MessageBox } from '../../../../host/api';
import { createTestViews, testService } from '../../../../testing/fixtures/test-views';
import { createMemoryHost } from '../../../../testing/memory-host/memory-host';

/** `answer` is the button that the person presses; null leaves the dialog open. */
async function setup(answer: (box: MessageBox) => number | null = () => null) {
  const host = createMemoryHost({ answerMessageBox: answer });
  const made = createTestViews(host, { services: [testService('a'), testService('b')] });
  const view = await made.open('a');
  const ask = (kind: 'alert' | 'confirm' = 'confirm') =>
    made.views.dialogs.show(view.page, view.page.mainFrame!, kind, 'Delete all?');
  return { host, ...made, view, ask };
}

test('names the page’s host and answers what the person chose', async () => {
  let button = 0;
  const { host, ask } = await setup(() => button);
  expect(await ask()).toBe(true);
  button = 1;
  expect(await ask()).toBe(false);
  expect(host.drive.messageBoxes[0]).toMatchObject({
    message: 'chat.example says',
    detail: 'Delete all?',
    buttons: ['OK', 'Cancel'],
  });
  expect(host.drive.messageBoxes.map(({ checkbox }) => checkbox !== undefined)).toEqual([false, true]);
});

const endings: Array<[string, (made: Awaited<ReturnType<typeof setup>>) => unknown]> = [
  ['the app locks', ({ views }) => views.stage.change({ isAppLocked: true })],
  [
    'the privacy screen comes',
    ({ views }) => views.stage.change({ gates: { ...views.stage.gates, privacyActive: () => true } }),
  ],
  ['another service is shown', ({ views }) => views.stage.change({ activeId: 'b' })],
  ['the window is hidden', ({ window }) => window.hide()],
  ['the page goes elsewhere', ({ view }) => view.page.load('https://chat.example/next')],
  ['the page crashes', ({ host, view }) => host.drive.page(view.page).crash()],
  ['the service’s view closes', ({ views, view }) => views.destroyEntry(view, 'disable')],
];
for (const [name, happen] of endings) {
  test(`closes with no when ${name}`, async () => {
    const made = await setup();
    const answer = made.ask();
    await happen(made);
    made.views.stage.recheck();
    expect(await answer).toBe(false);
    expect(made.view.pageDialogSenders.size).toBe(0);
  });
}

test('a page has one dialog at a time, and is not hung while it waits', async () => {
  const { host, ask, view, views, runtime, timers } = await setup();
  const first = ask();
  expect(await ask()).toBe(false);
  host.drive.page(view.page).unresponsive();
  expect(runtime.get('a')?.error).toBeNull();
  views.stage.change({ isAppLocked: true });
  await first;
  expect(view.dialogPendingUntil).toBe(timers.monotonicMs() + 20_000);
});

test('a page that the person has stopped opens no more dialogs', async () => {
  const { host, ask, views, view } = await setup(() => 0);
  const limited = { ...host.dialogs, messageBox: async () => ({ button: 0, isChecked: true }) };
  Object.assign(host.dialogs, limited);
  expect([await ask(), await ask()]).toEqual([true, false]);
  expect(views.dialogs.pageDialogHoldsProcess(view)).toBe(false);
});
