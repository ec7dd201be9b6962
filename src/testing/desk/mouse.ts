// A person's mouse: it clicks on the screen, wherever a page shows the wanted element.
import type { Page } from 'playwright-core';
import type { Application } from './application';
import { until } from './private-desktop';

/** A person reads first. */
const READING_MS = 700;

/**
 * The window that is active now is kept for good, and each position is relative to it. While
 * `xdotool` fails or finds none, the empty answer makes `until` ask again.
 */
export async function startMouse(app: Application) {
  const window = await until(() => app.xdotool('getactivewindow').catch(() => ''), 'the window');
  const shell = app.pages().find((page) => page.url().startsWith('isolated-app:'))!;

  /** Wherever a page shows that element. */
  async function pointTo(page: Page, selector: string, frame = page.mainFrame()) {
    // A page cannot tell where it lies in the window, so its inner size is compared with the
    // visible frames of the shell. Of several with the same size the last in the document wins.
    const view = await until(async () => {
      const [width, height] = await page.evaluate(() => [innerWidth, innerHeight]);
      return shell.evaluate(
        ([wide, high]) =>
          [...document.querySelectorAll<HTMLElement>('controlledframe')]
            .filter(({ style }) => style.visibility !== 'hidden' && style.opacity === '')
            .map((element) => element.getBoundingClientRect().toJSON() as DOMRect)
            .findLast((place) => Math.round(place.width) === wide && Math.round(place.height) === high),
        [width, height],
      );
    }, `the view that shows ${page.url()}`);
    const box = (await (await frame.waitForSelector(selector)).boundingBox())!;
    // A view at 60 with a box at 50 that is 200 wide gives x = 60 + 50 + 100 = 210.
    const [x, y] = [view.x + box.x + box.width / 2, view.y + box.y + box.height / 2].map(Math.round);
    await app.xdotool('mousemove', '--window', window, x!, y!);
  }

  return {
    pointTo,
    async click(...place: Parameters<typeof pointTo>) {
      await new Promise((resolve) => setTimeout(resolve, READING_MS)); // a banner may come or go meanwhile
      await pointTo(...place);
      await app.xdotool('click', 1);
    },
  };
}
