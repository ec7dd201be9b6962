// When a viewer's control gives way: to the person at this computer, and to the app lock.

import { TriangleAlert } from 'lucide-react';
import { useState } from 'react';
import type { LockMethod } from '../../../../../shared/privacy/lock-status';
import type { LiveViewStatus } from '../../../../../shared/sharing/live-view-status';
import { Button } from '../../../../kit/controls/button';
import { RadioCards } from '../../../../kit/controls/radio-cards';
import { DialogBody } from '../../../../kit/dialogs/dialog';
import { MarkedHeader } from '../../../../kit/dialogs/marked-header';
import { ModalDialog } from '../../../../kit/dialogs/modal-dialog';
import { StatusBadge } from '../../../../kit/icons/status-badge';
import { SettingsStack } from '../../../../kit/settings-pages/settings-page-header';
import { SettingAnchor, SwitchSetting } from '../../../../kit/settings-widgets/setting-row';
import { SettingsSection, SettingsSubsectionHead } from '../../../../kit/settings-widgets/settings-section';
import { openSettingsAt } from '../../../../logic/settings-focus/settings-focus';
import { toast } from '../../../../logic/toasts/toast-queue';
import { unlockResult } from '../../../privacy/lock/pad/unlock-result';
import { UnlockSurface } from '../../../privacy/lock/pad/unlock-surface';
import { setLiveViewOptions } from '../live-view-actions';
import { useLiveViewTranslator } from '../live-view-translator';
import { liveViewPinResultText } from '../result-texts';
import { ExplainedText } from './fact-list';
import { lockMethodWord, useLockMethod } from './lock-method';
import { useLiveViewOptionSaver, usePendingChoice } from './save-options';

export const ControlTab = ({ status }: { status: LiveViewStatus }) => (
  <SettingsStack>
    <LiveViewInputPolicyCards status={status} />
    <LiveViewAllowLockedRow isOn={status.allowWhileLocked} />
  </SettingsStack>
);

/**
 * The choice is stored under the inputPolicy field of the options. The cards show the value from
 * usePendingChoice rather than status.inputPolicy, so picking and showing both go through that
 * hook.
 */
function LiveViewInputPolicyCards({ status }: { status: LiveViewStatus }) {
  const { t } = useLiveViewTranslator();
  const [value, choose] = usePendingChoice(status, 'inputPolicy', {
    // Builds the policy's name from the same key as the title of its card, so the toast and the
    // card use the same word.
    saved: (policy) => toast.success(t('inputPolicy.saved', { policy: t(`inputPolicy.${policy}`) })),
    failedTitle: t('inputPolicy.failed'),
  });
  // The const assertion keeps the two policies as literal types, so the text keys built from them
  // can be checked by type. A further policy needs a title and a text with the ending "Body" under
  // inputPolicy, and a place in this list.
  const options = (['shared', 'strict'] as const).map((policy) => ({
    value: policy,
    title: t(`inputPolicy.${policy}`),
    description: t(`inputPolicy.${policy}Body`),
    badge: policy === 'shared' ? <StatusBadge tone="accent">{t('inputPolicy.recommended')}</StatusBadge> : undefined,
  }));
  return (
    <SettingAnchor id="liveView.inputPolicy">
      <SettingsSubsectionHead
        title={t('inputPolicy.title')}
        description={t('inputPolicy.description')}
        info={t('inputPolicy.info')}
      />
      <RadioCards value={value} onChange={choose} options={options} columns={2} ariaLabel={t('inputPolicy.label')} />
      <p className="mt-2 text-caption text-muted">
        <ExplainedText text={t('inputPolicy.note')} info={t('inputPolicy.noteInfo')} />
      </p>
    </SettingAnchor>
  );
}

/**
 * Turning this on takes the secret of the app lock, turning it off takes none. The switch itself
 * therefore saves only the "off"; the "on" just opens the dialog, and AllowWhileLockedSecretForm
 * sends it.
 */
function LiveViewAllowLockedRow({ isOn }: { isOn: boolean }) {
  const { t } = useLiveViewTranslator();
  // Null where no app lock is configured. The description, the info and the dialog all depend on
  // it.
  const method = useLockMethod();
  const { isSaving, save } = useLiveViewOptionSaver();
  const [isAsking, setAsking] = useState(false);
  // Blocks only the way to "on". With isOn false and no lock, the switch is disabled and a button
  // leads to the lock settings; with isOn true and no lock, it stays usable so that the option can
  // still be turned off.
  const lacksLock = !isOn && method === null;
  // The dialog is rendered only with a method, because the form needs to know which secret to ask
  // for. If the dialog is closed without an answer, nothing has been saved and the switch still
  // shows isOn from the status.
  return (
    <SettingsSection>
      <SwitchSetting
        anchor="liveView.allowWhileLocked"
        label={t('options.allowLocked')}
        description={t(method ? 'options.allowLockedBody' : 'options.allowLockedNoLock')}
        info={method && t('options.allowLockedInfo')}
        checked={isOn}
        disabled={isSaving || lacksLock}
        onChange={(isWanted) => (isWanted ? setAsking(true) : void save({ allowWhileLocked: false }))}
      />
      {lacksLock && (
        <div className="px-4 py-3">
          <Button size="sm" onClick={() => openSettingsAt('privacy', 'privacy.lock')}>
            {t('options.allowLockedOpenPrivacy')}
          </Button>
        </div>
      )}
      {method && (
        <ModalDialog open={isAsking} onOpenChange={setAsking} size="sm">
          <AllowWhileLockedSecretForm method={method} onDone={() => setAsking(false)} />
        </ModalDialog>
      )}
    </SettingsSection>
  );
}

function AllowWhileLockedSecretForm({ method, onDone }: { method: LockMethod; onDone: () => void }) {
  // Kept whole as well as taken apart, since liveViewPinResultText and lockMethodWord want the
  // translator itself and not just its t.
  const translator = useLiveViewTranslator();
  const { t } = translator;
  // Translates the answer of the action into the results that UnlockSurface understands. It
  // doesn't close the dialog: that is left to onSuccess, which calls onDone.
  async function submit(secret: string) {
    // The option and the secret go in one call, so there is no separate check of the secret first
    // and no state in between where it was accepted but the option not yet sent.
    const result = await setLiveViewOptions({ allowWhileLocked: true }, secret);
    if (result.ok) {
      toast.success(t('options.saved'));
      return unlockResult.ok;
    }
    // Handled before any text is made, because this result carries a time instead. A missing
    // retryAt becomes null.
    if (result.reason === 'throttled') return unlockResult.throttled(result.retryAt ?? null);
    const text = liveViewPinResultText(result, translator);
    // Only a wrong secret may count as a wrong try on the pad. Any other reason left at this
    // point, which has nothing to do with what was typed, is shown as an error with its text.
    if (result.reason !== 'lock_secret_wrong') return unlockResult.error(text);
    // A wrong PIN is reported without a text, a wrong password with one. The first argument is
    // null in both cases.
    return unlockResult.wrong(null, method === 'pin' ? null : text);
  }
  return (
    <>
      <MarkedHeader
        Icon={TriangleAlert}
        title={t('options.allowLockedTitle')}
        description={t('options.allowLockedConfirm', { method: lockMethodWord(method, translator) })}
      />
      <DialogBody className="pb-5">
        <UnlockSurface layer="dialog" frame="inline" method={method} onSubmit={submit} onSuccess={onDone} />
      </DialogBody>
    </>
  );
}
