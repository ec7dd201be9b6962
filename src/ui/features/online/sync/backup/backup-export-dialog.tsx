// Saves a backup, with or without a password.
import { HardDriveDownload, LockKeyhole } from 'lucide-react';
import { useState } from 'react';
import { BACKUP_PASSWORD_MAX } from '../../../../../shared/online/backup';
import { useRunning } from '../../../../kit/controls/use-running';
import { PasswordStrength } from '../../../../kit/settings-widgets/password-strength';
import { SwitchSetting } from '../../../../kit/settings-widgets/setting-row';
import { SettingsSection } from '../../../../kit/settings-widgets/settings-section';
import { toast } from '../../../../logic/toasts/toast-queue';
import { useTranslator } from '../../../../texts/ui-translator';
import { BackupDialog, Failure } from './backup-dialog';
import { exportBackup } from './backup-requests';
import { PasswordField } from './password-field';
import { checkNewPassword } from './password-problems';

/** More than is allowed, so that a password that is too long is reported instead of being cut unnoticed. */
const FIELD_MAX = BACKUP_PASSWORD_MAX + 8;

/**
 * Collects the options for one backup and saves it. Both switches and both password fields live in
 * this component's state, and `save` turns them into a single request. The dialog closes itself
 * only after a file has been written; a failed or abandoned save leaves everything typed in place
 * for another try.
 */
export function BackupExportDialog({ onClose }: { onClose: () => void }) {
  const { t } = useTranslator();
  const [encrypts, setEncrypts] = useState(true);
  const [includesSecrets, setIncludesSecrets] = useState(false);
  const [password, setPassword] = useState('');
  const [repeat, setRepeat] = useState('');
  // Set by the first press on save and never taken back, so from then on the password checks are
  // shown on every keystroke.
  const [isAttempted, setIsAttempted] = useState(false);
  const [error, setError] = useState<string | null>(null);
  const [running, run] = useRunning<'save'>();
  // What the fields show, computed anew on each render. Before the first attempt, 'abc' repeated
  // against 'abcdef' shows nothing, because 3 characters are fewer than 6; 'abcdeg' shows a
  // mismatch, because the repeat is now as long as the password. A password over the limit is
  // reported at once.
  const shown = checkNewPassword(password, repeat, isAttempted);

  function changeEncrypts(isOn: boolean) {
    setEncrypts(isOn);
    // Network secrets may go into a backup only when it is encrypted. The second switch is merely
    // disabled without encryption, so its value has to be cleared here, or a hidden "on" would
    // still be sent. Turning encryption back on does not restore it.
    if (!isOn) setIncludesSecrets(false);
  }

  async function save() {
    setIsAttempted(true);
    // The new `isAttempted` reaches this component only with the next render, so the strict check
    // is asked for directly with true. Using `shown` here would let a password that is too short
    // through on the first press.
    const { length, isMismatch } = checkNewPassword(password, repeat, true);
    // The password problems count only while encrypting. What was typed before encryption was
    // turned off stays in state, but must not hold up a save without a password.
    if (encrypts && (length || isMismatch)) return;
    // Removes the message of the last attempt while the new one runs, which also lets `Failure`
    // scroll into view again should this one fail as well.
    setError(null);
    // A null passphrase asks for a backup without encryption; leftover text in the fields is not
    // sent.
    const options = { passphrase: encrypts ? password : null, includeNetworkSecrets: includesSecrets };
    const result = await run('save', () => exportBackup(options));
    if (!result.ok) return setError(result.error);
    const { path } = result.value;
    // The request succeeded but no file was written, so there is neither an error nor a toast, and
    // the dialog stays open.
    if (path === null) return;
    toast.success(t('backup.export.saved'), { description: t('backup.export.savedPath', { path }) });
    onClose();
  }

  return (
    <BackupDialog
      Icon={HardDriveDownload}
      title={t('backup.export.title')}
      description={t('backup.export.body')}
      isBusy={running !== null}
      submit={{ label: t('backup.export.save'), busyLabel: t('backup.export.saving') }}
      onSubmit={save}
      onClose={onClose}
    >
      <SettingsSection>
        <SwitchSetting
          label={
            <span className="flex items-center gap-1.5">
              <LockKeyhole aria-hidden className="size-3.5 text-muted" />
              {t('backup.export.encrypt')}
            </span>
          }
          description={t('backup.export.encryptBody')}
          checked={encrypts}
          onChange={changeEncrypts}
        >
          {encrypts && (
            <div className="flex flex-col gap-2">
              <PasswordField
                label={t('backup.export.passphrase')}
                error={shown.length && t(`backup.export.${shown.length}`)}
                autoFocus
                autoComplete="new-password"
                maxLength={FIELD_MAX}
                value={password}
                onChange={setPassword}
              />
              <PasswordStrength secret={password} />
              <PasswordField
                label={t('backup.export.confirm')}
                error={shown.isMismatch ? t('backup.export.mismatch') : null}
                autoComplete="new-password"
                maxLength={FIELD_MAX}
                value={repeat}
                onChange={setRepeat}
              />
              <p className="text-caption text-warning">{t('backup.export.forget')}</p>
            </div>
          )}
        </SwitchSetting>
        <SwitchSetting
          label={t('backup.export.secrets')}
          description={t(encrypts ? 'backup.export.secretsBody' : 'backup.export.secretsNeedEncrypt')}
          disabled={!encrypts}
          checked={includesSecrets}
          onChange={setIncludesSecrets}
        />
      </SettingsSection>
      <p className="text-caption text-muted">
        {t('backup.never')} {t('backup.chat')}
      </p>
      <Failure title={t('backup.export.failed')} error={error} />
    </BackupDialog>
  );
}
