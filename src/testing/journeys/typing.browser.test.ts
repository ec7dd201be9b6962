/*
 * Leads a person through lists of situations and compares where each word arrived with where the
 * cursor stood. `trySituation` sets the cursor, clicks, presses and types, and answers null or a
 * line that tells what went wrong. The tests differ in where the field lies and in whether a
 * viewer works in "mail" meanwhile. Each test starts its own application, but the situations
 * within it share that one, so an open popup is still there for those that follow.
 */
import assert from 'node:assert/strict';
import { onTestFinished, test } from 'vitest';
import { until } from '../desk/private-desktop';
import { befriend } from './typing-friend';
import { AT, startTypingPerson, type TypingPerson } from './typing-person';
import { HV_CHAT_SITUATIONS, SITUATIONS, type Situation, trySituation } from './typing-situations';
import { letViewerWork } from './typing-viewer';

/**
 * Gathers the failures instead of stopping at the first, so that one run names every situation
 * that went wrong.
 */
async function tryAll(person: TypingPerson, situations: readonly Situation[]) {
  const wrong: string[] = [];
  for (const situation of situations) {
    const found = await trySituation(person, situation, 25);
    if (found) wrong.push(found);
  }
  assert.deepEqual(wrong, []);
}

test('every letter stands where the cursor was seen, also right after a command', async () => {
  const person = await startTypingPerson();
  onTestFinished(person.stop);
  await tryAll(person, SITUATIONS);
}, 300_000);

for (const frameOf of ['the same site', 'another site'] as const) {
  test(`the same from a field in a frame of ${frameOf}, also while somebody elsewhere works`, async () => {
    const person = await startTypingPerson({ frameOf });
    onTestFinished(person.stop);
    // These begin and end in the framed field: 'ctrl+2', 'ctrl+1' stays in, the palette alone,
    // which ends in 'window', drops out. Only `click` is looked at, so the drag of the tile stays
    // in as well.
    const situations = SITUATIONS.filter(({ from, click, to }) => from === 'chat' && !click && to === 'chat');
    await tryAll(person, situations);
    // The viewer's loop has no end, so the undisturbed pass has to come first.
    await letViewerWork(person);
    await tryAll(person, situations);
  }, 300_000);
}

test('the same from a message in HV Chat', async () => {
  const person = await startTypingPerson({ server: 'own' });
  onTestFinished(person.stop);
  const friend = await befriend(person);
  onTestFinished(friend.stop);
  await person.click(AT.hvChat);
  await until(async () => (await person.own()).hasCursor, 'the cursor in the search: no conversation is open yet');
  // The other half of the wait above: the cursor could also be in a message, but then the word
  // would arrive under 'message' and not under 'window'.
  assert.deepEqual(await person.typeAfter([], 'sari', 25), { window: 'sari' });
  await tryAll(person, HV_CHAT_SITUATIONS);
}, 300_000);

test('the same while somebody elsewhere works in another service', async () => {
  const person = await startTypingPerson();
  onTestFinished(person.stop);
  await letViewerWork(person);
  await tryAll(
    person,
    SITUATIONS.filter(({ from, click }) => from === 'chat' && !click),
  );
}, 300_000);

test('what a search has found is selected when the person goes on in the page', async () => {
  const person = await startTypingPerson();
  onTestFinished(person.stop);
  const chat = () => person.told.get('chat');
  await until(() => chat()?.hasKeyboard, 'the page');
  await person.click(AT.page);
  assert.deepEqual(await person.typeAfter([], 'kopi', 25), { chat: 'kopi' });
  assert.deepEqual(await person.typeAfter(['ctrl+f'], 'bakso', 25), { window: 'bakso' });
  // Escape closes the find bar, and End is the proof that the page has the keyboard again: it is
  // counted there, not in the bar.
  await person.app.xdotool('sleep', 1, 'key', 'Escape', 'sleep', 1, 'key', 'End');
  await until(() => chat()?.endKeys, 'the last key');
  // The capital letter shows that this is the page's own word beside the field, not the 'bakso'
  // typed into the bar.
  assert.equal(chat()?.selection, 'Bakso');
}, 300_000);
