// The bar above all programs, which the shell page draws.
import type { FloatingBar, Theme } from '../../api';
import type { FloatingBarFacts } from '../../in-page/shell-floating-bar';
import type { ShellPage } from '../target';

export type FloatingBarDeps = {
  shell: ShellPage;
  theme: Pick<Theme, 'prefersDark'>;
  /** Does the application's window have it? */
  hasKeyboard: () => Promise<boolean>;
  takeFocus: () => void;
};

export function createFloatingBar({ shell, theme, hasKeyboard, takeFocus }: FloatingBarDeps) {
  let shown: FloatingBar | null = null;
  /** Before the bar was there: it takes the keyboard when it appears. */
  let hadKeyboard = Promise.resolve(false);

  shell.on('floatingBarPressed', ({ button }: { button: number }) => shown?.buttons[button]?.run());
  shell.on('floatingBarFocused', async () => {
    if (await hadKeyboard) takeFocus();
  });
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
    if (!wasShown) hadKeyboard = hasKeyboard();
    shell.call('showFloatingBar', facts);
  };
}
