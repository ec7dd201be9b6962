// A field for a PIN or another secret, with what is asked of it or wrong with it below.

import { Field } from '../../kit/controls/field';
import { TextInput } from '../../kit/controls/text-input';

export const pinDigitsOnly = (text: string) => text.replace(/\D/g, '').slice(0, 12);

export type PinFieldProps = {
  name: string;
  label: string;
  value: string;
  onChange: (value: string) => void;
  hint?: string;
  /** Stands in the hint's place. */
  problem?: string | null;
  isFirst?: boolean;
  isPassword?: boolean;
};

export const PinField = ({ name, label, value, onChange, hint, problem, isFirst, isPassword }: PinFieldProps) => (
  <Field label={label} {...(problem ? { error: problem } : { help: hint })}>
    {(control) => (
      <TextInput
        {...control}
        name={name}
        type="password"
        autoComplete="off"
        autoFocus={isFirst}
        inputMode={isPassword ? 'text' : 'numeric'}
        maxLength={256}
        value={value}
        onChange={({ target }) => onChange(isPassword ? target.value : pinDigitsOnly(target.value))}
      />
    )}
  </Field>
);
