// Reports a person, and one message if the user wants to hand it over.
import { useState } from 'react';
import { HVCHAT_REPORT_REASONS } from '../../../../shared/chat/chat-records';
import { Button } from '../../../kit/controls/button';
import { RadioCards } from '../../../kit/controls/radio-cards';
import { toast } from '../../../logic/toasts/toast-queue';
import { useHvChatTranslator } from '../../../texts/chat/chat-translator';
import { ChatDialog } from '../pieces/chat-dialog';
import { DialogFailure, SwitchRow } from '../pieces/form-rows';
import { usePersonName } from '../pieces/use-person-name';
import { submitReport } from '../store/account-data';
import { closeDialog, useChatAction } from './use-chat-action';

/**
 * Collects a reason and, if the dialog was opened for a message, the user's consent to hand that
 * message over, then submits the report. The promise of the submission has two readers: run
 * handles the busy state, the failure and the closing, while send waits for the same answer to
 * raise the success toast. Without a messageId the switch for the evidence is not drawn and the
 * report carries none.
 */
export type ReportDialogProps = { conversationId: string; accountId: string; messageId?: string | undefined };

export function ReportDialog({ conversationId, accountId, messageId }: ReportDialogProps) {
  const { t } = useHvChatTranslator();
  const { isBusy, failure, run } = useChatAction();
  const name = usePersonName(accountId);
  const [reason, setReason] = useState<(typeof HVCHAT_REPORT_REASONS)[number]>('spam');
  // Off at first, so a message goes along with the report only after the user has turned the
  // switch on.
  const [hasEvidence, setHasEvidence] = useState(false);

  async function send() {
    // Without consent the field is absent, not an empty list. For messageId 'm1' the switch gives
    // { evidence: ['m1'] } when on and {} when off.
    const evidence = messageId !== undefined && hasEvidence ? { evidence: [messageId] } : {};
    // Kept in a variable because run and the toast both need the answer; a second call of
    // submitReport would submit a second report.
    const report = submitReport({ conversation_id: conversationId, account_id: accountId, reason, ...evidence });
    // Not awaited, because run does nothing for the dialog once the account has changed, while the
    // toast depends on the answer alone.
    void run(report);
    if ((await report).ok) toast.success(t('report.sent')); // also when the dialog is gone
  }

  return (
    <ChatDialog
      onClose={closeDialog}
      title={t('report.title', { name })}
      description={t('report.desc')}
      footer={
        <>
          <Button onClick={closeDialog}>{t('common.cancel')}</Button>
          <Button variant="danger" disabled={isBusy} onClick={send}>
            {t('report.send')}
          </Button>
        </>
      }
    >
      <RadioCards
        ariaLabel={t('report.reason')}
        value={reason}
        onChange={setReason}
        options={HVCHAT_REPORT_REASONS.map((value) => ({ value, title: t(`report.reasons.${value}`) }))}
      />
      {messageId !== undefined && (
        <SwitchRow
          label={t('report.evidence')}
          hint={t('report.evidenceHint')}
          checked={hasEvidence}
          onChange={setHasEvidence}
        />
      )}
      <DialogFailure failure={failure} />
    </ChatDialog>
  );
}
