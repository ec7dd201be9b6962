// The name that friends see.
import { useState } from 'react';
import { HVCHAT_LIMITS } from '../../../../shared/chat/chat-limits';
import type { HvChatFailure } from '../../../../shared/chat/chat-result';
import type { HvChatProfile } from '../../../../shared/chat/server-answers';
import { Button } from '../../../kit/controls/button';
import { Field } from '../../../kit/controls/field';
import { TextInput } from '../../../kit/controls/text-input';
import { useHvChatTranslator } from '../../../texts/chat/chat-translator';
import { DialogFailure } from '../pieces/form-rows';
import { useSlotInvoke } from '../store/account-slot';
import { StepFrame } from './step-frame';

type NameStepProps = {
  name: string;
  onName: (name: string) => void;
  onBack: () => void;
  onSaved: (profile: HvChatProfile) => void;
};

export function NameStep({ name, onName, onBack, onSaved }: NameStepProps) {
  const { t } = useHvChatTranslator();
  const invoke = useSlotInvoke();
  const [isBusy, setIsBusy] = useState(false);
  const [failure, setFailure] = useState<HvChatFailure | null>(null);

  async function save() {
    if (isBusy || name.trim() === '') return;
    setIsBusy(true);
    setFailure(null);
    const answer = await invoke('setDisplayName', name.trim());
    setIsBusy(false);
    if (answer.ok) onSaved(answer.value);
    else setFailure(answer);
  }

  return (
    <StepFrame at={1} title={t('onboard.name.title')} lead={t('onboard.name.lead')} onSubmit={save}>
      <Field label={t('onboard.name.label')} help={t('onboard.name.hint')}>
        {(control) => (
          <TextInput
            {...control}
            autoFocus
            onFocus={({ target }) => target.select()} // who types replaces the suggestion
            dir="auto"
            maxLength={HVCHAT_LIMITS.titleMax}
            value={name}
            onChange={({ target }) => {
              onName(target.value);
              setFailure(null);
            }}
          />
        )}
      </Field>
      <DialogFailure failure={failure} />
      <div className="flex justify-between gap-2">
        <Button onClick={onBack}>{t('common.back')}</Button>
        <Button type="submit" variant="primary" disabled={isBusy || name.trim() === ''}>
          {t('onboard.name.submit')}
        </Button>
      </div>
    </StepFrame>
  );
}
