// Greets the user after signing in. The account that is there when the application starts is no news.
import type { AccountState } from '../../../shared/online/account-state';
import { accountStatusResource } from '../../state/live-resources/account-status';
import { windowSeenResource } from '../../state/live-resources/window-seen';
import { useAppStore } from '../../state/store/app-store';
import { getTranslator } from '../../texts/ui-translator';
import { toast } from './toast-queue';

const SHOWN_MS = 8_000;

type AccountAnnouncement = {
  email: string;
  /** The system keeps no secrets, so the next start asks again. */
  memoryOnly: boolean;
};

/** Whoever signs in has their browser before the window. */
const isSeen = () => !useAppStore.getState().lock.locked && windowSeenResource.get().data === true;

function showAccountAnnouncement({ email, memoryOnly }: AccountAnnouncement) {
  const { t } = getTranslator();
  const title = t('account.announce.signedIn', { email });
  const options = { id: 'account-welcome', duration: SHOWN_MS };
  if (memoryOnly) toast.warning(title, { ...options, description: t('account.announce.memoryOnly') });
  else toast.success(title, options);
}

/** Answers the function that ends it. */
export function startAccountAnnouncements(): () => void {
  let previous: AccountState | null = accountStatusResource.get().data;
  let isWaitingForAccount = false; // signed in, but the core does not know yet as whom
  let held: AccountAnnouncement | null = null; // until it can be read

  function announce({ account, error }: AccountState) {
    isWaitingForAccount = account === null;
    if (!account) return;
    held = { email: account.email, memoryOnly: error?.code === 'secure_storage' };
    showOnceSeen();
  }

  function showOnceSeen() {
    if (!held || !isSeen()) return;
    showAccountAnnouncement(held);
    held = null;
  }

  const endAccount = accountStatusResource.store.subscribe(({ data }) => {
    if (!data || data === previous) return;
    const before = previous;
    previous = data;
    if (data.phase !== 'signed_in') {
      held = null;
      isWaitingForAccount = false;
    } else if (before && (before.phase !== 'signed_in' || isWaitingForAccount)) {
      announce(data);
    }
  });
  const endLock = useAppStore.subscribe(showOnceSeen);
  windowSeenResource.ensure();
  const endSeen = windowSeenResource.store.subscribe(showOnceSeen);
  return () => {
    endAccount();
    endLock();
    endSeen();
  };
}
