// Everything dies while the assistant types over a draft: at the next start the person finds their own words again.
import { expect, onTestFinished, test } from 'vitest';
import { startAssistedApplication, WHATSAPP } from '../desk/assisted-application';
import { until } from '../desk/private-desktop';
import { CHATS } from '../practice-pages/practice-pages';

test("a draft outlives the death of the application, and the assistant's half message does not", async () => {
  const desk = await startAssistedApplication();
  onTestFinished(desk.stop);
  const { app, pages } = desk;
  await desk.passGate();
  await desk.allow(WHATSAPP);
  await pages.whatsapp.deliver('drafted', 'Are you there?');

  const payload = { to: CHATS.drafted.phone, text: 'This message is long enough to be typed for a while. '.repeat(3) };
  const sending = app.server.command('message.send', { service: 'whatsapp', account: WHATSAPP.id, payload });
  const half = () => pages.whatsapp.chat('drafted').draft;
  await until(() => half().startsWith('This'), 'the first letters', 60_000);
  await app.kill();
  expect(half()).not.toBe(CHATS.drafted.draft);

  await app.start();
  await expect.poll(half, { timeout: 90_000 }).toBe(CHATS.drafted.draft);
  expect(await sending).toMatchObject({ error: { code: 'interrupted' } });
  expect(pages.whatsapp.sent()).toEqual([]);
  await expect.poll(() => app.log()).toContain('draf pengguna dari run sebelumnya dikembalikan');
  expect(pages.whatsapp.missteps()).toEqual([]);
});
