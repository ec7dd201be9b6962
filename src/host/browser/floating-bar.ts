// The bar above all programs, which the shell page draws.
import type { FloatingBar, Theme } from '../api';
import type { FloatingBarFacts } from '../in-page/shell-floating-bar';
import type { ShellPage } from './target';

export type FloatingBarDeps = {
  shell: ShellPage;
  theme: Pick<Theme, 'prefersDark'>;
  /** The application's window has the keyboard. */
  hasFocus: () => boolean;
  takeFocus: () => void;
};

/** It takes the keyboard only when it is there. */
const APPEARING_MS = 300;

export function createFloatingBar({ shell, theme, hasFocus, takeFocus }: FloatingBarDeps) {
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
    const { title, text, since, buttons } = bar;
    const facts: FloatingBarFacts = {
      title,
      text,
      since,
      buttons: buttons.map(({ label, hint, isDanger = false }) => ({ label, hint, isDanger })),
      theme: theme.prefersDark ? 'dark' : 'light',
    };
    const hadFocus = hasFocus();
    const showing = shell.call('showFloatingBar', facts);
    if (wasShown || !hadFocus) return;
    showing.then(() => setTimeout(takeFocus, APPEARING_MS).unref()).catch(() => {}); // there is none
  };
}
