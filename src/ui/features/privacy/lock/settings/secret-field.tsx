// A labelled field for a PIN or a password.
import type { ReactNode } from 'react';
import { PIN_MAX_DIGITS, SECRET_MAX_CHARS } from '../../../../../shared/privacy/lock-rules';
import type { LockMethod } from '../../../../../shared/privacy/lock-status';
import { cn } from '../../../../kit/controls/class-names';
import { Field } from '../../../../kit/controls/field';
import { TextInput } from '../../../../kit/controls/text-input';

export type SecretFieldProps = {
  method: LockMethod;
  label: string;
  /**
   * May be `false`, so that a caller can pass `condition && text`; an empty or false description
   * renders no paragraph.
   */
  description?: string | false;
  value: string;
  error: string | null | undefined;
  onChange: (value: string) => void;
  /** Below the input. */
  children?: ReactNode;
};

/**
 * Holds no text of its own: the parent gets the cleaned value through `onChange` and hands it back
 * as `value`. For a PIN, all but the digits is dropped first and the rest cut to PIN_MAX_DIGITS
 * afterwards, so that separators in a pasted text don't use up digits: "20-48 16" arrives as
 * "204816". A password is passed on unchanged, spaces included, and only `maxLength` bounds it.
 */
export function SecretField({ method, label, description, value, error, onChange, children }: SecretFieldProps) {
  const isPin = method === 'pin';
  return (
    <Field label={label} error={error}>
      {(control) => (
        <>
          {description && <p className="text-caption text-muted">{description}</p>}
          <TextInput
            {...control}
            type="password"
            inputMode={isPin ? 'numeric' : undefined}
            autoComplete={isPin ? 'off' : 'new-password'}
            maxLength={SECRET_MAX_CHARS}
            value={value}
            onChange={({ target }) =>
              onChange(isPin ? target.value.replace(/[^0-9]/g, '').slice(0, PIN_MAX_DIGITS) : target.value)
            }
            className={cn(isPin && 'tracking-[0.35em]')}
          />
          {children}
        </>
      )}
    </Field>
  );
}
