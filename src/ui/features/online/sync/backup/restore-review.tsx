// What a backup holds, and how it is to be restored.
import { LockKeyhole, LockKeyholeOpen } from 'lucide-react';
import type { BackupImportOptions, BackupSummary } from '../../../../../shared/online/backup';
import { Callout } from '../../../../kit/controls/callout';
import { LabelledCheckbox } from '../../../../kit/controls/checkbox';
import { RadioCards } from '../../../../kit/controls/radio-cards';
import { KeyValueList } from '../../../../kit/settings-widgets/key-value-list';
import { formatDate } from '../../../../texts/time-format';
import { useTranslator } from '../../../../texts/ui-translator';
import { IntoView } from './backup-dialog';
import { RestoreReplaceWarning } from './restore-replace-warning';

/**
 * Shows the contents of an opened backup and lets the user settle how it is restored. The choices
 * are owned by the wizard: each control reports only what it changes, and the new values come back
 * as props. The password is left out of the type because it is no choice made here; the wizard
 * adds it as null when it sends the import. Further questions appear only when the mode or the
 * summary calls for them.
 */
export type RestoreChoices = Required<Omit<BackupImportOptions, 'passphrase'>>;

type RestoreReviewProps = {
  summary: BackupSummary;
  choices: RestoreChoices;
  /**
   * Gets just the changed fields, which the caller lays over the current choices. `{
   * includeCustomJs: true }`, for instance, leaves the mode and the consent as they were.
   */
  onChange: (changes: Partial<RestoreChoices>) => void;
};

/**
 * Picking a mode also sends `confirmReplace: false`, so consent given once does not outlive a
 * switch to merge and back; the user has to tick the box again. The box about the default profile
 * works in reverse: ticked means taking the backup's default, so both its value and its change are
 * negated. It is offered only when merging, and only if the summary names a new default.
 */
export function RestoreReview({
  summary,
  choices: { mode, confirmReplace, includeCustomJs, keepDefaultProfile },
  onChange,
}: RestoreReviewProps) {
  const { t } = useTranslator();
  // A summary without this list counts as having no services with scripts, and the whole question
  // about them is left out. `includeCustomJs` then keeps its first value, false.
  const scripted = summary.customJsServices ?? [];
  // The warnings that open below a choice are wrapped in `IntoView`, because they can appear
  // beneath the visible part of the dialog. Each is mounted when its choice is made, and that is
  // what sets off the scrolling.
  return (
    <>
      <BackupContents summary={summary} />
      <h3 className="-mb-1 font-semibold text-body-sm">{t('backup.restore.mode')}</h3>
      <RadioCards
        ariaLabel={t('backup.restore.mode')}
        value={mode}
        onChange={(next) => onChange({ mode: next, confirmReplace: false })}
        options={[
          { value: 'merge', title: t('backup.restore.merge'), description: t('backup.restore.mergeBody') },
          {
            value: 'replace',
            title: t('backup.restore.replace'),
            description: t('backup.restore.replaceBody'),
            tone: 'danger',
          },
        ]}
      />
      {mode === 'replace' && (
        <IntoView>
          <RestoreReplaceWarning
            summary={summary}
            isConfirmed={confirmReplace}
            onConfirm={(isOn) => onChange({ confirmReplace: isOn })}
          />
        </IntoView>
      )}
      {mode === 'merge' && summary.newDefaultProfile !== undefined && (
        <LabelledCheckbox
          isFramed
          label={t('backup.restore.defaultTitle', { name: summary.newDefaultProfile })}
          hint={t(keepDefaultProfile ? 'backup.restore.defaultKept' : 'backup.restore.defaultTaken')}
          checked={!keepDefaultProfile}
          onChange={(isOn) => onChange({ keepDefaultProfile: !isOn })}
        />
      )}
      {scripted.length > 0 && (
        <>
          <LabelledCheckbox
            isFramed
            label={t('backup.restore.jsTitle')}
            hint={t('backup.restore.jsServices', { names: scripted.join(', ') })}
            checked={includeCustomJs}
            onChange={(isOn) => onChange({ includeCustomJs: isOn })}
          />
          {includeCustomJs ? (
            <IntoView>
              <Callout tone="warning">{t('serviceSettings.jsWarning')}</Callout>
            </IntoView>
          ) : (
            <p className="text-caption text-muted">{t('backup.restore.jsSkipped')}</p>
          )}
        </>
      )}
      <p className="text-caption text-muted">{t('backup.restore.aiNote')}</p>
    </>
  );
}

/**
 * Lists the facts of the backup and changes nothing. A date that formats to nothing and an empty
 * app version are shown as a dash, while the counts are always printed, zero included.
 */
function BackupContents({ summary }: { summary: BackupSummary }) {
  const { t, num, lang } = useTranslator();
  const { createdAt, appVersion, services, workspaces, networkProfiles, includesNetworkSecrets, encrypted } = summary;
  // The capital letter matters: JSX takes a lower-case name for an HTML tag, not for a variable
  // that holds a component.
  const Lock = encrypted ? LockKeyhole : LockKeyholeOpen;
  return (
    <section className="flex flex-col gap-2.5 rounded-lg border border-line bg-sunken px-3.5 py-3">
      <h3 className="font-semibold text-body-sm">{t('backup.restore.summary')}</h3>
      <KeyValueList
        columns={3}
        items={[
          {
            label: t('backup.restore.created'),
            value: <span className="whitespace-normal">{formatDate(createdAt, lang, true) || '—'}</span>,
          },
          { label: t('backup.restore.appVersion'), value: appVersion || '—' },
          { label: t('backup.restore.services'), value: num(services) },
          { label: t('backup.restore.workspaces'), value: num(workspaces) },
          { label: t('backup.restore.profiles'), value: num(networkProfiles) },
          {
            label: t('backup.restore.secrets'),
            value: t(includesNetworkSecrets ? 'backup.restore.secretsYes' : 'backup.restore.secretsNo'),
          },
        ]}
      />
      <p className="flex items-center gap-1.5 text-caption text-muted">
        <Lock aria-hidden className="size-3.5" />
        {t(encrypted ? 'backup.restore.protectedYes' : 'backup.restore.protectedNo')}
      </p>
    </section>
  );
}
