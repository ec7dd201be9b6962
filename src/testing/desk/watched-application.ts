// The whole application with live view switched on, and a viewer in a second browser. Run it `inOwnNetwork`.
import { expect } from 'vitest';
import type { LiveViewStatus } from '../../shared/sharing/live-view-status';
import { startSite } from '../fixtures/test-sites';
import { type Application, type ApplicationSetup, prepareApplication } from './application';
import { launchViewerBrowser, openViewer } from './live-viewer';
import { until } from './private-desktop';
import { playTray } from './tray';
import { invoke as ask } from './two-applications';

export const LIVE_PIN = '204816';
export const LOCK_PIN = '731905';
export const [CHAT, MAIL] = ['custom-000001', 'custom-000002'] as const;
/** Whether red, green and blue are bright: a video does not keep exact colours. */
export const COLOURS = { [CHAT]: '101', [MAIL]: '010', neutral: '000' } as const;

const NAMES = { [CHAT]: 'Chat', [MAIL]: 'Mail' };

export const soon = (ask: () => unknown): ReturnType<typeof expect.poll> => expect.poll(ask, { timeout: 40_000 });

/** A text field fills the top quarter. `clicks` holds where the page was clicked, in hundredths of its size. */
const page = (colour: string) => `<style>
  body { background: #${colour.replaceAll('1', 'f')}; height: 500vh }
  html { scrollbar-width: none }
  textarea { position: fixed; inset: 0; width: 100%; height: 25%; font: 20px sans-serif }
</style><textarea></textarea><script>
  var clicks = [];
  var field = document.querySelector('textarea');
  onclick = ({ x, y }) => clicks.push([x / innerWidth, y / innerHeight].map((part) => Math.round(part * 100)));
</script>`;

export type WatchedApplication = Awaited<ReturnType<typeof startWatchedApplication>>;

/** Signs in to the application's own server, and lets viewers in who know the PIN. */
export async function allowLiveView(app: Application) {
  await ask(app, 'account:loginStart');
  await until(() => app.server.server.hub.links.list().length > 0, 'the link to the hub', 60_000);
  await ask(app, 'account:setWebControl', true);
  await ask(app, 'liveView:setEnabled', true, { pin: LIVE_PIN });
}

/** Chat is open in the window. Mail is not, and is zoomed to 150 %. */
export async function startWatchedApplication({ settings }: Pick<ApplicationSetup, 'settings'> = {}) {
  const [chat, mail] = await Promise.all([
    startSite('Chat', page(COLOURS[CHAT])),
    startSite('Mail', page(COLOURS[MAIL])),
  ]);
  const app = await prepareApplication({
    server: 'own',
    settings,
    services: [
      { id: CHAT, type: 'custom', name: NAMES[CHAT], url: chat.url },
      { id: MAIL, type: 'custom', name: NAMES[MAIL], url: mail.url, zoom: 1.5 },
    ],
  });
  await playTray(app.desktop); // with one a closed window is only hidden
  const browser = await launchViewerBrowser();
  /** A request of the window's page. */
  const invoke = <Answer>(...call: unknown[]) => app.ui.evaluate<Answer>(`hv.invoke(...${JSON.stringify(call)})`);
  const stop = () => Promise.all([app.stop(), browser.close(), chat.stop(), mail.stop()]);
  const session = async () => (await invoke<LiveViewStatus>('liveView:status')).sessions[0];

  try {
    await app.start();
    await allowLiveView(app);
    await invoke('lock:configure', { method: 'pin', secret: LOCK_PIN });
  } catch (error) {
    const log = app.log();
    await stop();
    throw new Error(`Live view was never switched on:\n${log}`, { cause: error });
  }

  /** In a browser of its own, signed in as the owner. */
  async function newViewer() {
    const viewer = await openViewer(browser, app.server.server);
    const sees = (what: keyof typeof COLOURS) =>
      soon(async () => (await viewer.seen(0.05, 0.9)).colour).toBe(COLOURS[what]);
    return {
      ...viewer,
      sees,
      async enter(id: keyof typeof NAMES) {
        await viewer.watch(NAMES[id]);
        await viewer.givePin(LIVE_PIN);
        await sees(id);
      },
    };
  }

  /** What a service's page holds. */
  const read = async (id: string, expression: string) => (await app.pageOf(id)).evaluate(expression);

  return {
    app,
    invoke,
    session,
    newViewer,
    read,
    /** The person at the computer empties the open service's field, and their real keys go there from now on. */
    async beginTyping() {
      await until(async () => {
        await read(CHAT, 'field.focus()');
        await app.xdotool('mousemove', 720, 220, 'click', 1, 'key', 'x');
        return read(CHAT, 'field.value');
      }, 'the keyboard');
      await app.xdotool('key', 'ctrl+a', 'z');
      await soon(() => read(CHAT, 'field.value')).toBe('z');
      await read(CHAT, 'field.value = ""');
    },
    /** Between tests. */
    async endSession() {
      await Promise.all(browser.contexts().map((context) => context.close()));
      await soon(session).toBeUndefined();
    },
    stop,
  };
}
