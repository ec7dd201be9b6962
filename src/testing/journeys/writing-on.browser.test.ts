// Somebody writes in a service without looking, and its page goes away meanwhile. Whatever took it, and whatever was
// clicked last: nothing is pressed, no letter stands in another service, and what was typed is there.
import assert from 'node:assert/strict';
import { setTimeout as pause } from 'node:timers/promises';
import { onTestFinished, test } from 'vitest';
import { startApplication } from '../desk/application';
import { prepareCoreDebugger } from '../desk/core-debugger';
import { until } from '../desk/private-desktop';
import { startTellingSite, telling } from '../desk/telling-site';
import { AT } from './typing-person';

type Told = { text: string; sent: string; loads: number; hasKeyboard: boolean };

/** As chats do: Enter sends, and a draft is there again after a load. */
const page = (draft: string, sent: string, loads: number) => `<!doctype html><title>Chat</title><body style="margin:0">
<textarea id="field" autofocus style="display:block;width:100vw;height:100vh;font-size:30px">${draft}</textarea><script>
  let sent = ${JSON.stringify(sent)};
  field.setSelectionRange(field.value.length, field.value.length);
  const facts = () => ({ text: field.value, sent, loads: ${loads}, hasKeyboard: document.hasFocus() });
  ${telling('facts()')}
  // Each letter is kept at once: what the page loses with its process is not what is tried.
  const keep = () => {
    const request = new XMLHttpRequest();
    request.open('GET', location.pathname + '?' + encodeURIComponent(JSON.stringify({ at: Date.now(), ...facts() })), false);
    request.send();
  };
  field.oninput = keep;
  field.onkeydown = (event) => {
    if (event.key !== 'Enter') return;
    event.preventDefault();
    sent += field.value + '|';
    field.value = '';
    keep();
  };
</script>`;

export async function startWriter() {
  const loads = new Map<string, number>();
  const facts = { answersAfterMs: 0 };
  const site = await startTellingSite<Told>(({ url }, response) => {
    const name = url!.slice(1);
    loads.set(name, (loads.get(name) ?? 0) + 1);
    const { text = '', sent = '' } = site.told.get(name) ?? {};
    setTimeout(() => response.end(page(text, sent, loads.get(name)!)), name === 'chat' ? facts.answersAfterMs : 0);
  });
  const core = await prepareCoreDebugger();
  const app = await startApplication({
    isAttached: false,
    environment: core.environment,
    services: site.services('chat', 'mail'),
  });
  const window = await until(() => app.xdotool('getactivewindow').catch(() => ''), 'the window');
  const inCore = <Answer>(code: string) => core.evaluate<Answer>(app.processId(), code);
  const inOwnPage = <Answer>(code: string) =>
    inCore<Answer>(`__hvCoreTest.window().page.mainFrame.run(${JSON.stringify(code)})`);
  return {
    app,
    told: site.told,
    loads,
    facts,
    inCore,
    inOwnPage,
    ask: (channel: string, ...words: unknown[]) =>
      inOwnPage<unknown>(`window.hv.invoke(...${JSON.stringify([channel, ...words])})`),
    click: ([x, y]: readonly [number, number]) => app.xdotool('mousemove', '--window', window, x, y, 'click', 1),
    async stop() {
      await app.stop();
      await site.stop();
    },
  };
}
type Writer = Awaited<ReturnType<typeof startWriter>>;

const CHAT = 'custom-000000';
const inChat = (code: string) => `(() => { const page = __hvCoreTest.core.views.pageOf('${CHAT}'); ${code} })()`;
const AUTOMATION = `(async () => {
  const { automation } = __hvCoreTest.core.views;
  const signal = new AbortController().signal;
  const giveBack = await automation.acquireAutomation('${CHAT}', { type: 'unread.list', signal, deadline: Date.now() + 60000 });
  setTimeout(giveBack, 3000);
})()`;

