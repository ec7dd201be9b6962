// The name by which friends find the user. It ends the registration of this computer.
import { useState } from 'react';
import { deviceLabelProblem } from '../../../../shared/chat/chat-labels';
import { HVCHAT_LIMITS } from '../../../../shared/chat/chat-limits';
import type { HvChatFailure } from '../../../../shared/chat/chat-result';
import type { HvChatProfile } from '../../../../shared/chat/server-answers';
import { Button } from '../../../kit/controls/button';
import { Field } from '../../../kit/controls/field';
import { useHvChatTranslator } from '../../../texts/chat/chat-translator';
import { normalizeUsername, usernameProblem } from '../format/typed-names';
import { DialogFailure } from '../pieces/form-rows';
import { UsernameInput } from '../pieces/username-input';
import { useSlotInvoke } from '../store/account-slot';
import { DeviceNameField } from './device-name-field';
import { OtherWays } from './intro-view';
import type { OnboardingView } from './onboarding';
import { StepFrame } from './step-frame';

/**
 * Finishes the registration in up to two requests: it claims a username if the profile has none,
 * then enrols this device under its name. What the user types lives in the parent and comes back
 * through props, while the busy flag and the last failure live here. Submitting runs register,
 * which waits for claim and goes on to enrolment only when there is a name to go on with.
 */
type UsernameStepProps = {
  profile: HvChatProfile | null;
  onClaimed: (profile: HvChatProfile) => void;
  typed: string;
  onTyped: (username: string) => void;
  deviceName: string;
  onDeviceName: (name: string) => void;
  onView: (view: OnboardingView) => void;
};

export function UsernameStep(props: UsernameStepProps) {
  const { profile, onClaimed, typed, onTyped, deviceName, onDeviceName, onView } = props;
  const { t } = useHvChatTranslator();
  const invoke = useSlotInvoke();
  const [isBusy, setIsBusy] = useState(false);
  const [failure, setFailure] = useState<HvChatFailure | null>(null);
  // A username in the profile wins over the typed one. The field is then read-only and claim sends
  // nothing, so a further attempt goes straight to enrolment.
  const own = profile?.username ?? null;
  const username = own ?? typed;
  // An empty field is no problem here, so no error shows before the first letter; canSubmit tests
  // for emptiness by itself.
  const problem = own || typed === '' ? null : usernameProblem(typed);
  const deviceProblem = deviceLabelProblem(deviceName);
  const canSubmit = !isBusy && username !== '' && problem === null && deviceProblem === null;
  const hasOtherDevice = failure?.error === 'forbidden' && failure.detail === 'account_has_identity';

  /** Null when the name was refused. */
  async function claim() {
    if (own) return own;
    const answer = await invoke('claimUsername', typed);
    // Handed up before the enrolment starts: once the parent passes the profile back, a retry
    // after a failed enrolment does not claim the name again.
    if (answer.ok) onClaimed(answer.value);
    else setFailure(answer);
    return answer.ok ? typed : null;
  }

  async function register() {
    if (!canSubmit) return;
    setIsBusy(true);
    // Clears the answer to the last attempt, so that the message and the OtherWays choices do not
    // stay while a new one runs.
    setFailure(null);
    if ((await claim()) !== null) {
      const answer = await invoke('enrollFirst', deviceName.trim());
      if (!answer.ok) setFailure(answer);
    }
    setIsBusy(false);
  }

  return (
    <StepFrame at={2} title={t('onboard.username.title')} lead={t('onboard.username.lead')} onSubmit={register}>
      <Field label={t('onboard.username.label')} help={problem ? t(`username.${problem}`) : t('onboard.username.hint')}>
        {(control) => (
          <UsernameInput
            {...control}
            autoFocus
            readOnly={own !== null}
            maxLength={HVCHAT_LIMITS.usernameInputMax}
            aria-invalid={problem !== null}
            value={username}
            onChange={({ target }) => {
              // The parent stores the normalized form, so the check, the field and the claim all
              // work on the same text.
              onTyped(normalizeUsername(target.value));
              setFailure(null);
            }}
          />
        )}
      </Field>
      <DeviceNameField value={deviceName} onChange={onDeviceName} problem={deviceProblem} />
      <DialogFailure failure={failure} />
      {hasOtherDevice && <OtherWays onView={onView} />}
      <div className="flex justify-between gap-2">
        <Button onClick={() => onView(profile?.display_name ? 'intro' : 'name')}>{t('common.back')}</Button>
        <Button type="submit" variant="primary" disabled={!canSubmit}>
          {t(isBusy ? 'onboard.enrolling' : 'onboard.username.submit')}
        </Button>
      </div>
    </StepFrame>
  );
}
