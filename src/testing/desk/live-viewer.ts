// The dashboard's page of live view in a second browser, used as a person would. Run it `inOwnNetwork`.
import type { Browser } from 'playwright-core';
import type { LocalServer } from '../../local-server/local-server';
import type { LiveViewMode } from '../../shared/sharing/live-view-vocabulary';
import { launchPlainBrowser } from './plain-browser';

export type LiveViewer = Awaited<ReturnType<typeof openViewer>>;

/** Without the switch a browser that has only loopback finds no way to the relay. */
export const launchViewerBrowser = () => launchPlainBrowser(['--allow-loopback-in-peer-connection']);

/** Runs in the page. */
function readPicture([x, y]: readonly [number, number]) {
  const video = document.querySelector('video');
  const [width, height] = [video?.videoWidth ?? 0, video?.videoHeight ?? 0];
  const context = new OffscreenCanvas(1, 1).getContext('2d')!;
  if (video && width > 0) context.drawImage(video, Math.floor(x * width), Math.floor(y * height), 1, 1, 0, 0, 1, 1);
  const rgb = [...context.getImageData(0, 0, 1, 1).data].slice(0, 3);
  const colour = width > 0 ? rgb.map((part) => part >> 7).join('') : null;
  return { width, height, rgb, colour, frames: video?.getVideoPlaybackQuality().totalVideoFrames ?? 0 };
}

/** Each has cookies of its own, like another browser. It is signed in as the server's first account unless told. */
export async function openViewer(browser: Browser, server: LocalServer, accountId = server.accounts.list()[0]!.id) {
  const page = await browser.newPage({
    viewport: { width: 1_280, height: 900 },
    permissions: ['clipboard-read', 'clipboard-write'],
  });
  server.accounts.change(accountId, { locale: 'en' });
  await page.goto(server.handoffs.make(accountId, '/live-view').url);
  await page.waitForURL('**/live-view');

  /** `colour` is "rgb" with 0 or 1 for each part, at fractions of the picture; null while there is none. */
  const seen = (x = 0.5, y = 0.5) => page.evaluate(readPicture, [x, y] as const);

  /** Where fractions of the picture lie in the viewer's page. */
  async function pointAt(x: number, y: number) {
    await page.waitForFunction(() => document.querySelector('video')?.videoWidth);
    const [box, { width, height }] = [(await page.locator('video').boundingBox())!, await seen()];
    const scale = Math.min(box.width / width, box.height / height);
    return [
      box.x + box.width / 2 + (x - 0.5) * width * scale,
      box.y + box.height / 2 + (y - 0.5) * height * scale,
    ] as const;
  }
  const inControl = () => page.locator('[data-input="on"]').waitFor({ state: 'attached' });

  return {
    page,
    /** From the list of services, also after a session has ended. */
    async watch(serviceName: string, mode: LiveViewMode = 'control') {
      const back = page.getByRole('button', { name: 'Back', exact: true });
      if (await back.isVisible()) await back.click();
      const name = `${mode === 'view' ? 'Watch' : 'Control'}: ${serviceName}`;
      await page.getByRole('button', { name, exact: true }).click();
    },
    /** The six digits beside the PIN field. Waits for them. */
    code: async () => (await page.getByLabel('Session code').innerText()).replace(' ', ''),
    async givePin(pin: string) {
      await page.getByLabel('PIN', { exact: true }).fill(pin);
      await page.getByRole('button', { name: 'Open', exact: true }).click();
    },
    seen,
    pointAt,
    inControl,
    /** Afterwards `page.keyboard` types over there. */
    async click(x: number, y: number) {
      await inControl();
      await page.mouse.click(...(await pointAt(x, y)));
    },
    switchTo: (name: string) => page.getByLabel('Services').getByRole('button', { name, exact: true }).click(),
    /** Why picture or input rest, in words. */
    status: () => page.getByTestId('live-view-status').innerText(),
    clipboard: () => page.evaluate(() => navigator.clipboard.readText()),
    end: () => page.getByRole('button', { name: 'End session' }).click(),
    /** Waits for the end, and answers its reason. */
    endReason: () => page.locator('[data-end]').getAttribute('data-end'),
  };
}
