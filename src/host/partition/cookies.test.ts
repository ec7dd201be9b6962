import { expect, onTestFinished, test, vi } from 'vitest';
import type { Target } from '../browser/target';
import type { ProtocolCookie } from './cookie-changes';
import { createCookieJar } from './cookies';
import type { LivePage } from './live-page';

const ABOUT = { domain: 'chat.example', path: '/', expires: -1, httpOnly: true, secure: true, session: true };

/** `receive` brings a cookie, of which nobody tells. */
async function openJar(now: number) {
  vi.useFakeTimers({ now });
  onTestFinished(() => void vi.useRealTimers());
  const kept: ProtocolCookie[] = [];
  const page = { send: async () => ({ cookies: [...kept] }) } as unknown as Target;
  const livePage = { isInUse: () => true, use: (work: (page: Target) => unknown) => work(page) } as LivePage;
  const jar = createCookieJar({ livePage, storagePath: null, report: () => {} });
  onTestFinished(jar.stop);
  const seen: string[] = [];
  jar.cookies.onChanged(({ cookie }) => seen.push(cookie.name));
  await jar.begin();
  return { jar, seen, receive: () => void kept.push({ name: 'sid', value: '1', ...ABOUT }) };
}

test('a cookie that comes after the clock was set back is noticed within seconds', async () => {
  const { jar, seen, receive } = await openJar(7 * 60 * 60_000);
  vi.setSystemTime(0);
  receive();
  jar.noteUse();
  await vi.advanceTimersByTimeAsync(5_000);
  expect(seen).toEqual(['sid']);
});

test('so is one whose request was made just before all partitions look, and answered just after', async () => {
  const { jar, seen, receive } = await openJar(29_500);
  jar.noteActivity();
  await vi.advanceTimersByTimeAsync(700);
  receive();
  await vi.advanceTimersByTimeAsync(4_300);
  expect(seen).toEqual(['sid']);
});
