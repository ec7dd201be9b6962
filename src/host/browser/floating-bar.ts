// The bar above all programs, which the shell page draws.
import type { Displays, FloatingBar, Theme, Window } from '../api';
import type { FloatingBarFacts } from '../in-page/shell-floating-bar';
import type { ShellPage } from './target';

export type FloatingBarDeps = {
  shell: ShellPage;
  displays: Pick<Displays, 'all'>;
  theme: Pick<Theme, 'prefersDark'>;
  focusedWindow: () => Window | null;
};

const WIDTH = 460;
const MARGIN = 8;
/** Before that, the desktop still decides about its place. */
const APPEARING_MS = 300;

export function createFloatingBar({ shell, displays, theme, focusedWindow }: FloatingBarDeps) {
  let shown: FloatingBar | null = null;

  shell.on('floatingBarPressed', ({ button }: { button: number }) => shown?.buttons[button]?.run());
  shell.on('floatingBarClosed', () => {
    const closed = shown;
    shown = null;
    closed?.onClosed();
  });

  function settle(before: Window | null) {
    const { x, y, width } = (displays.all().find(({ isPrimary }) => isPrimary) ?? displays.all()[0]!).workArea;
    shell.call('moveFloatingBar', Math.round(x + (width - WIDTH) / 2), y + MARGIN);
    before?.focus();
  }

  return (bar: FloatingBar | null) => {
    const wasShown = shown !== null;
    shown = bar;
    if (!bar) return void (wasShown && shell.call('hideFloatingBar'));
    const { title, text, since, buttons } = bar;
    const facts: FloatingBarFacts = {
      title,
      text,
      since,
      buttons: buttons.map(({ label, hint, isDanger = false }) => ({ label, hint, isDanger })),
      theme: theme.prefersDark ? 'dark' : 'light',
    };
    const before = focusedWindow();
    const showing = shell.call('showFloatingBar', facts);
    if (!wasShown) showing.then(() => setTimeout(settle, APPEARING_MS, before).unref()).catch(() => {}); // there is none
  };
}
