// Somebody writes with an input method, in an editor that lies in a frame of another site.
import { afterAll, beforeAll, expect, test } from 'vitest';
import { until } from '../desk/private-desktop';
import { startTypingPerson, type TypingPerson } from './typing-person';
import { AUTOMATION } from './writing-person';

let person: TypingPerson;
beforeAll(async () => {
  // It belongs to the desktop's own toolkit, and composes "shch" to one letter.
  person = await startTypingPerson({ frameOf: 'another site', environment: { GTK_IM_MODULE: 'cyrillic_translit' } });
  await until(() => person.told.get('chat'), 'the chat');
  await person.app.xdotool('sleep', 1, 'mousemove', 700, 500, 'click', 1, 'sleep', 1);
});
afterAll(() => person?.stop());

const write = (text: string) => person.app.xdotool('type', '--delay', 100, text);
const textOf = (page: string) => person.told.get(page)?.text;
const soon = (page: string) => expect.poll(() => textOf(page), { timeout: 15_000 });

test('composed words stand where the cursor is, also where it stood before the person came', async () => {
  await write('shchuka ');
  await soon('chat').toBe('щука ');
  await until(() => person.told.get('mail'), 'a page that loads unseen');
  await person.app.xdotool('key', 'ctrl+2', 'sleep', 1);
  await write('shchuka ');
  await soon('mail').toBe('щука ');
  await person.app.xdotool('key', 'ctrl+f', 'sleep', 1);
  await write('shchuka ');
  await expect.poll(async () => (await person.own()).text).toBe('щука ');
  await person.app.xdotool('key', 'ctrl+1', 'sleep', 1);
  await write('privet ');
  await soon('chat').toBe('щука привет ');
});

test('what is written while an assistant uses the page comes into its frame, with all lines', async () => {
  const before = textOf('chat');
  for (const time of ['once', 'again']) {
    await person.inCore(AUTOMATION);
    await write(`shchuka\n${time === 'once' ? 'privet ' : 'kot'}`);
    if (time === 'once') await soon('chat').toBe(`${before}щука\nпривет `);
  }
  await soon('chat').toBe(`${before}щука\nпривет щука\nкот`);
});
