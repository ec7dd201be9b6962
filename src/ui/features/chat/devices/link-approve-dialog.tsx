// Asks whether a device may join the account. The user has to wait, read, and hold the device.
import { Laptop } from 'lucide-react';
import { useEffect, useId, useState } from 'react';
import { HVCHAT_LINK_CONFIRM_MS } from '../../../../shared/chat/chat-limits';
import { displayLabel } from '../../../../shared/chat/label-check';
import { Button } from '../../../kit/controls/button';
import { Callout } from '../../../kit/controls/callout';
import { LabelledCheckbox } from '../../../kit/controls/checkbox';
import { toast } from '../../../logic/toasts/toast-queue';
import { useHvChatTranslator } from '../../../texts/chat/chat-translator';
import { useChatAction } from '../dialogs/use-chat-action';
import { formatClock } from '../format/chat-dates';
import { isReservedLabel } from '../format/reserved-label';
import { ChatDialog } from '../pieces/chat-dialog';
import { DialogFailure, Hint } from '../pieces/form-rows';
import { LabelRiskNotice } from '../pieces/label-risk-notice';
import { loadDevices } from '../store/account-data';
import { useSlotInvoke } from '../store/account-slot';
import type { LinkPreview } from '../store/chat-dialog';
import { openChatDialog } from '../store/notices';

/**
 * The way out for cancelling, closing and a finished approval alike, so the user lands on the list
 * of devices each time.
 */
const backToDevices = () => openChatDialog({ type: 'settings', tab: 'devices' });

/**
 * Each second that passes sets the state, and that starts the timer for the next one. `from` is
 * read only at the mount; a later change does not restart the count.
 */
function useCountdown(from: number): number {
  const [seconds, setSeconds] = useState(from);
  useEffect(() => {
    // Stops at exactly zero, so `from` must be a whole number that is not negative. From 2.5 the
    // count would go 1.5, 0.5, -0.5 and on without end.
    if (seconds === 0) return;
    const timer = setTimeout(() => setSeconds(seconds - 1), 1_000);
    // Clears the waiting timer when the dialog closes, so no state is set after that.
    return () => clearTimeout(timer);
  }, [seconds]);
  return seconds;
}

/**
 * The approve button opens only when the countdown is at zero, the checkbox is ticked and no
 * request is running. `code` is sent on as it came, while `preview` is only for showing.
 */
export function LinkApproveDialog({ code, preview }: { code: string; preview: LinkPreview }) {
  const { t, lang } = useHvChatTranslator();
  const invoke = useSlotInvoke();
  const id = useId();
  // Turns milliseconds into seconds; the limit has to be a multiple of 1,000 for the countdown to
  // end at zero.
  const seconds = useCountdown(HVCHAT_LINK_CONFIRM_MS / 1_000);
  // Starts unticked each time the dialog mounts, so an earlier confirmation never counts for
  // another device.
  const [isHeld, setIsHeld] = useState(false);
  const { isBusy, failure, run } = useChatAction();

  async function approve() {
    // Kept as a promise and not awaited here, because both `run` and the lines after it need the
    // same answer.
    const approval = invoke('linkApprove', { code });
    // `run` gets the promise together with the steps that leave this dialog and load the list
    // again, so that the new device can appear there.
    await run(approval, () => {
      backToDevices();
      void loadDevices();
    });
    // Awaiting the same promise a second time sends nothing again; it only gives the answer, whose
    // label the toast needs.
    const answer = await approval;
    // The label comes from the answer and not from the preview. A failed answer gets no toast, as
    // `failure` is shown in the dialog.
    if (answer.ok) toast.success(t('settings.linkDone', { label: displayLabel(answer.value.label) }));
  }

  // A reserved label adds a callout but does not lock the button. The button points to the waiting
  // hint only while seconds are left, since the hint is invisible afterwards.
  return (
    <ChatDialog
      size="md"
      onClose={backToDevices}
      title={t('linkApprove.title')}
      footer={
        <>
          <Button onClick={backToDevices}>{t('common.cancel')}</Button>
          <Button
            variant="primary"
            disabled={seconds > 0 || !isHeld || isBusy}
            aria-describedby={seconds > 0 ? id : undefined}
            onClick={approve}
          >
            {seconds > 0 ? t('linkApprove.approveIn', { seconds }) : t('linkApprove.approve')}
          </Button>
        </>
      }
    >
      {isReservedLabel(preview.label) && (
        <Callout tone="danger" live>
          <b className="font-semibold text-foreground">{t('linkApprove.official')}</b>
        </Callout>
      )}
      <div className="flex flex-col gap-1.5 rounded-lg border border-line bg-sunken px-4 py-3">
        <p className="text-caption text-muted">{t('linkApprove.device')}</p>
        <p className="flex items-center gap-2 font-semibold text-body">
          <Laptop aria-hidden className="size-4.5 shrink-0 text-muted" />
          <bdi>“{displayLabel(preview.label)}”</bdi>
        </p>
        <Hint>{t('linkApprove.deviceHint')}</Hint>
        <Hint>{t('linkApprove.expires', { time: formatClock(lang, preview.expires_at_ms) })}</Hint>
      </div>
      <LabelRiskNotice name={preview.label} kind="device" />
      <div role="note">
        <Callout tone="warning" title={t('linkApprove.warn')}>
          {t('linkApprove.reads')}
        </Callout>
      </div>
      <LabelledCheckbox label={t('linkApprove.held')} checked={isHeld} onChange={setIsHeld} />
      {/* It keeps its place, or the dialog would move under the mouse when the time is over. */}
      <div className={seconds > 0 ? undefined : 'invisible'}>
        <Hint id={id}>{t('linkApprove.wait', { seconds })}</Hint>
      </div>
      <DialogFailure failure={failure} />
    </ChatDialog>
  );
}
