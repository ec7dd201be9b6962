// The tab from which a backup is made or restored.
import { ArchiveRestore, HardDriveDownload } from 'lucide-react';
import { useState } from 'react';
import { Button } from '../../../../kit/controls/button';
import { SettingAnchor } from '../../../../kit/settings-widgets/setting-row';
import { useTranslator } from '../../../../texts/ui-translator';
import { ActionCard } from '../action-card';
import { BackupExportDialog } from './backup-export-dialog';
import { RestoreBackupWizard } from './restore-backup-wizard';

/**
 * Shows one card for each way to go on and opens the matching dialog. A card's `name` does double
 * duty: it picks the texts under `backup.` and is the value stored in `open`, which decides the
 * dialog that is drawn. A new entry therefore needs its texts and its own dialog line below.
 */
const CARDS = [
  { name: 'export', anchor: 'sync.backupExport', Icon: HardDriveDownload },
  { name: 'restore', anchor: 'sync.backupRestore', Icon: ArchiveRestore },
] as const;

export function BackupSection() {
  const { t } = useTranslator();
  // One value rather than two flags, so both dialogs can never be open together. A dialog is
  // mounted only while its name is stored here; closing it drops its state, so typed passwords and
  // a chosen file are gone at the next opening.
  const [open, setOpen] = useState<'export' | 'restore' | null>(null);
  const close = () => setOpen(null);
  return (
    <>
      <div className="grid gap-3 sm:grid-cols-2">
        {CARDS.map(({ name, anchor, Icon }) => (
          <SettingAnchor key={name} id={anchor}>
            <ActionCard
              Icon={Icon}
              title={t(`backup.${name}.title`)}
              body={t(`backup.${name}.body`)}
              info={t(`backup.${name}.info`)}
            >
              <Button size="sm" onClick={() => setOpen(name)}>
                {t(`backup.${name}.action`)}
              </Button>
            </ActionCard>
          </SettingAnchor>
        ))}
      </div>
      <p className="mt-3 text-caption text-muted">
        {t('backup.never')} {t('backup.chat')}
      </p>
      {open === 'export' && <BackupExportDialog onClose={close} />}
      {open === 'restore' && <RestoreBackupWizard onClose={close} />}
    </>
  );
}
