// Asks before a permission is taken back that is in use, or all of them are.
import { useState } from 'react';
import type { ListedMediaPermission } from '../../../../../../shared/services/media-permission';
import { LabelledCheckbox } from '../../../../../kit/controls/checkbox';
import { ConfirmDialog } from '../../../../../kit/dialogs/confirm-dialog';
import { useCallsTranslator } from '../../calls-translator';
import type { Revoke } from './media-permissions';

const KIND_WORDS = {
  audio: 'permissions.kindMic',
  video: 'permissions.kindCamera',
  all: 'permissions.kindBoth',
} as const;

export type RevokeDialogProps = {
  isOpen: boolean;
  asked: Revoke;
  entries: readonly ListedMediaPermission[];
  onClose: () => void;
  revoke: (wanted: Revoke, reload: boolean) => Promise<boolean>;
};

export function RevokeDialog({ isOpen, asked, entries, onClose, revoke }: RevokeDialogProps) {
  const { t, tp } = useCallsTranslator();
  const [wantsReload, setWantsReload] = useState(false);
  const isAll = asked.target === 'all';
  const concerned = entries.filter(({ instanceId }) => isAll || instanceId === asked.target);
  const isInUse = concerned.some(({ inUse }) => inUse);
  const reload = isInUse && wantsReload;

  function close() {
    setWantsReload(false);
    onClose();
  }

  return (
    <ConfirmDialog
      open={isOpen}
      onOpenChange={(next) => !next && close()}
      testId="revoke-media"
      title={
        isAll
          ? t('permissions.revokeAllTitle')
          : t('permissions.inUseTitle', { service: concerned[0]?.serviceName || '—' })
      }
      description={
        isAll
          ? tp('permissions.revokeAllBody', entries.length)
          : t('permissions.inUseBody', { kind: t(KIND_WORDS[asked.kind]) })
      }
      confirmLabel={t(reload ? 'permissions.revokeReload' : 'permissions.revoke')}
      onConfirm={() => revoke(asked, reload)}
    >
      {isInUse && (
        <LabelledCheckbox
          label={t('permissions.revokeReload')}
          hint={t(isAll ? 'permissions.inUseAllBody' : 'permissions.reloadNote')}
          checked={wantsReload}
          onChange={setWantsReload}
        />
      )}
    </ConfirmDialog>
  );
}
