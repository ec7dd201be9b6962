// What this computer will be called in the list of devices.
import type { ChatLabelProblem } from '../../../../shared/chat/chat-labels';
import { Field } from '../../../kit/controls/field';
import { TextInput } from '../../../kit/controls/text-input';
import { useHvChatTranslator } from '../../../texts/chat/chat-translator';
import { sanitizeLabelInput } from '../format/typed-names';

const HINTS = {
  empty: 'onboard.deviceNameEmpty',
  too_long: 'onboard.deviceNameTooLong',
  forbidden_chars: 'onboard.deviceNameHint',
} as const;

type DeviceNameFieldProps = {
  value: string;
  onChange: (value: string) => void;
  problem: ChatLabelProblem | null;
  autoFocus?: boolean;
};

export function DeviceNameField({ value, onChange, problem, autoFocus }: DeviceNameFieldProps) {
  const { t } = useHvChatTranslator();
  return (
    <Field label={t('onboard.deviceName')} help={t(problem ? HINTS[problem] : 'onboard.deviceNameHint')}>
      {(control) => (
        <TextInput
          {...control}
          autoFocus={autoFocus}
          dir="auto"
          autoComplete="off"
          aria-invalid={problem !== null}
          value={value}
          onChange={({ target }) => onChange(sanitizeLabelInput(target.value))}
        />
      )}
    </Field>
  );
}
