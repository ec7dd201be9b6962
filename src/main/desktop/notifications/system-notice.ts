// A notification of the application itself, and what it says when not everybody may read it.
import type { Lang } from '../../../shared/base/language';
import { t } from '../../base/texts/texts';
import type { NotificationContent } from './notification-content';

export type SystemNotificationOptions = NotificationContent & {
  /** Shown instead while the application is locked; without them the title stays and the body tells only of news. */
  privateTitle?: string;
  privateBody?: string;
  isSilent?: boolean;
  /** A newer notice replaces the one with the same tag. Windows hands the tag back after a restart. */
  tag?: string;
  group?: string; // macOS
  /** Notices of the assistant have a switch of their own, so they come through when all others are off. */
  category?: 'ai';
  /** Somebody waits for the person: it comes also behind the privacy screen, and once more when a lock has closed it. */
  isAwaited?: boolean;
  onClick?: () => void;
};

export const lockedNoticeContent = (notice: SystemNotificationOptions, lang: Lang): NotificationContent => ({
  title: notice.privateTitle ?? notice.title,
  body: notice.privateBody ?? t(lang, 'notif.newMessage'),
});

/** One notice for all that the assistant did while nobody was told. */
export function summarizeAiNotices(
  notices: readonly SystemNotificationOptions[],
  lang: Lang,
): SystemNotificationOptions | undefined {
  const last = notices.at(-1);
  if (notices.length < 2) return last;
  const body = t(lang, 'privacy.aiSummaryBody', { count: notices.length });
  return {
    category: 'ai',
    title: t(lang, 'privacy.aiSummaryTitle'),
    body,
    privateBody: body,
    isSilent: notices.every(({ isSilent }) => isSilent === true),
    onClick: last?.onClick,
  };
}
