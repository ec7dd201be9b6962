// A field for a PIN or another secret, with what is asked of it or wrong with it below.

import { useId } from 'react';
import { cn } from '../../kit/controls/class-names';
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

export function PinField({ name, label, value, onChange, hint, problem, isFirst, isPassword }: PinFieldProps) {
  const id = useId();
  const note = problem ?? hint;
  return (
    <div className="flex flex-col gap-1.5">
      <label htmlFor={id} className="font-medium text-body-sm">
        {label}
      </label>
      <TextInput
        id={id}
        name={name}
        type="password"
        autoComplete="off"
        autoFocus={isFirst}
        inputMode={isPassword ? 'text' : 'numeric'}
        maxLength={256}
        value={value}
        aria-invalid={Boolean(problem)}
        aria-describedby={note && `${id}-note`}
        onChange={({ target }) => onChange(isPassword ? target.value : pinDigitsOnly(target.value))}
      />
      {note && (
        <p
          id={`${id}-note`}
          role={problem ? 'alert' : undefined}
          className={cn('text-caption', problem ? 'text-danger' : 'text-muted')}
        >
          {note}
        </p>
      )}
    </div>
  );
}
