// Restores a backup in three steps: choose the file, give its password if it has one, and review it.
import { ArchiveRestore, FileUp, LockKeyhole } from 'lucide-react';
import { useState } from 'react';
import { BACKUP_PASSWORD_MAX, type BackupSummary } from '../../../../../shared/online/backup';
import { Button } from '../../../../kit/controls/button';
import { Callout } from '../../../../kit/controls/callout';
import { Spinner } from '../../../../kit/controls/spinner';
import { useRunning } from '../../../../kit/controls/use-running';
import { toast } from '../../../../logic/toasts/toast-queue';
import { getTranslator, useTranslator } from '../../../../texts/ui-translator';
import { BackupDialog, Failure } from './backup-dialog';
import { importBackup, inspectBackup, unlockBackup } from './backup-requests';
import { PasswordField } from './password-field';
import { type RestoreChoices, RestoreReview } from './restore-review';

/**
 * Leads one dialog through the restore, with each step carrying just the data it needs. Inspecting
 * a file yields a token that names it in the later requests; a file without a password skips from
 * choosing straight to the summary. The requests run through `run`, which marks the dialog busy,
 * and `goTo` makes the change to another step. Edits within a step replace the step object
 * directly. The dialog closes only after an import that went through.
 */
type Step =
  | { name: 'choose' }
  | { name: 'passphrase'; token: string; password: string }
  | { name: 'summary'; token: string; summary: BackupSummary; choices: RestoreChoices };

/**
 * The mildest answers come first: merge, no consent to replace, no custom scripts.
 * `keepDefaultProfile` starts true only when the backup would bring a new default, so a summary
 * with `newDefaultProfile` 'Work' gives true and one without it gives false.
 */
const firstChoices = ({ newDefaultProfile }: BackupSummary): RestoreChoices => ({
  mode: 'merge',
  confirmReplace: false,
  includeCustomJs: false,
  keepDefaultProfile: newDefaultProfile !== undefined,
});

