// Under the top bar: that the account is suspended, or else the server's most important notice.
import type { ReactNode } from 'react';
import type { AccountNotice } from '../../../../shared/online/account-state';
import { Button } from '../../../kit/controls/button';
import { InlineBanner } from '../../../kit/controls/inline-banner';
import { TONE_ICON } from '../../../kit/controls/tone';
import { openSettingsAt } from '../../../logic/settings-focus/settings-focus';
import { useAccountStatus, useIsAccountSuspended } from '../../../state/live-resources/account-status';
import { useAccountTranslator } from '../../../texts/ui-translator';
import {
  accountNoticeKey,
  decideBannerNotice,
  dismissAccountNotice,
  dismissedAccountNotices,
  NOTICE_TONES,
} from './account-notices';
import { OpenNoticeButton } from './open-notice-button';
import { PortalButton } from './portal-button';

/**
 * Draws at most one banner, and nothing unless the phase is signed_in. A suspension comes first
 * and skips the notices altogether. Otherwise decideBannerNotice picks from the notices whose key
 * is not yet in the dismissed store, and closing the banner adds its key there, so the next render
 * picks the following notice or none. Both cases go through NoticeBanner, which turns the tone
 * into a look and a screen reader role.
 */
export function AccountBanner() {
  const { t, lang } = useAccountTranslator();
  const status = useAccountStatus();
  const isSuspended = useIsAccountSuspended();
  // Read above the early returns, since React needs the same hooks in the same order on every
  // render.
  const dismissed = dismissedAccountNotices(({ keys }) => keys);
  if (status?.phase !== 'signed_in') return null;

  // No onDismiss goes along here, unlike for a notice: the suspension stays up for as long as the
  // state lasts.
  if (isSuspended) {
    const action = (
      <PortalButton page="account" size="xs">
        {t('suspended.action')}
      </PortalButton>
    );
    return <NoticeBanner tone="danger" title={t('suspended.title')} body={t('suspended.body')} action={action} />;
  }

  // With a warning first in the list and a critical notice second, the critical one wins; once
  // that is dismissed, the warning follows. An info notice is never picked, so it shows on the
  // profile tab alone.
  const notice = decideBannerNotice(status.notices, dismissed);
  if (!notice) return null;
  // The key makes React mount a fresh banner when another notice takes the place.
  return (
    <NoticeBanner
      key={accountNoticeKey(notice)}
      tone={NOTICE_TONES[notice.severity]}
      title={notice.title[lang]}
      body={notice.body[lang]}
      action={notice.action && <NoticeAction {...notice.action} />}
      onDismiss={() => dismissAccountNotice(notice)}
    />
  );
}

function NoticeAction({ kind, path }: NonNullable<AccountNotice['action']>) {
  const { t } = useAccountTranslator();
  // Every kind but update_app leads to the portal; an update is made in this application, so its
  // button opens the settings.
  if (kind !== 'update_app') return <OpenNoticeButton path={path} />;
  return (
    <Button size="xs" onClick={() => openSettingsAt('updates')}>
      {t('notice.updateApp')}
    </Button>
  );
}

type NoticeBannerProps = {
  tone: 'danger' | 'warning' | 'info';
  title: string;
  body: string;
  action: ReactNode;
  onDismiss?: () => void;
};

function NoticeBanner({ tone, title, body, action, onDismiss }: NoticeBannerProps) {
  const { t } = useAccountTranslator();
  const Icon = TONE_ICON[tone];
  // With a body, a title that lacks closing punctuation gets a full stop: "Maintenance" becomes
  // "Maintenance." while "Ready?" stays. Without a body the title is left as it is. The text is
  // cut after two lines, so the tooltip holds all of it.
  return (
    <InlineBanner
      testId="account-banner"
      tone={tone === 'info' ? 'accent' : tone}
      role={tone === 'info' ? 'status' : 'alert'}
      icon={<Icon aria-hidden />}
      actions={action}
      onDismiss={onDismiss}
      dismissLabel={t('notice.dismiss')}
    >
      <p title={body ? `${title} — ${body}` : title} className="line-clamp-2">
        <span className="font-semibold">{body && !/[.!?]$/.test(title) ? `${title}.` : title}</span>{' '}
        <span className="text-muted">{body}</span>
      </p>
    </InlineBanner>
  );
}
