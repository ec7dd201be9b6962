// Tells, over whatever the user is doing, that a device has joined one of the accounts.
import { Laptop } from 'lucide-react';
import { useEffect, useRef, useState } from 'react';
import { displayLabel } from '../../../../shared/chat/label-check';
import { Button } from '../../../kit/controls/button';
import { focusBox } from '../../../kit/dialogs/dialog';
import { dismissHvChatAlert } from '../../../state/chat/device-alerts';
import { type HvChatDeviceAlert, openHvChat, useHvChatShellStore } from '../../../state/chat/hv-chat-shell-store';
import { useHvChatTranslator } from '../../../texts/chat/chat-translator';
import { fullDateTime } from '../format/chat-dates';
import { ChatDialog } from '../pieces/chat-dialog';
import { CheckedName, LabelInText } from '../pieces/checked-name';
import { Hint, KeyValueRow } from '../pieces/form-rows';
import { LabelRiskNotice } from '../pieces/label-risk-notice';
import { AccountSlotContext } from '../store/account-slot';
import { useHvChatClientStore } from '../store/chat-store';
import { openChatDialog } from '../store/notices';

/** A device that joins the list must be seen before all are confirmed with one press. */
const HOLD_MS = 1_500;

/**
 * Takes no argument on purpose: as a click handler it would otherwise pass the event on to
 * dismissHvChatAlert, whose optional argument is a device id.
 */
const dismiss = () => dismissHvChatAlert();

/**
 * Splits `slot` off, since the revoke dialog takes the device alone. The alert for this device
 * goes first, then the chat of its account is opened, and only then the dialog.
 */
function revokeFromAlert({ slot, ...device }: HvChatDeviceAlert) {
  dismissHvChatAlert(device.device_id);
  // The active slot is read after openHvChat has run, straight from the store because this is not
  // a component. If another account is active, no dialog opens, so the device is never offered for
  // removal under the wrong account.
  if (openHvChat(slot) && useHvChatShellStore.getState().active === slot) {
    openChatDialog({ type: 'revokeDevice', device });
  }
}

/** True for a moment after each alert that comes while others are shown. */
function useHold(count: number): boolean {
  // Starts at the first count, so alerts that are there when the dialog mounts cause no hold.
  const shown = useRef(count);
  // A counter and not a flag, so that each further arrival changes it and restarts the timer. With
  // arrivals at 0 and 1,000 ms, the hold ends at 2,500 ms and not at 1,500.
  const [growth, setGrowth] = useState(0);
  const [isHeld, setIsHeld] = useState(false);
  useEffect(() => {
    // Only a rise counts. When an alert is removed the count falls, and just the remembered number
    // changes; going from 2 to 1 and back to 2 is a new rise.
    if (count > shown.current) setGrowth((before) => before + 1);
    shown.current = count;
  }, [count]);
  useEffect(() => {
    // Zero means that nothing has arrived since the mount.
    if (growth === 0) return;
    setIsHeld(true);
    const timer = setTimeout(() => setIsHeld(false), HOLD_MS);
    // Drops the earlier timer on a new arrival or unmount; otherwise it would end the new hold too
    // soon.
    return () => clearTimeout(timer);
  }, [growth]);
  return isHeld;
}

/**
 * Shows the alerts of one account, as a single notice or as a list. With one alert the removal
 * button is in the footer; with more, each row has its own, so it is clear which device is meant.
 */
function DeviceAlertDialog({ slot }: { slot: string }) {
  const { t, lang } = useHvChatTranslator();
  const all = useHvChatShellStore((state) => state.alerts);
  // Only an explicit `false` takes the removal buttons away. An account whose state is not there
  // yet counts as able to remove.
  const canRemove = useHvChatShellStore(({ states }) => states[slot]?.holdsAik !== false);
  const alerts = all.filter((alert) => alert.slot === slot);
  // Counts this account's alerts alone, so one for another account does not hold the button. It
  // has to run before the early return below, as hooks may not be skipped.
  const isHeld = useHold(alerts.length);
  const lead = alerts[0];
  if (!lead) return null;
  const areMany = alerts.length > 1;
  const addedAt = ({ added_at_ms }: HvChatDeviceAlert) => fullDateTime(lang, added_at_ms);
  // Being unable to remove wins over the number: two alerts without the key give
  // 'deviceAlert.understood', two with it 'deviceAlert.allMe', and one with it
  // 'deviceAlert.itsMe'.
  const confirmKey = !canRemove ? 'deviceAlert.understood' : areMany ? 'deviceAlert.allMe' : 'deviceAlert.itsMe';
  return (
    <ChatDialog
      size={areMany ? 'md' : 'sm'}
      onClose={dismiss}
      onOpenAutoFocus={focusBox}
      title={areMany ? t('deviceAlert.titleMany', { count: alerts.length }) : t('deviceAlert.title')}
      description={
        areMany ? (
          t('deviceAlert.descMany')
        ) : (
          <LabelInText text={(label) => t('deviceAlert.desc', { label })} label={lead.label} />
        )
      }
      footer={
        <>
          {canRemove && !areMany && (
            <Button variant="danger" onClick={() => revokeFromAlert(lead)}>
              {t('deviceAlert.notMe')}
            </Button>
          )}
          <Button variant="primary" disabled={isHeld} onClick={dismiss}>
            {t(confirmKey)}
          </Button>
        </>
      }
    >
      {areMany ? (
        <ul className="flex flex-col gap-3">
          {alerts.map((alert) => (
            <li key={alert.device_id} className="flex items-center gap-3">
              <Laptop aria-hidden className="size-5 shrink-0 text-muted" />
              <span className="min-w-0 flex-1">
                <span className="flex items-center text-body-sm">
                  <CheckedName name={alert.label} badge="text" className="truncate" />
                </span>
                <span className="text-caption text-muted">
                  {t('deviceAlert.added')} {addedAt(alert)}
                </span>
              </span>
              {canRemove && (
                <Button
                  size="sm"
                  variant="danger-soft"
                  aria-label={t('deviceAlert.notMeFor', { label: displayLabel(alert.label) })}
                  onClick={() => revokeFromAlert(alert)}
                >
                  {t('deviceAlert.notMe')}
                </Button>
              )}
            </li>
          ))}
        </ul>
      ) : (
        <>
          <KeyValueRow label={t('deviceAlert.added')} value={addedAt(lead)} />
          <LabelRiskNotice name={lead.label} kind="device" />
        </>
      )}
      <p role="status" className="sr-only">
        {isHeld && t('deviceAlert.more')}
      </p>
      {!canRemove && <Hint>{t('deviceAlert.elsewhere')}</Hint>}
    </ChatDialog>
  );
}

/**
 * The slot of the leading alert decides which account is shown, and the context hands that slot to
 * everything inside. The key remounts the dialog when the slot changes, so the count and hold of
 * one account do not carry over to the next.
 */
export function DeviceAlert() {
  const lead = useHvChatShellStore((state) => state.deviceAlert);
  // The alert makes way while a device is being revoked. Alerts that are still in the store show
  // again once that dialog is gone.
  const isRevoking = useHvChatClientStore(({ dialog }) => dialog?.type === 'revokeDevice');
  if (!lead || isRevoking) return null;
  return (
    <AccountSlotContext value={lead.slot}>
      <DeviceAlertDialog key={lead.slot} slot={lead.slot} />
    </AccountSlotContext>
  );
}
