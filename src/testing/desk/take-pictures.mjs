// Takes the pictures of the screens for the documents, in both themes: `node src/testing/desk/take-pictures.mjs`.
import { mkdirSync } from 'node:fs';
import { join, resolve } from 'node:path';
import { chromium } from 'playwright-core';
import { createServer } from 'vite';

const root = resolve(import.meta.dirname, '../../..');
const folder = join(root, 'docs/pictures');

/**
 * Gives the function and its one argument, ready to spread into `page.evaluate`. The function runs
 * inside the page and can't see this script's variables, so the name and values travel as data:
 * `openDialog('openAddService', 'whatsapp')` ends as `openAddService('whatsapp')` there.
 */
const openDialog = (name, ...args) => [
  async ([opener, values]) => (await import('/logic/dialogs/dialog-store.ts'))[opener](...values),
  [name, args],
];
/**
 * Each key becomes a file name, once for each theme: `new-service` gives `new-service-light.jpg`
 * and `new-service-dark.jpg`.
 */
const SCREENS = {
  welcome: { scene: 'empty' },
  home: { scene: 'home' },
  service: { scene: 'everyday' },
  chat: { scene: 'chatGroup' },
  catalog: { scene: 'home', open: openDialog('openAddService') },
  'new-service': { scene: 'home', open: openDialog('openAddService', 'whatsapp') },
  asleep: { scene: 'everyday', asleep: 'google-calendar-000006' },
};

/**
 * Port 0 lets the system choose a free port, so the address is known only after `listen`.
 */
const server = await createServer({
  configFile: resolve(import.meta.dirname, '../../ui/vite.config.ts'),
  server: { port: 0, watch: null, hmr: false },
  logLevel: 'error',
});
await server.listen();
/**
 * Node gets the TypeScript catalog through Vite, and its result is later handed to the page as
 * plain data.
 */
const { publicCatalog } = await server.ssrLoadModule(join(root, 'src/main/services/catalog/catalog.ts'));
const browser = await chromium.launch({ executablePath: '/usr/bin/chromium', args: ['--no-sandbox'] });
mkdirSync(folder, { recursive: true });

for (const theme of ['light', 'dark']) {
  for (const [name, { scene, open, asleep }] of Object.entries(SCREENS)) {
    // A new page for each picture, so an open dialog or a changed state can't show up in the next
    // one.
    const page = await browser.newPage({ viewport: { width: 1200, height: 760 } });
    await page.goto(`${server.resolvedUrls.local[0]}?scene=${scene}&theme=${theme}&lang=en`);
    await page.getByRole('main').waitFor();
    // Runs in the page, where the import gives the store that the page itself uses. An icon that
    // starts with a lowercase letter stays; any other becomes `leaf`.
    await page.evaluate(async (catalog) => {
      const { useAppStore } = await import('/state/store/app-store.ts');
      const workspaces = useAppStore.getState().workspaces.map((known) => ({
        ...known,
        icon: /^[a-z]/.test(known.icon) ? known.icon : 'leaf', // not every computer has a font with emoji
      }));
      useAppStore.setState({ catalog, workspaces });
    }, publicCatalog());
    if (open) await page.evaluate(...open);
    if (asleep) {
      // The service is put to sleep before the click on its entry, which goes to the element
      // directly and leaves the mouse alone.
      await page.evaluate((id) => globalThis.standIn.changeState(id, { sleepReason: 'manual' }), asleep);
      await page.locator(`[data-service-id="${asleep}"]`).dispatchEvent('click');
    }
    await page.mouse.move(600, 20);
    await page.waitForTimeout(1_500); // until everything has come in
    await page.screenshot({ path: join(folder, `${name}-${theme}.jpg`), type: 'jpeg', quality: 82 });
    await page.close();
  }
}
await browser.close();
await server.close();
