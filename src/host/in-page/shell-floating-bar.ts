// A bar in a small window of its own. The browser keeps that above all programs, but puts no view into it: so
// it is drawn here.
import type { ShellFunctions, Tell } from './desktop-functions';
import { make } from './layer';

export type FloatingBarFacts = {
  title: string;
  text: string;
  /** Counts up from that moment, in milliseconds since 1970. */
  since: number;
  buttons: ReadonlyArray<{ label: string; hint: string; isDanger: boolean }>;
  theme: string;
};
type PictureWindow = {
  requestWindow(options: { width: number; height: number; disallowReturnToOpener: boolean }): Promise<Window>;
};

const SIZE = { width: 460, height: 56 };
const STYLE = `
html { color-scheme: dark; font: 13px/18px "Inter Variable", Inter, "Segoe UI", system-ui, sans-serif; font-variant-emoji: unicode; user-select: none; }
body { display: flex; align-items: center; gap: 10px; height: 100vh; box-sizing: border-box; margin: 0; padding: 0 12px;
  background: light-dark(#fff, #18181f); color: light-dark(#16161d, #f2f2f7); }
i { flex: none; width: 9px; height: 9px; border-radius: 50%; background: #ef4444; animation: pulse 1.6s infinite; }
@keyframes pulse { 50% { opacity: .35; } }
@media (prefers-reduced-motion) { i { animation: none; } }
p { flex: 1; margin: 0; overflow: hidden; display: -webkit-box; -webkit-box-orient: vertical; -webkit-line-clamp: 2; }
time { font-variant-numeric: tabular-nums; opacity: .7; }
button { all: unset; flex: none; padding: 5px 11px; border-radius: 7px; font-weight: 500; background: light-dark(rgb(22 22 45 / .08), rgb(235 235 255 / .12)); }
button.danger { background: #dc2626; color: #fff; }
button:focus-visible { outline: 2px solid #8b5cf6; outline-offset: 1px; }`;

function clock(ms: number): string {
  const seconds = Math.max(0, Math.floor(ms / 1_000));
  const two = (part: number) => String(part % 60).padStart(2, '0');
  const minutes = Math.floor(seconds / 60);
  return minutes < 60 ? `${minutes}:${two(seconds)}` : `${Math.floor(minutes / 60)}:${two(minutes)}:${two(seconds)}`;
}

export function createShellFloatingBar(tell: Tell): ShellFunctions {
  let opened: Window | null = null;
  let wanted: FloatingBarFacts | null = null;
  let isOpening = false;
  let ticking = 0;

  function draw({ title, text, since, buttons, theme }: FloatingBarFacts, { document }: Window) {
    const time = make('time');
    const tick = () => {
      time.textContent = clock(Date.now() - since);
    };
    clearInterval(ticking);
    ticking = setInterval(tick, 1_000);
    tick();
    document.title = title;
    document.documentElement.style.colorScheme = theme;
    const sentence = make('p', { title: text });
    sentence.textContent = text;
    const pressed = buttons.map(({ label, hint, isDanger }, button) => {
      const element = make('button', {
        title: hint,
        'aria-label': hint,
        class: isDanger ? 'danger' : '',
        tabindex: '0',
      });
      element.textContent = label;
      element.addEventListener('click', () => tell('floatingBarPressed', { button }));
      return element;
    });
    document.body.replaceChildren(make('i'), sentence, time, ...pressed);
  }

  return {
    /** Fails where the browser gives no such window. It appears where the browser likes, and takes the focus. */
    async showFloatingBar(facts: FloatingBarFacts) {
      wanted = facts;
      if (opened) return draw(facts, opened);
      if (isOpening) return;
      isOpening = true;
      const { documentPictureInPicture } = globalThis as unknown as { documentPictureInPicture: PictureWindow };
      const options = { ...SIZE, disallowReturnToOpener: true };
      const window = await documentPictureInPicture.requestWindow(options).finally(() => {
        isOpening = false;
      });
      if (!wanted) return window.close();
      opened = window;
      const tellFocus = () => tell('floatingBarFocused');
      if (window.document.hasFocus()) tellFocus();
      else window.addEventListener('focus', tellFocus, { once: true }); // the desktop shows it a little later
      const style = make('style');
      style.textContent = STYLE;
      window.document.head.append(style);
      window.addEventListener('pagehide', () => {
        clearInterval(ticking);
        opened = null;
        if (wanted) tell('floatingBarClosed');
      });
      draw(wanted, window);
    },
    hideFloatingBar() {
      wanted = null;
      opened?.close();
    },
  };
}
