import { expect, onTestFinished, test, vi } from 'vitest';
import type { Target } from '../browser/target';
import type { ProtocolCookie } from './cookie-changes';
import { createCookieJar } from './cookies';
import type { LivePage } from './live-page';

test('a cookie that comes after the clock was set back is noticed within seconds', async () => {
  vi.useFakeTimers({ now: 7 * 60 * 60_000 });
  onTestFinished(() => void vi.useRealTimers());
  const kept: ProtocolCookie[] = [];
  const page = { send: async () => ({ cookies: [...kept] }) } as unknown as Target;
  const livePage = { isInUse: () => true, use: (work: (page: Target) => unknown) => work(page) } as LivePage;
  const jar = createCookieJar({ livePage, storagePath: null, report: () => {} });
  onTestFinished(jar.stop);
  const seen: string[] = [];
  jar.cookies.onChanged(({ cookie }) => seen.push(cookie.name));
  await jar.begin();

  vi.setSystemTime(0);
  const about = { domain: 'chat.example', path: '/', expires: -1, httpOnly: true, secure: true, session: true };
  kept.push({ name: 'sid', value: '1', ...about });
  jar.noteUse();
  await vi.advanceTimersByTimeAsync(5_000);
  expect(seen).toEqual(['sid']);
});
