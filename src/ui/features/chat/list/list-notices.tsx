// What the account has to say above its conversations: rejected keys, a foreign file, no connection.
import { Button } from '../../../kit/controls/button';
import { useHvChatTranslator } from '../../../texts/chat/chat-translator';
import { NoticeBanner } from '../pieces/notice-banner';
import { StorageWarningBanner } from '../pieces/storage-banner';
import { useHvChatClientStore } from '../store/chat-store';
import { dismissNotice } from '../store/notices';

/**
 * Speaks of the account's own identity only; other people's entries in `rejectedIdentity` are not
 * looked at.
 */
function RejectedSelfBanner() {
  const { t } = useHvChatTranslator();
  // Answers a string or null rather than an object, so the banner renders again only when the
  // value changes. The key contains the fingerprint: a dismissed notice stays away for that one,
  // while another rejected identity has a new key and is shown. Without an account there is
  // nothing to look up.
  const notice = useHvChatClientStore(({ rejectedIdentity, status, dismissed }) => {
    const identity = status.accountId === null ? undefined : rejectedIdentity[status.accountId];
    const key = `rejected:self:${identity?.aik_fp}`;
    return identity && !dismissed[key] ? key : null;
  });
  if (notice === null) return null;
  return (
    <NoticeBanner
      tone="danger"
      actions={
        <Button size="xs" onClick={() => dismissNotice(notice)}>
          {t('common.understood')}
        </Button>
      }
    >
      {t('banner.rejectedSelf')}
    </NoticeBanner>
  );
}

function ConnectionNote() {
  const { t, tp } = useHvChatTranslator();
  const connection = useHvChatClientStore(({ status }) => status.connection);
  const outbox = useHvChatClientStore(({ status }) => status.outbox);
  // Any state but `connected` shows a note. While connecting, the number of waiting messages is
  // not mentioned; it appears only in the offline text.
  if (connection === 'connected') return null;
  const offline = outbox > 0 ? tp('list.offlineQueued', outbox) : t('list.offline');
  return (
    <p role="status" className="border-line border-b bg-hover px-4 py-2 text-caption text-muted">
      {connection === 'connecting' ? t('list.connecting') : offline}
    </p>
  );
}

export const ListNotices = () => (
  <>
    <RejectedSelfBanner />
    <StorageWarningBanner place="list" />
    <ConnectionNote />
  </>
);
