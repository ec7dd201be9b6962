// The field for the password of a backup.
import type { ComponentProps } from 'react';
import { Field } from '../../../../kit/controls/field';
import { SecretInput } from '../../../../kit/controls/secret-input';

/**
 * Joins a labelled field with a secret input and hands the caller the typed text instead of the
 * change event. Other input attributes, such as `maxLength` or `autoFocus`, pass through.
 */
type PasswordFieldProps = Omit<ComponentProps<'input'>, 'onChange'> & {
  label: string;
  error: string | null;
  onChange: (password: string) => void;
};

/**
 * The field's own control props are spread after the caller's, so they win where both set the same
 * attribute.
 */
export const PasswordField = ({ label, error, onChange, ...input }: PasswordFieldProps) => (
  <Field label={label} error={error}>
    {(control) => <SecretInput {...input} {...control} onChange={({ target }) => onChange(target.value)} />}
  </Field>
);
