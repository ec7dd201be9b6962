import { expect, test } from 'vitest';
import { createTestManager } from '../../../../testing/fixtures/test-manager';
import { testService } from '../../../../testing/fixtures/test-views';
import { createMemoryHost } from '../../../../testing/memory-host/memory-host';

const wish = { type: 'unread.list', deadline: Number.MAX_SAFE_INTEGER, signal: new AbortController().signal };

async function setup(typed = 'halo') {
  const made = createTestManager(createMemoryHost(), { services: [testService('a'), testService('b')], typed });
  await made.open('a');
  made.drive('a').answerCode(() => true); // there is a field with a cursor
  made.writeAnswers.length = 0;
  return made;
}
type Made = Awaited<ReturnType<typeof setup>>;

/** The assistant works in the page, and somebody writes meanwhile. Answers what gives it back. */
async function takePage({ manager, timers }: Made) {
  await timers.advanceAsync(10_000);
  const giveBack = await manager.automation.acquireAutomation('a', wish);
  manager.noteWriting('a');
  return giveBack;
}

test('the page comes back in a pause of the writing, and after three seconds at the latest', async () => {
  const made = await setup();
  const { manager, timers, isShown, writeAnswers } = made;
  (await takePage(made))();
  await timers.advanceAsync(500);
  expect(isShown('a')).toBe(false);
  await timers.advanceAsync(500);
  expect([isShown('a'), writeAnswers]).toEqual([true, ['written']]);

  (await takePage(made))();
  for (let typedMs = 0; typedMs < 2_800; typedMs += 200) {
    manager.noteWriting('a');
    await timers.advanceAsync(200);
  }
  expect(isShown('a')).toBe(false);
  for (let letters = 0; letters < 3; letters++) {
    manager.noteWriting('a');
    await timers.advanceAsync(200);
  }
  expect(isShown('a')).toBe(true); // and stays, though the last letters are told late
});

test('a last letter that is told while the person leaves the service does not hide its page', async () => {
  const { manager, isShown } = await setup();
  manager.noteComing('b');
  manager.noteWriting('a');
  expect(isShown('a')).toBe(true); // it is being pictured for the way over
});

const wanderings: Array<[string, (made: Made, giveBack: (isAstray?: boolean) => void) => unknown]> = [
  ['the assistant could not open it again', (_, giveBack) => giveBack(true)],
  [
    'a notification leads to another one',
    ({ manager }, giveBack) => {
      manager.deliverNotificationClick('a', 'message-1');
      giveBack();
    },
  ],
  [
    'so does one that is clicked once the page is free again',
    ({ manager }, giveBack) => {
      giveBack();
      manager.deliverNotificationClick('a', 'message-1');
    },
  ],
  [
    'the person clicks in the page before it has the text',
    ({ drive }, giveBack) => {
      giveBack();
      drive('a').input('mouseDown');
    },
  ],
  [
    'the page shows another address',
    async ({ drive, settle }, giveBack) => {
      drive('a').navigate('https://chat.example/other');
      await settle();
      giveBack();
    },
  ],
];
for (const [name, wander] of wanderings) {
  test(`the text goes into no other chat than the one for which it was begun: ${name}`, async () => {
    const made = await setup();
    await wander(made, await takePage(made));
    await made.timers.advanceAsync(1_000);
    expect(made.writeAnswers).toEqual(['left']);
  });
}

test.each([
  [300, 'left'],
  [2_000, 'written'],
])('a click %i ms after an assistant took the page: the text is %s', async (afterMs, answer) => {
  const { manager, host, window, timers, writeAnswers } = await setup();
  await timers.advanceAsync(10_000);
  const giveBack = await manager.automation.acquireAutomation('a', wish);
  await timers.advanceAsync(afterMs);
  host.drive.page(window.page!).input('mouseDown');
  manager.noteCursor(0, false, false); // the window's page has dealt with it
  manager.noteWriting('a');
  giveBack();
  await timers.advanceAsync(1_000);
  expect(writeAnswers).toEqual([answer]);
});

test('whoever comes while an assistant is in another chat finds the text in their own', async () => {
  const { manager, open, drive, settle, timers, writeAnswers } = await setup();
  await open('b');
  const giveBack = await manager.automation.acquireAutomation('a', wish);
  drive('a').navigate('https://chat.example/other');
  await settle();
  manager.activate('a');
  manager.noteWriting('a');
  drive('a').navigate('https://chat.example/');
  await settle();
  writeAnswers.length = 0;
  giveBack();
  await timers.advanceAsync(1_000);
  expect(writeAnswers).toEqual(['written']);
});

test.each([
  ['jj', 'written'],
  ['satu', 'left'],
  ['好', 'left'],
])('where no field has the cursor, "%s" is %s: a single key was a command', async (typed, answer) => {
  const made = await setup(typed);
  made.drive('a').answerCode(() => false);
  (await takePage(made))();
  await made.timers.advanceAsync(1_000);
  expect(made.writeAnswers).toEqual([answer]);
});

test('a page that goes away while it gets the text does not get it again', async () => {
  const made = await setup('satu\ndua');
  made.drive('a').answerCode((code) => {
    if (code.includes('ClipboardEvent')) throw new Error('the document is gone');
    return true;
  });
  (await takePage(made))();
  await made.timers.advanceAsync(10_000);
  expect(made.writeAnswers).toEqual(['left']);
});

test('a page that an assistant takes before it gets the text has it afterwards', async () => {
  const made = await setup('satu\ndua');
  const { manager, timers, writeAnswers } = made;
  const giveBack = await takePage(made);
  let giveBackAgain = () => {};
  made.drive('a').answerCode(async () => {
    made.drive('a').answerCode(() => true);
    const isDone = manager.automation.acquireAutomation('a', { ...wish, deadline: 0 }); // it cannot wait for a pause
    giveBackAgain = await isDone;
    return true;
  });
  giveBack();
  await timers.advanceAsync(5_000);
  expect(writeAnswers).toEqual(['later']);
  giveBackAgain();
  await timers.advanceAsync(5_000);
  expect(writeAnswers).toEqual(['later', 'written']);
});
