import assert from 'node:assert/strict';
import { test } from 'vitest';
import type { ContractDesk } from './desk';

export function testCookies(desk: () => ContractDesk) {
  test('cookies can be read and written while no page is open, and each change is told', async () => {
    const { cookies, clearStorage } = desk().host.session('persist:cookies');
    const url = `${desk().sites.first}/`;
    const changes: string[] = [];
    const end = cookies.onChanged(({ cookie, cause, isRemoved }) => {
      changes.push(`${isRemoved ? 'without' : 'with'} ${cookie.name}=${cookie.value}: ${cause}`);
    });
    const expirationDate = Math.floor(Date.now() / 1000) + 9_000 + 0.123457;
    await cookies.set({ url, name: 'sid', value: '1' });
    await cookies.set({ url, name: 'kept', value: 'x', expirationDate });
    await cookies.set({ url, name: 'sid', value: '2' });

    const [session] = await cookies.list({ isSession: true });
    assert.deepEqual([session?.value, session?.hostOnly, session?.expirationDate], ['2', true, undefined]);
    assert.deepEqual(
      (await cookies.list({ url, name: 'kept' })).map((cookie) => cookie.expirationDate),
      [expirationDate], // to the microsecond
    );
    assert.deepEqual(await cookies.list({ url: `${desk().sites.second}/` }), []);

    await cookies.remove(url, 'sid');
    end();
    await clearStorage();
    assert.deepEqual(await cookies.list(), []);
    assert.deepEqual(changes, [
      'with sid=1: inserted',
      'with kept=x: inserted',
      'without sid=1: overwrite',
      'with sid=2: inserted',
      'without sid=2: explicit',
    ]);
  });
}
