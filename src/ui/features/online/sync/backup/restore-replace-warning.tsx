// Names what a replacing restore deletes, and has the user confirm it.
import type { BackupSummary } from '../../../../../shared/online/backup';
import { Callout } from '../../../../kit/controls/callout';
import { LabelledCheckbox } from '../../../../kit/controls/checkbox';
import { useAppStore } from '../../../../state/store/app-store';
import { useTranslator } from '../../../../texts/ui-translator';

/**
 * Tells the user what replacing would remove, using the preview that came with the backup's
 * summary, and passes the state of the confirming checkbox back to the caller. It keeps no consent
 * of its own: `isConfirmed` comes from above and `onConfirm` reports each change.
 */
type WarningProps = { summary: BackupSummary; isConfirmed: boolean; onConfirm: (isConfirmed: boolean) => void };

export function RestoreReplaceWarning({ summary, isConfirmed, onConfirm }: WarningProps) {
  const { t, tp } = useTranslator();
  // The number of services here now, set against the number in the backup in the warning's title.
  // The hook has to run before the early return below.
  const current = useAppStore(({ services }) => services.length);
  // Without a preview there is no checkbox either. The consent then cannot be given, so the
  // wizard's restore button stays blocked in replace mode and only merging is left.
  if (!summary.replacePreview) return <Callout tone="warning">{t('backup.restore.replaceUnknown')}</Callout>;

  const { removeServices, removeWorkspaces: workspaces, removeProfiles: profiles, syncActive } = summary.replacePreview;
  // Chooses the wording and whether the names are listed. With 3 services to remove, the text and
  // the checkbox speak of 3 and their names follow; with 0 the list is left out and other texts
  // are used, but the confirmation is still asked for.
  const count = removeServices.length;
  return (
    <>
      <Callout tone="danger" title={t('backup.restore.replaceWarn', { current, backup: summary.services })}>
        <p>{count > 0 ? tp('backup.restore.replaceRemoves', count) : t('backup.restore.replaceRemovesNone')}</p>
        {count > 0 && (
          <ul className="my-1.5 flex flex-wrap gap-1.5">
            {removeServices.map(({ id, name }) => (
              <li
                key={id}
                className="truncate rounded-full border border-danger-line bg-surface px-2 text-caption text-foreground"
              >
                {name}
              </li>
            ))}
          </ul>
        )}
        {workspaces + profiles > 0 && <p>{t('backup.restore.replaceOther', { workspaces, profiles })}</p>}
        {syncActive && <p>{t('backup.restore.replaceSync')}</p>}
      </Callout>
      <LabelledCheckbox
        isFramed
        label={count > 0 ? tp('backup.restore.replaceConfirm', count) : t('backup.restore.replaceConfirmNone')}
        checked={isConfirmed}
        onChange={onConfirm}
      />
    </>
  );
}
