// The sign-in pages. The older layout keeps them, hidden; today they have no telling names and go a second late.
import { drawCode, h } from '../page/elements';
import type { Session } from '../page/session';

const LINGER_MS = 1_000;

export function createAuthPages(session: Session) {
  const { isToday } = session;
  const signIn = () => session.tell({ type: 'sign_in', isSignedIn: true });
  const element = h(
    'div',
    { id: 'auth-pages', hidden: true },
    !isToday && h('.tabs-tab.page-sign', { hidden: true }),
    h(
      isToday ? '.middle._card_1b0yp_12' : '.middle.tabs-tab.active.page-signQR',
      {},
      drawCode(),
      h('h2', {}, session.say('Log in to the practice page', 'Masuk ke halaman latihan')),
      h('button.solid', { click: signIn }, session.say('Pretend to scan', 'Pura-pura memindai')),
    ),
  );
  let removal: number | undefined;

  if (!isToday) document.body.prepend(element);
  return (isSignedIn: boolean) => {
    clearTimeout(removal);
    if (!isSignedIn) document.body.prepend(element);
    if (isSignedIn && isToday) removal = window.setTimeout(() => element.remove(), LINGER_MS);
    else element.hidden = isSignedIn;
  };
}
