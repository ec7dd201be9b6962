// A person who types without looking: each step is one run of the keyboard, so that the letters follow the command at
// once. Nothing is attached to the browser. What stands in a field, its page tells its site; the core asks its own page.
import type { ApplicationSetup } from '../desk/application';
import { until } from '../desk/private-desktop';
import { startTellingSite, telling } from '../desk/telling-site';
import { startUnattachedApplication } from '../desk/unattached-application';

const PAGE = `<!doctype html><title>Chat</title><body style="margin:0;overflow:hidden">
<textarea id="field" autofocus style="display:block;width:100vw;height:100vh;box-sizing:border-box;font-size:30px"></textarea>Bakso<script>
  let endKeys = 0;
  ${telling(`{
    endKeys, text: field.value, selection: String(getSelection()),
    hasKeyboard: document.hasFocus(), isVisible: document.visibilityState === 'visible',
  }`)}
  onkeydown = ({ key }) => ({ F8: () => open('/popup'), F9: () => alert('Sure?'), End: () => endKeys++ })[key]?.();
</script>`;
const FRAME_HOSTS = { 'the same site': '127.0.0.1', 'another site': 'localhost' } as const;
const inFrame = (host: string) => `<!doctype html><title>Chat</title><body style="margin:0">
<iframe style="border:0;width:100vw;height:100vh"></iframe><script>
  document.querySelector('iframe').src = location.href.replace('127.0.0.1', '${host}');
</script>`;
const OWN_FIELDS = `JSON.stringify({
  text: [...document.querySelectorAll('input:not([type=checkbox], [type=radio]), textarea')]
    // What fades away, and what only waits for its page, has not arrived.
    .filter((field) => !field.closest('[role=dialog][data-state=closed], [data-hvc-composer], [data-stand-in]'))
    .map(({ value }) => value).join(''),
  message: document.querySelector('[data-hvc-composer]')?.value ?? '',
  hasCursor: document.hasFocus() && document.activeElement.matches('input, textarea'),
  isInMessage: document.activeElement.matches('[data-hvc-composer]'),
})`;

/** `message`: HV Chat's field for it; `window`: all other fields of the application's own page. */
export type Place = 'chat' | 'mail' | 'popup' | 'message' | 'window';
type OwnFields = { text: string; message: string; hasCursor: boolean; isInMessage: boolean };
type Told = { endKeys: number; text: string; selection: string; hasKeyboard: boolean; isVisible: boolean };
const WAIT_MS = 20_000;
// Places in a window of the first size.
export const AT = {
  chatTile: [40, 171],
  mailTile: [40, 225],
  addWorkspace: [40, 110],
  addService: [40, 279],
  search: [594, 24],
  reload: [257, 66],
  home: [287, 66],
  serviceSettings: [1246, 62],
  page: [700, 500],
  settings: [40, 768],
  // Once there is HV Chat, its tile stands above the services.
  hvChat: [40, 171],
  chatBelowHvChat: [40, 231],
  conversation: [203, 262],
  message: [800, 735],
} as const;

export type TypingSetup = ApplicationSetup & {
  /** The services, of which the first is open. */
  pages?: readonly string[];
  /** The field of `chat` lies in a frame of this one, as many editors do. */
  frameOf?: keyof typeof FRAME_HOSTS;
};
export type TypingPerson = Awaited<ReturnType<typeof startTypingPerson>>;

export async function startTypingPerson({ pages = ['chat', 'mail'], frameOf, ...setup }: TypingSetup = {}) {
  const site = await startTellingSite<Told>(({ url, headers }, response) => {
    const isAround = frameOf && url === '/chat' && headers['sec-fetch-dest'] !== 'iframe';
    response.end(isAround ? inFrame(FRAME_HOSTS[frameOf]) : PAGE);
  });
  const { told } = site;
  const { app, window, inCore, inOwnPage, ask, click } = await startUnattachedApplication({
    ...setup,
    services: site.services(...pages),
  });
  const own = async (): Promise<OwnFields> => JSON.parse(await inOwnPage(OWN_FIELDS));
  async function texts(): Promise<Record<Place, string>> {
    const textOf = (page: string) => told.get(page)?.text ?? '';
    const { text: window, message } = await own();
    return { chat: textOf('chat'), mail: textOf('mail'), popup: textOf('popup'), message, window };
  }

  return {
    app,
    told,
    own,
    inCore,
    ask,
    click,
    drag: ([x, y]: readonly [number, number]) => {
      const moveTo = (top: number) => ['mousemove', '--window', window, x, top, 'sleep', 0.2];
      return app.xdotool(...moveTo(y), 'mousedown', 1, ...moveTo(y + 4), ...moveTo(y + 12), ...moveTo(y), 'mouseup', 1);
    },
    /** Keys, and then a word. Answers what of it has come where. */
    async typeAfter(keys: readonly string[], word: string, delayMs: number) {
      const before = await texts();
      const pressed = keys.flatMap((key) => (key === 'pause' ? ['sleep', 1] : ['key', '--delay', delayMs, key]));
      await app.xdotool(...pressed, 'type', '--delay', delayMs, word);
      const arrived = async () => {
        const now = await texts();
        const news = (Object.keys(now) as Place[]).map((place) => {
          const [old, text] = [before[place], now[place]];
          return [place, text.startsWith(old) ? text.slice(old.length) : text] as const;
        });
        return Object.fromEntries(news.filter(([, text]) => text !== ''));
      };
      const count = async () => Object.values(await arrived()).join('').length >= word.length;
      await until(count, '', WAIT_MS).catch(() => {}); // what is lost never comes
      return arrived();
    },
    async stop() {
      await app.stop();
      await site.stop();
    },
  };
}
