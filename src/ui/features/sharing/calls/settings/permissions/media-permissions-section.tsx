// The services that may use microphone or camera, and the buttons that take this back.
import { useState } from 'react';
import type { ListedMediaPermission } from '../../../../../../shared/services/media-permission';
import { Button } from '../../../../../kit/controls/button';
import { Spinner } from '../../../../../kit/controls/spinner';
import { LoadFailure } from '../../../../../kit/settings-widgets/load-failure';
import { SettingsSection } from '../../../../../kit/settings-widgets/settings-section';
import { toast } from '../../../../../logic/toasts/toast-queue';
import { useCallsTranslator } from '../../calls-translator';
import { MediaPermissionRow } from './media-permission-row';
import { loadMediaPermissions, type Revoke, revokeMediaPermission, useMediaPermissions } from './media-permissions';
import { RevokeDialog } from './revoke-dialog';

const ALL: Revoke = { target: 'all', kind: 'all' };

export function MediaPermissionsSection() {
  const translator = useCallsTranslator();
  const { t, tp } = translator;
  const { status, entries, revoking } = useMediaPermissions();
  const [asked, setAsked] = useState(ALL);
  const [isAsking, setIsAsking] = useState(false);

  function ask(wanted: Revoke) {
    setAsked(wanted);
    setIsAsking(true);
  }

  /** Answers whether it was done. */
  async function revoke(wanted: Revoke, reload: boolean): Promise<boolean> {
    try {
      const { revoked, stillInUse } = await revokeMediaPermission(wanted, reload);
      if (revoked === 0) toast.info(t('permissions.nothing'));
      else {
        const description = stillInUse ? t('permissions.stillInUse') : undefined;
        toast.success(tp('permissions.revoked', revoked), { description });
      }
      return true;
    } catch (error) {
      toast.error(t('permissions.revokeFailed'), error);
      return false;
    }
  }

  const revokeKind = ({ instanceId: target, inUse }: ListedMediaPermission, kind: 'audio' | 'video') =>
    inUse ? ask({ target, kind }) : void revoke({ target, kind }, false);

  return (
    <>
      <SettingsSection
        title={t('permissions.title')}
        description={t('permissions.description')}
        info={t('permissions.info')}
        action={
          entries.length > 0 && (
            <Button variant="danger-soft" size="sm" disabled={revoking !== null} onClick={() => ask(ALL)}>
              {t('permissions.revokeAll')}
            </Button>
          )
        }
      >
        {(status === 'idle' || status === 'loading') && (
          <p role="status" className="flex items-center gap-2 px-4 py-3 text-body-sm text-muted">
            <Spinner />
            {t('permissions.loading')}
          </p>
        )}
        {status === 'error' && <LoadFailure title={t('permissions.failed')} retry={loadMediaPermissions} />}
        {status === 'ready' && entries.length === 0 && (
          <p className="px-4 py-3 text-body-sm text-muted">{t('permissions.empty')}</p>
        )}
        {entries.map((entry) => (
          <MediaPermissionRow key={entry.instanceId} entry={entry} revoking={revoking} onRevoke={revokeKind} />
        ))}
      </SettingsSection>
      <RevokeDialog
        isOpen={isAsking}
        asked={asked}
        entries={entries}
        onClose={() => setIsAsking(false)}
        revoke={revoke}
      />
    </>
  );
}
