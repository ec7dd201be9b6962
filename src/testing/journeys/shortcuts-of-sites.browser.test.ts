// What a page finds as in a browser: its keys, the printer, files and screens. Nothing is attached to the browser.
import { onTestFinished, test } from 'vitest';
import { startApplication } from '../desk/application';
import { until } from '../desk/private-desktop';
import { startTellingSite, telling } from '../desk/telling-site';

const PAGE = `<!doctype html><title>Chat</title><input id="field" autofocus><script>
  let found = 0, ownPrints = 0, printed = 0, screen = '';
  navigator.permissions.query({ name: 'display-capture' }).then(({ state }) => (screen = state));
  ${telling(`{
    found, ownPrints, printed, screen, hasKeyboard: field.matches(':focus'), hasPickers: 'showOpenFilePicker' in window,
  }`)}
  addEventListener('keydown', (event) => {
    const isPrint = event.key === 'p' && location.pathname === '/board';
    if (!event.ctrlKey || event.defaultPrevented || !(isPrint || event.key === 'k')) return;
    event.preventDefault();
    if (isPrint) ownPrints++;
    else found++;
  });
  onafterprint = () => printed++;
</script>`;
type Told = {
  found: number;
  ownPrints: number;
  printed: number;
  /** What the page reads of its permission to share one. */
  screen: string;
  hasKeyboard: boolean;
  hasPickers: boolean;
};
const WAIT_MS = 45_000; // a busy computer takes its time for the first page

test('a site has its own shortcuts, Ctrl+P prints a page that has none for it, and no file dialog is there to fail', async () => {
  const site = await startTellingSite<Told>((_, response) => response.end(PAGE));
  onTestFinished(site.stop);
  const { told, sees } = site;
  const app = await startApplication({ isAttached: false, services: site.services('chat', 'board') });
  onTestFinished(app.stop);
  await sees('chat', { hasKeyboard: true, hasPickers: false, screen: 'prompt' });
  await app.xdotool('key', 'ctrl+k');
  await sees('chat', { found: 1 });
  await app.xdotool('key', 'ctrl+p', 'sleep', 3);
  // The page stands still while its preview is open.
  await until(() => app.xdotool('key', 'Escape', 'sleep', 1).then(() => told.get('chat')?.printed), 'the end', WAIT_MS);
  await app.xdotool('key', 'ctrl+2');
  await sees('board', { hasKeyboard: true });
  await app.xdotool('key', 'ctrl+p', 'sleep', 2);
  await sees('board', { ownPrints: 1, printed: 0 });
});
