// The switch of live view, and its PIN.

import { KeyRound } from 'lucide-react';
import { useState } from 'react';
import type { LiveViewStatus } from '../../../../../shared/sharing/live-view-status';
import { Button } from '../../../../kit/controls/button';
import { useRunning } from '../../../../kit/controls/use-running';
import { ConfirmDialog } from '../../../../kit/dialogs/confirm-dialog';
import { StatusBadge } from '../../../../kit/icons/status-badge';
import { SettingAnchor, SettingRow, SwitchSetting } from '../../../../kit/settings-widgets/setting-row';
import { SettingsSection } from '../../../../kit/settings-widgets/settings-section';
import { toast } from '../../../../logic/toasts/toast-queue';
import { setLiveViewEnabled } from '../live-view-actions';
import { useLiveViewTranslator } from '../live-view-translator';
import { toastFailure } from '../result-texts';
import { LiveViewPinDialog } from './pin-dialog';
import type { PinMode } from './use-pin-form';

/**
 * A click on the switch goes through turn, which either sends the change, asks for a PIN or asks
 * for confirmation. The switch shows status.enabled throughout, so it doesn't move if one of the
 * dialogs is cancelled.
 */
export function LiveViewMasterCard({ status }: { status: LiveViewStatus }) {
  const { t, tp } = useLiveViewTranslator();
  // Not null while a change is being sent, which disables the switch for that time.
  const [running, run] = useRunning<'switch'>();
  // The mode stays while the dialog closes.
  const [dialog, setDialog] = useState<{ mode: PinMode; isOpen: boolean }>({ mode: 'enable', isOpen: false });
  const [isConfirming, setConfirming] = useState(false);
  const { enabled, pinSet, sessions } = status;
  const askForPin = (mode: PinMode) => setDialog({ mode, isOpen: true });

  // Used by turn and by the confirm dialog. The dialog gets the boolean as its outcome, while turn
  // ignores it since the toasts have told the user already.
  async function send(isOn: boolean): Promise<boolean> {
    const result = await run('switch', () => setLiveViewEnabled(isOn));
    // A missing PIN is no failure to report but a step still to take, so it opens the PIN dialog
    // in place of a toast. This also covers a status here that still says pinSet when the other
    // side wants a PIN.
    if (result.ok) toast.success(t(isOn ? 'master.enabled' : 'master.disabled'));
    else if (result.reason === 'pin_required') askForPin('enable');
    else toastFailure(t('master.failed'), result);
    return result.ok;
  }

  // With pinSet true but disabledReason 'pin_abuse', turning on still leads to the PIN dialog.
  // Turning off with two open sessions asks first, as it affects their viewers; with none it is
  // sent at once.
  function turn(isOn: boolean) {
    if (isOn && (!pinSet || status.disabledReason === 'pin_abuse')) askForPin('enable');
    else if (!isOn && sessions.length > 0) setConfirming(true);
    else void send(isOn);
  }

  const pinLabel = (
    <span className="flex items-center gap-2">
      <KeyRound aria-hidden className="size-4 text-muted" />
      {t('pin.title')}
      <StatusBadge tone={pinSet ? 'success' : 'neutral'}>
        {t(pinSet ? 'pin.statusSet' : 'pin.statusNotSet')}
      </StatusBadge>
    </span>
  );
  // Handed to the row as a function, and only when a PIN is set. Without one there is nothing to
  // change or forget, and the first PIN comes about through the 'enable' mode.
  const pinButtons = () => (
    <>
      <Button size="sm" onClick={() => askForPin('change')}>
        {t('pin.change')}
      </Button>
      <Button size="sm" variant="ghost" onClick={() => askForPin('reset')}>
        {t('pin.forgot')}
      </Button>
    </>
  );
  // Missing web control blocks only turning on: with enabled true the switch stays usable, so live
  // view can be turned off in any case but during a running change. The confirm dialog calls send
  // directly, because turn would see the open sessions and ask again.
  return (
    <>
      <SettingsSection>
        <SwitchSetting
          anchor="liveView.enabled"
          label={t('master.label')}
          description={t(enabled ? 'master.on' : 'master.off')}
          info={t('master.info')}
          checked={enabled}
          disabled={running !== null || (!enabled && !status.webControl)}
          onChange={turn}
        />
        <SettingAnchor id="liveView.pin">
          <SettingRow
            variant="stacked"
            label={pinLabel}
            description={t('pin.statusBody')}
            control={pinSet ? pinButtons : undefined}
          />
        </SettingAnchor>
      </SettingsSection>
      <LiveViewPinDialog {...dialog} onClose={() => setDialog(({ mode }) => ({ mode, isOpen: false }))} />
      <ConfirmDialog
        open={isConfirming}
        onOpenChange={setConfirming}
        title={t('master.disableTitle')}
        description={tp('master.disableBody', sessions.length)}
        confirmLabel={t('master.disableConfirm')}
        onConfirm={() => send(false)}
      />
    </>
  );
}
