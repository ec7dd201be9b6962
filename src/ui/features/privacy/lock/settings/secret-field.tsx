// A labelled field for a PIN or a password.
import { type ReactNode, useId } from 'react';
import { PIN_MAX_DIGITS, SECRET_MAX_CHARS } from '../../../../../shared/privacy/lock-rules';
import type { LockMethod } from '../../../../../shared/privacy/lock-status';
import { cn } from '../../../../kit/controls/class-names';
import { TextInput } from '../../../../kit/controls/text-input';

export type SecretFieldProps = {
  method: LockMethod;
  label: string;
  description?: string | false;
  value: string;
  error: string | null | undefined;
  onChange: (value: string) => void;
  /** Below the input. */
  children?: ReactNode;
};

export function SecretField({ method, label, description, value, error, onChange, children }: SecretFieldProps) {
  const id = useId();
  const isPin = method === 'pin';
  return (
    <div className="space-y-1">
      <label htmlFor={id} className="block font-medium text-body-sm">
        {label}
      </label>
      {description && <p className="text-caption text-muted">{description}</p>}
      <TextInput
        id={id}
        type="password"
        inputMode={isPin ? 'numeric' : undefined}
        autoComplete={isPin ? 'off' : 'new-password'}
        maxLength={SECRET_MAX_CHARS}
        value={value}
        aria-invalid={Boolean(error)}
        aria-describedby={error ? `${id}-error` : undefined}
        onChange={({ target }) =>
          onChange(isPin ? target.value.replace(/[^0-9]/g, '').slice(0, PIN_MAX_DIGITS) : target.value)
        }
        className={cn('w-full', isPin && 'tracking-[0.35em]')}
      />
      {children}
      {error && (
        <p id={`${id}-error`} role="alert" className="text-caption text-danger">
          {error}
        </p>
      )}
    </div>
  );
}
