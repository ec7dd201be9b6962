// For end-to-end tests: stands between the account and the desktop, to see what it opens and to play a focus.
import { createEvent } from '../../../shared/base/event';
import type { AccountDeps, createAccount } from './account-service';

type Account = Pick<ReturnType<typeof createAccount>, 'account' | 'fetchMe'>;

const OPENED_KEPT = 50;

export function createAccountTestHook({ app, shell, urls, log }: Pick<AccountDeps, 'app' | 'shell' | 'urls' | 'log'>) {
  const focused = createEvent<void>((err) => log.warn('pendengar fokus uji gagal', { err }));
  let opened: readonly string[] = [];

  const desktop: Pick<AccountDeps, 'app' | 'shell'> = {
    app: {
      platform: app.platform,
      arch: app.arch,
      version: app.version,
      onNetworkReturned: (listener) => app.onNetworkReturned(listener),
      onWindowFocused(listener) {
        const ends = [app.onWindowFocused(listener), focused.on(listener)];
        return () => {
          for (const end of ends) end();
        };
      },
    },
    shell: {
      openPrivately(address) {
        opened = [...opened, address].slice(-OPENED_KEPT);
        return shell.openPrivately(address);
      },
    },
  };

  return Object.freeze({
    desktop,
    hookFor: ({ account, fetchMe }: Account) => ({
      opened: () => opened,
      fetchMe: () => fetchMe('manual'),
      urls,
      focus: () => focused.emit(),
      state: account.status,
    }),
  });
}