export function RestoreBackupWizard({ onClose }: { onClose: () => void }) {
  const { t } = useTranslator();
  const [step, setStep] = useState<Step>({ name: 'choose' });
  const [error, setError] = useState<string | null>(null);
  // Holds the name of the step whose request is running, or null when none is.
  const [running, run] = useRunning<Step['name']>();
  const isBusy = running !== null;
  const failed = t('backup.restore.failed');

  // Clears the error along with the move, so a message about one step is not shown under the next.
  // Typing a password or changing a choice calls `setStep` itself and leaves the error standing.
  function goTo(next: Step) {
    setError(null);
    setStep(next);
  }

  async function choose() {
    const result = await run('choose', inspectBackup);
    if (!result.ok) return setError(result.error);
    // An answer without a value means no file is there to go on with; the wizard stays on this
    // step without a message.
    if (!result.value) return;
    const { token, summary, needsPassphrase, error } = result.value;
    // Asked before the summary is looked at, so a locked file leads to the password step and not
    // to a failure for want of a summary.
    if (needsPassphrase) goTo({ name: 'passphrase', token, password: '' });
    else if (error !== null || !summary) setError(error ?? failed);
    else goTo({ name: 'summary', token, summary, choices: firstChoices(summary) });
  }

  async function unlock(token: string, password: string) {
    setError(null);
    const result = await run('passphrase', () => unlockBackup(token, password));
    // Failure comes at two levels: here the request itself failed, while further down the core
    // answered but reports an error or gives no summary. Either way the step stays, with the typed
    // password, for another try.
    if (!result.ok) return setError(result.error);
    const { summary, error } = result.value;
    if (error !== null || !summary) setError(error ?? failed);
    else goTo({ name: 'summary', token, summary, choices: firstChoices(summary) });
  }

  async function restore(token: string, choices: RestoreChoices) {
    setError(null);
    // The core keeps an unlocked file open, so the password need not be remembered here.
    const result = await run('summary', () => importBackup(token, { passphrase: null, ...choices }));
    if (!result.ok) return setError(result.error);
    const { ok, error } = result.value;
    // `ok` decides, not `error`: an import can succeed and still carry a message. Then that
    // message is shown as a warning and the wizard closes as it does after a plain success; only a
    // refused import keeps it open.
    if (!ok) return setError(error ?? failed);
    if (error === null)
      toast.success(getTranslator().t('backup.restore.done')); // it may have brought another language
    else toast.warning(error);
    onClose();
  }

  // The props common to the steps. The button at the left appears from the second step on and
  // returns to choosing, which drops the token, the password and the choices held in the step.
  const frame = {
    Icon: ArchiveRestore,
    title: t('backup.restore.title'),
    description: t('backup.restore.chooseBody'),
    isBusy,
    onClose,
    aside: step.name !== 'choose' && (
      <Button variant="ghost" className="mr-auto -ml-3" disabled={isBusy} onClick={() => goTo({ name: 'choose' })}>
        {t('backup.restore.otherFile')}
      </Button>
    ),
  };

  // No `submit` is passed, so the footer has no submit button and the large button starts the
  // request itself. Every step returns a `BackupDialog` in the same place, so React keeps one
  // dialog open and swaps its content instead of closing and opening it again.
  if (step.name === 'choose') {
    return (
      <BackupDialog {...frame} onSubmit={choose}>
        <button
          type="button"
          disabled={isBusy}
          onClick={choose}
          className="flex flex-col items-center gap-1 rounded-lg border border-control border-dashed py-9 transition-colors duration-150 enabled:hover:bg-hover"
        >
          {isBusy ? (
            <Spinner className="mb-1 size-6" />
          ) : (
            <FileUp aria-hidden className="mb-1 size-6 text-accent-text" />
          )}
          <span className="font-medium text-body-sm">
            {t(isBusy ? 'backup.restore.opening' : 'backup.restore.choose')}
          </span>
          <span className="text-caption text-muted">.hvbackup · ≤ 2 MiB</span>
        </button>
        <Failure title={failed} error={error} />
      </BackupDialog>
    );
  }

  // The error is shown at the field here rather than in a `Failure` box. The dialog is already
  // open when this step appears, so its focus on opening has passed and the field's `autoFocus`
  // has to do the work.
  if (step.name === 'passphrase') {
    const { token, password } = step;
    return (
      <BackupDialog
        {...frame}
        submit={{
          label: t('backup.restore.unlock'),
          busyLabel: t('backup.restore.unlocking'),
          icon: <LockKeyhole aria-hidden />,
          isBlocked: password === '',
        }}
        onSubmit={() => unlock(token, password)}
      >
        <Callout icon={<LockKeyhole aria-hidden />} title={t('backup.restore.encryptedTitle')}>
          {t('backup.restore.encryptedBody', { file: t('backup.restore.encryptedFile') })}
        </Callout>
        <PasswordField
          label={t('backup.restore.passphrase')}
          error={error}
          autoFocus
          autoComplete="off"
          maxLength={BACKUP_PASSWORD_MAX}
          value={password}
          onChange={(typed) => setStep({ ...step, password: typed })}
        />
      </BackupDialog>
    );
  }

  // The two returns above leave only the summary step, which is what lets TypeScript accept these
  // fields. All hooks must stay above those returns.
  const { token, summary, choices } = step;
  const isDangerous = choices.mode === 'replace';
  // Replacing needs consent, merging does not: 'replace' with `confirmReplace` false blocks the
  // button, ticking the box frees it, and 'merge' is never blocked.
  const isBlocked = isDangerous && !choices.confirmReplace;
  return (
    <BackupDialog
      {...frame}
      submit={{ label: t('backup.restore.import'), busyLabel: t('backup.restore.importing'), isBlocked, isDangerous }}
      onSubmit={() => restore(token, choices)}
    >
      <RestoreReview
        summary={summary}
        choices={choices}
        onChange={(changes) => setStep({ ...step, choices: { ...choices, ...changes } })}
      />
      <Failure title={failed} error={error} />
    </BackupDialog>
  );
}
