// What this computer will be called in the list of devices.
import { useId } from 'react';
import type { ChatLabelProblem } from '../../../../shared/chat/chat-labels';
import { TextInput } from '../../../kit/controls/text-input';
import { useHvChatTranslator } from '../../../texts/chat/chat-translator';
import { sanitizeLabelInput } from '../format/typed-names';
import { Hint } from '../pieces/form-rows';

const HINTS = {
  empty: 'onboard.deviceNameEmpty',
  too_long: 'onboard.deviceNameTooLong',
  forbidden_chars: 'onboard.deviceNameHint',
} as const;

type DeviceNameFieldProps = { value: string; onChange: (value: string) => void; problem: ChatLabelProblem | null };

export function DeviceNameField({ value, onChange, problem }: DeviceNameFieldProps) {
  const { t } = useHvChatTranslator();
  const id = useId();
  return (
    <div className="flex flex-col gap-1.5">
      <label htmlFor={id} className="font-medium text-body-sm">
        {t('onboard.deviceName')}
      </label>
      <TextInput
        id={id}
        dir="auto"
        autoComplete="off"
        aria-describedby={`${id}-hint`}
        aria-invalid={problem !== null || undefined}
        value={value}
        onChange={({ target }) => onChange(sanitizeLabelInput(target.value))}
      />
      <Hint id={`${id}-hint`}>{t(problem ? HINTS[problem] : 'onboard.deviceNameHint')}</Hint>
    </div>
  );
}
