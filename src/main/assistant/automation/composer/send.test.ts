// The moments around a trigger that a real page cannot be stopped at.
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { ComposerRequest } from '../../../../shared/assistant/page-operations';
import { nullLogger } from '../../../base/logging/logger';
import { NO_COMMAND } from '../adapter';
import { AutomationError } from '../errors';
import type { PageDriver } from '../page-driver';
import { sendInOpenChat } from './send';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

type Page = { text: string; isGone: boolean; hasFrames: boolean; isOtherChat: boolean };

async function sendWhile(onClick: (page: Page) => void, mayGoOn: (page: Page) => boolean = () => true) {
  const page: Page = { text: 'My draft', isGone: false, hasFrames: true, isOtherChat: false };
  const seen = { triggers: 0, fired: 0 };
  async function evaluate(_source: string, { op, action, text = '' }: ComposerRequest & { op: string }) {
    if (action === 'clickSend' || action === 'enterKey') {
      seen.triggers++;
      onClick(page);
    } else if (page.isOtherChat) return { reason: 'chat_changed', chatChanged: true };
    if (page.isGone) throw new Error('the document is gone');
    if (op === 'outgoing') return { count: 0, isNew: false, last: null };
    if (action === 'clear' || action === 'paste') page.text = text;
    return { ok: true, text: page.text, sig: 0, handled: page.hasFrames };
  }
  const insertText = async (text: string) => void (page.text += text);
  const { signal } = new AbortController();
  const sending = sendInOpenChat({
    driver: { evaluate, insertText, isFocused: () => false } as unknown as PageDriver,
    agent: { fn: '', sel: {} },
    context: {
      signal,
      deadline: Date.now() + 90_000,
      now: Date.now,
      homeUrl: '',
      instanceId: 'a',
      log: nullLogger,
      command: {
        ...NO_COMMAND,
        requirePermission() {
          if (!mayGoOn(page)) throw new AutomationError('permission_denied', () => 'no');
        },
      },
    },
    text: 'Hello',
    chat: 'Sari',
    messageIdOf: () => null,
    guard: { identity: { title: 'Sari' }, reopen: async () => !Object.assign(page, { isOtherChat: false }).isGone },
    onFire: () => seen.fired++,
  }).catch((error) => ({ status: error.code }));
  await vi.runAllTimersAsync();
  return { status: (await sending).status, ...seen, text: page.text };
}

const ONCE = { status: 'pending', triggers: 1, fired: 1 };

test.each(['', 'Hello'])(
  'nothing is sent once the user has taken the permission back, with "%s" typed',
  async (typed) => {
    const sent = await sendWhile(
      () => {},
      ({ text }) => text !== typed,
    );
    expect(sent).toEqual({ status: 'permission_denied', triggers: 0, fired: 0, text: 'My draft' });
  },
);

test('a trigger whose call fails may have sent', async () => {
  expect(await sendWhile((page) => (page.isGone = true))).toMatchObject(ONCE);
});

test('a page that draws no frame gets no second trigger', async () => {
  expect(await sendWhile((page) => (page.hasFrames = false))).toMatchObject(ONCE);
});

test('the draft is back when the chat changed after the trigger', async () => {
  const sent = await sendWhile((page) => Object.assign(page, { text: '', isOtherChat: true }));
  expect(sent).toEqual({ ...ONCE, text: 'My draft' });
});
