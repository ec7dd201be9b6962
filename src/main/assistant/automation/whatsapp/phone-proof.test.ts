// A chat whose messages are drawn only after its title.
import { expect, test } from 'vitest';
import type { WhatsAppPageState } from '../../../../shared/assistant/whatsapp-operations';
import { nullLogger } from '../../../base/logging/logger';
import { NO_COMMAND } from '../adapter';
import type { PageDriver } from '../page-driver';
import { judgeOpenChat } from './phone-proof';

const DIGITS = '6281200000001';
const NUMBER = '+62 812-0000-0001';

const cases: Array<[title: string, drawer: string[], later: Partial<WhatsAppPageState>, verdict: string]> = [
  [NUMBER, [], { chatKind: 'person' }, 'match'],
  [NUMBER, [], { chatKey: '6281299999999@c.us' }, 'mismatch'],
  [NUMBER, [], { chatKind: 'group' }, 'mismatch'],
  [NUMBER, [], { isExpected: false }, 'chat_changed'],
  ['Sari', [], { chatKind: 'person' }, 'unknown'],
  ['Sari', [NUMBER], { chatKey: `${DIGITS}@c.us` }, 'match'],
  ['Sari', [NUMBER], { chatKey: '12036300001@g.us' }, 'mismatch'],
];

test.each(cases)('%s, with %j in its drawer and then %j, is judged %s', async (chatTitle, phones, later, verdict) => {
  const opened = { chatOpen: true, chatTitle, chatKey: null, chatKind: null, isExpected: true } as WhatsAppPageState;
  const evaluate = async (_source: unknown, { op }: { op: string }) =>
    op === 'state' ? { ...opened, ...later } : { ok: true, open: true, group: false, phones, isExpected: true };
  const driver = { evaluate, waitFor: evaluate } as unknown as PageDriver;
  const { signal } = new AbortController();
  const time = { signal, deadline: Date.now() + 90_000, now: Date.now };
  const ctx = { ...time, homeUrl: '', instanceId: 'a', log: nullLogger, command: NO_COMMAND };
  expect(await judgeOpenChat(driver, opened, DIGITS, ctx)).toBe(verdict);
});
