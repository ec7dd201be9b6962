import assert from 'node:assert/strict';
import { test } from 'vitest';
import type { Window } from '../../host/api';
import { type ContractDesk, openView, until } from './desk';

export function testWindows(desk: () => ContractDesk) {
  test('a window closes when its handler says yes, and takes its pages with it', () => {
    const { host } = desk();
    const created: Window[] = [];
    const end = host.app.onWindowCreated((made) => created.push(made));
    const { window, page } = openView(desk(), 'persist:windows');
    end();
    assert.deepEqual(created, [window]);
    let answer = false;
    const seen: string[] = [];
    window.closing(() => answer);
    window.onClosed(() => seen.push(`closed ${window.isDestroyed}`));
    page.onDestroyed(() => seen.push('page'));
    window.close();
    assert.equal(window.isDestroyed, false);
    answer = true;
    window.close();
    window.destroy();
    assert.deepEqual(seen.sort(), ['closed true', 'page']);
  });

  test('a hidden window is shown again, and says so once', () => {
    const { window, close } = openView(desk(), 'persist:windows');
    const events: string[] = [];
    window.onHidden(() => events.push(`hidden ${window.isVisible}`));
    window.onShown(() => events.push(`shown ${window.isVisible}`));
    window.hide();
    window.hide();
    window.show();
    window.show();
    assert.deepEqual(events, ['hidden false', 'shown true']);
    close();
  });

  test('a view that moves between windows keeps its page, and the latest added is on top', async () => {
    const { window, view, page, close } = openView(desk(), 'persist:windows');
    const { host } = desk();
    await page.load(`${desk().sites.first}/next`);
    const other = host.createView({ partition: 'persist:windows' });
    const holder = host.createWindow({ kind: 'size-holder', isHidden: true });
    window.addView(other);
    window.addView(view);
    assert.deepEqual(window.views, [other, view]);
    holder.addView(view);
    assert.deepEqual([window.views, holder.views], [[other], [view]]);
    assert.equal(page.url, `${desk().sites.first}/next`);
    holder.removeView(view);
    assert.ok(!page.isDestroyed);
    page.close();
    holder.destroy();
    close();
  });

  test('a page opens windows only where its handler allows it', async () => {
    const { page, close } = openView(desk(), 'persist:windows');
    const { first } = desk().sites;
    await page.load(`${first}/`);
    const opened: Array<{ window: Window; url: string }> = [];
    page.onWindowOpened(({ window: popup, opener }) => {
      assert.equal(opener, page);
      opened.push({ window: popup, url: popup.page?.url ?? 'no page' });
    });
    await desk().act(page).openWindow(`${first}/next`); // nobody answers: refused
    const asked: string[] = [];
    page.mayOpenWindow(({ address }) => {
      asked.push(address);
      return address.endsWith('/other') ? { isAllowed: true, window: { title: 'Popup' } } : { isAllowed: false };
    });
    await desk().act(page).openWindow(`${first}/next`);
    await desk().act(page).openWindow(`${first}/other`);
    await until(() => opened.length > 0, 'the popup');
    assert.deepEqual(asked, [`${first}/next`, `${first}/other`]);
    assert.deepEqual(
      opened.map(({ url }) => url),
      [''], // before its first navigation
    );
    const popup = opened[0]!.window;
    await until(() => popup.page?.url === `${first}/other`, 'the address of the popup');
    await until(() => popup.page?.title === 'other', 'the title of the popup');
    assert.equal(popup.page?.session, page.session);
    popup.destroy();
    close();
  });
}
