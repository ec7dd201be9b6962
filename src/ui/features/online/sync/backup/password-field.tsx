// The field for the password of a backup.
import { type ComponentProps, useId } from 'react';
import { SecretInput } from '../../../../kit/controls/secret-input';

type PasswordFieldProps = Omit<ComponentProps<'input'>, 'onChange'> & {
  label: string;
  error: string | null;
  onChange: (password: string) => void;
};

export function PasswordField({ label, error, onChange, ...input }: PasswordFieldProps) {
  const id = useId();
  return (
    <div className="flex flex-col gap-1.5">
      <label htmlFor={id} className="font-medium text-body-sm">
        {label}
      </label>
      <SecretInput
        {...input}
        id={id}
        aria-invalid={error !== null}
        aria-describedby={error === null ? undefined : `${id}-error`}
        onChange={({ target }) => onChange(target.value)}
      />
      {error !== null && (
        <p id={`${id}-error`} role="alert" className="text-caption text-danger">
          {error}
        </p>
      )}
    </div>
  );
}
