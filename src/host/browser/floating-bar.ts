// The bar above all programs, which the shell page draws.
import type { Displays, FloatingBar, Theme } from '../api';
import type { FloatingBarFacts } from '../in-page/shell-floating-bar';
import type { ShellPage } from './target';

export type FloatingBarDeps = {
  shell: ShellPage;
  displays: Pick<Displays, 'all'>;
  theme: Pick<Theme, 'prefersDark'>;
};

const WIDTH = 460;
const MARGIN = 8;

export function createFloatingBar({ shell, displays, theme }: FloatingBarDeps) {
  let shown: FloatingBar | null = null;

  shell.on('floatingBarPressed', ({ button }: { button: number }) => shown?.buttons[button]?.run());
  shell.on('floatingBarClosed', () => {
    const closed = shown;
    shown = null;
    closed?.onClosed();
  });

  return (bar: FloatingBar | null) => {
    const wasShown = shown !== null;
    shown = bar;
    if (!bar) return void (wasShown && shell.call('hideFloatingBar'));
    const { x, y, width } = (displays.all().find(({ isPrimary }) => isPrimary) ?? displays.all()[0]!).workArea;
    const { title, text, since, buttons } = bar;
    const facts: FloatingBarFacts = {
      title,
      text,
      since,
      buttons: buttons.map(({ label, hint, isDanger = false }) => ({ label, hint, isDanger })),
      theme: theme.prefersDark ? 'dark' : 'light',
      place: { x: Math.round(x + (width - WIDTH) / 2), y: y + MARGIN },
    };
    shell.call('showFloatingBar', facts);
  };
}
