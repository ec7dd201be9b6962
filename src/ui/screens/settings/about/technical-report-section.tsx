// Logs and reports that the user hands to the support team. Nothing is sent from here.
import { FileArchive, FolderOpen } from 'lucide-react';
import { useEffect, useState } from 'react';
import { Button } from '../../../kit/controls/button';
import { Callout } from '../../../kit/controls/callout';
import { LabelledCheckbox } from '../../../kit/controls/checkbox';
import { Spinner } from '../../../kit/controls/spinner';
import { DialogBody, DialogDescription, DialogFooter, DialogHeader, DialogTitle } from '../../../kit/dialogs/dialog';
import { ModalDialog } from '../../../kit/dialogs/modal-dialog';
import { SettingAnchor } from '../../../kit/settings-widgets/setting-row';
import { SettingsSection } from '../../../kit/settings-widgets/settings-section';
import { reportFailure } from '../../../logic/actions/attempt';
import { toast } from '../../../logic/toasts/toast-queue';
import { getBridge } from '../../../state/bridge/bridge';
import { cleanErrorText } from '../../../state/bridge/error-text';
import { diagnosticsResource } from '../../../state/live-resources/diagnostics-status';
import { useTranslator } from '../../../texts/ui-translator';

export function TechnicalReportSection() {
  const { t } = useTranslator();
  const [isOpeningLogs, setIsOpeningLogs] = useState(false);
  const [isExporting, setIsExporting] = useState(false);

  async function openLogs() {
    setIsOpeningLogs(true);
    try {
      await getBridge().invoke('diagnostics:openLogs');
    } catch (error) {
      reportFailure('diagnostics.report.logsFailed', error);
    }
    setIsOpeningLogs(false);
  }

  return (
    <SettingAnchor id="about.report">
      <SettingsSection
        title={t('diagnostics.report.title')}
        description={t('diagnostics.report.description')}
        info={t('diagnostics.report.exportBody')}
      >
        <div className="flex flex-wrap gap-2 px-4 py-3.5">
          <Button disabled={isOpeningLogs} onClick={() => void openLogs()}>
            {isOpeningLogs ? <Spinner /> : <FolderOpen aria-hidden />}
            {t('diagnostics.report.openLogs')}
          </Button>
          <Button onClick={() => setIsExporting(true)}>
            <FileArchive aria-hidden />
            {t('diagnostics.report.export')}
          </Button>
        </div>
      </SettingsSection>
      <ModalDialog open={isExporting} onOpenChange={setIsExporting} size="sm" testId="export-report">
        <ReportExportDialog onDone={() => setIsExporting(false)} />
      </ModalDialog>
    </SettingAnchor>
  );
}

function ReportExportDialog({ onDone }: { onDone: () => void }) {
  const { t } = useTranslator();
  const needsChatConsent = diagnosticsResource.use(({ data }) => data?.minidumpsHoldChat === true);
  const [withCrashFiles, setWithCrashFiles] = useState(false);
  const [withChat, setWithChat] = useState(false);
  const [isBusy, setIsBusy] = useState(false);
  const [problem, setProblem] = useState<string | null>(null);
  // The chat may have been used since the status was read.
  useEffect(() => void diagnosticsResource.refresh(), []);

  async function exportReport() {
    setIsBusy(true);
    setProblem(null);
    const chatConsent = needsChatConsent && { includeChatMinidumps: withCrashFiles && withChat };
    try {
      const { dir } = await getBridge().invoke('diagnostics:exportReport', {
        includeMinidumps: withCrashFiles,
        ...chatConsent,
      });
      toast.success(t('diagnostics.report.exported'), { description: t('diagnostics.report.exportedBody', { dir }) });
      onDone();
    } catch (error) {
      const detail = cleanErrorText(error);
      setProblem(t('diagnostics.report.exportFailed') + (detail && ` (${detail})`));
    }
    setIsBusy(false);
  }

  return (
    <>
      <DialogHeader>
        <DialogTitle>{t('diagnostics.report.exportTitle')}</DialogTitle>
        <DialogDescription>{t('diagnostics.report.exportBody')}</DialogDescription>
      </DialogHeader>
      <DialogBody className="flex flex-col gap-3">
        <LabelledCheckbox
          checked={withCrashFiles}
          onChange={setWithCrashFiles}
          label={t('diagnostics.report.minidumps')}
        />
        {withCrashFiles && (
          <Callout tone="warning" live>
            {t('diagnostics.report.minidumpsWarning')}
          </Callout>
        )}
        {withCrashFiles && needsChatConsent && (
          <LabelledCheckbox
            checked={withChat}
            onChange={setWithChat}
            label={t('diagnostics.report.chatMinidumps')}
            hint={t('diagnostics.report.chatMinidumpsWarning')}
          />
        )}
        {problem !== null && (
          <Callout tone="danger" live>
            {problem}
          </Callout>
        )}
      </DialogBody>
      <DialogFooter>
        <Button disabled={isBusy} onClick={onDone}>
          {t('common.cancel')}
        </Button>
        <Button variant="primary" disabled={isBusy} onClick={() => void exportReport()}>
          {isBusy && <Spinner />}
          {t('diagnostics.report.exportAction')}
        </Button>
      </DialogFooter>
    </>
  );
}
