// Gives each test of a file a chat of its own, and fails it when the server or an engine had a fault.
import { afterEach, beforeEach, expect, vi } from 'vitest';
import { startTestChat, type TestChat } from './test-chat';

export function chatPerTest(take: (chat: TestChat) => void) {
  let chat: TestChat;
  vi.setConfig({ testTimeout: 300_000 });
  beforeEach(async () => take((chat = await startTestChat())));
  afterEach(async () => expect(await chat.stop()).toEqual([]));
}

export const soon = <Value>(read: () => Value | Promise<Value>): ReturnType<typeof expect.poll<Value>> =>
  expect.poll(read, { timeout: 120_000, interval: 100 });
