import { expect, test } from 'vitest';
import { parseChatSettings } from './chat-settings';

test.each([
  [{ HV_CHAT_BETA: '', HV_CHAT_RESET_WAIT_HOURS: ' ' }, true, undefined],
  [{ HV_CHAT_BETA: 'closed', HV_CHAT_RESET_WAIT_HOURS: '0' }, false, 0],
  [{ HV_CHAT_RESET_WAIT_HOURS: '48' }, true, 172_800_000],
])('%o is taken', (environment, isBetaOpen, resetWaitMs) => {
  expect(parseChatSettings(environment)).toEqual({ isBetaOpen, resetWaitMs });
});

// A slip must neither open the beta nor do away with the wait.
test.each([
  ['HV_CHAT_BETA', 'off'],
  ['HV_CHAT_RESET_WAIT_HOURS', '24h'],
  ['HV_CHAT_RESET_WAIT_HOURS', '-1'],
])('%s=%s keeps the server from starting', (name, value) => {
  expect(() => parseChatSettings({ [name]: value })).toThrow(name);
});
