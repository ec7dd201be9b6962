// Warns that somebody put a file beside the chat's data, which the engine has set aside.
import { Button } from '../../../kit/controls/button';
import { useHvChatTranslator } from '../../../texts/chat/chat-translator';
import { useHvChatClientStore } from '../store/chat-store';
import { dismissStorageWarning } from '../store/notices';
import { NoticeBanner } from './notice-banner';

/**
 * Shows a danger notice for as long as the client store reports the quarantine. It keeps no state
 * of its own: the button calls dismissStorageWarning, and the banner goes when the status changes.
 * In the settings it has a border all round, in the list just the line below.
 */
export function StorageWarningBanner({ place }: { place: 'list' | 'settings' }) {
  const { t } = useHvChatTranslator();
  const isShown = useHvChatClientStore(({ status }) => status.storageWarning === 'wal_quarantined');
  if (!isShown) return null;
  return (
    <NoticeBanner
      tone="danger"
      title={t('banner.storage.title')}
      className={place === 'settings' ? 'rounded-lg border' : undefined}
      actions={
        <Button size="xs" onClick={dismissStorageWarning}>
          {t('common.understood')}
        </Button>
      }
    >
      {t('banner.storage.body')}
    </NoticeBanner>
  );
}