/** How the page goes, and what brings it back if nothing does. */
export const TROUBLES: Record<
  string,
  { begin: (writer: Writer) => Promise<unknown>; end?: (writer: Writer) => Promise<unknown> }
> = {
  'it crashes': { begin: ({ inCore }) => inCore(inChat('page.endProcess()')) },
  'it hangs': {
    begin: ({ inCore }) =>
      inCore(inChat(`void page.mainFrame.run('const end = Date.now() + 14000; while (Date.now() < end);')`)),
  },
  'it loads slowly': {
    begin({ facts, ask }) {
      facts.answersAfterMs = 5_000;
      return ask('services:reload', CHAT);
    },
  },
  'it falls asleep': {
    begin: ({ ask }) => ask('services:hibernate', CHAT),
    end: ({ ask }) => ask('services:wake', CHAT),
  },
  'it closes itself': {
    begin: ({ inCore }) => inCore(inChat(`void page.mainFrame.run('window.close()')`)),
    end: ({ ask }) => ask('services:wake', CHAT),
  },
  'it is switched off': {
    begin: ({ ask }) => ask('services:update', CHAT, { enabled: false }),
    end: ({ ask }) => ask('services:update', CHAT, { enabled: true }),
  },
  'the assistant uses it': { begin: ({ inCore }) => inCore(AUTOMATION) },
};
const CLICKS: Record<string, (writer: Writer) => Promise<unknown>> = {
  'another tile': async ({ click, app }) => {
    await click(AT.mailTile);
    await pause(500);
    await app.xdotool('key', 'ctrl+1');
  },
  Reload: ({ click }) => click(AT.reload),
  'a dialog': async ({ click, app }) => {
    await click(AT.settings);
    await pause(700);
    await app.xdotool('key', 'Escape');
  },
  nothing: async () => {},
};

const WORDS = 'satu dua tiga\nempat lima enam\ntujuh delapan ';
const letters = (text: string) => text.replaceAll(/[\s|]/g, '');

for (const [trouble, { begin, end }] of Object.entries(TROUBLES)) {
  test(`somebody writes on while ${trouble}`, async () => {
    const writer = await startWriter();
    onTestFinished(writer.stop);
    const { app, told, loads, facts } = writer;
    const chat = () => told.get('chat')!;
    const mail = () => (told.get('mail')?.text ?? '') + (told.get('mail')?.sent ?? '');
    const wrong: string[] = [];
    for (const [clicked, click] of Object.entries(CLICKS)) {
      await until(() => told.get('chat')?.hasKeyboard, 'the cursor in the chat', 60_000);
      await click(writer);
      await pause(1_000);
      await until(() => told.get('chat')?.hasKeyboard, 'the cursor in the chat again', 60_000);
      const before = { chat: chat().sent + chat().text, mail: mail() };
      await app.xdotool('type', '--delay', 40, 'nol ');
      await pause(300);
      const loadsBefore = loads.get('chat')!;
      const typing = app.xdotool('type', '--delay', 60, WORDS);
      await begin(writer);
      await typing;
      await app.xdotool('type', '--delay', 60, WORDS);
      facts.answersAfterMs = 0;
      await pause(500);
      await end?.(writer);
      const wanted = letters(`${before.chat}nol ${WORDS}${WORDS}`);
      const isThere = () => letters(chat().sent + chat().text) === wanted;
      await until(isThere, '', 25_000).catch(() => {});
      const left = await writer.inOwnPage('document.querySelector("[data-testid=left-text]")?.innerText ?? ""');
      if (!isThere() || mail() !== before.mail)
        wrong.push(
          `after ${clicked}: ${JSON.stringify({ chat: (chat().sent + chat().text).slice(before.chat.length), mail: mail(), left })}`,
        );
      if (loads.get('chat')! > loadsBefore + 1)
        wrong.push(`after ${clicked}: loaded ${loads.get('chat')! - loadsBefore} times`);
    }
    assert.deepEqual(wrong, []);
  }, 300_000);
}
