// Which of the server's notices gets the banner. One that the user has dismissed stays away until the page is reloaded.
import type { AccountNotice } from '../../../../shared/online/account-state';
import { createUiStore } from '../../../state/store/ui-store';

export const NOTICE_TONES = { critical: 'danger', warning: 'warning', info: 'info' } as const;

/** A notice whose end or title changes is a new one. */
export const accountNoticeKey = ({ code, expires_at, title }: AccountNotice) =>
  `${code}|${expires_at ?? ''}|${title.id}`;

export const dismissedAccountNotices = createUiStore<{ keys: readonly string[] }>({ keys: [] });

export const dismissAccountNotice = (notice: AccountNotice) =>
  dismissedAccountNotices.setState(({ keys }) => ({ keys: [...keys, accountNoticeKey(notice)] }));

export function decideBannerNotice(notices: readonly AccountNotice[], dismissedKeys: readonly string[]) {
  const left = notices.filter((notice) => !dismissedKeys.includes(accountNoticeKey(notice)));
  return left.find(({ severity }) => severity === 'critical') ?? left.find(({ severity }) => severity === 'warning');
}
