// A labelled control, with what is wrong with it and what helps below.
import { type ReactNode, useId } from 'react';

/** What ties the control to its label and texts. */
export type FieldControl = { id: string; 'aria-describedby': string | undefined; 'aria-invalid': boolean };
export type FieldProps = {
  label: ReactNode;
  help?: ReactNode;
  error?: string | null;
  children: (control: FieldControl) => ReactNode;
};

export function Field({ label, help, error, children }: FieldProps) {
  const id = useId();
  const describedBy = [error && `${id}-error`, help && `${id}-help`].filter(Boolean).join(' ') || undefined;
  return (
    <div className="flex min-w-0 flex-col gap-1.5">
      <label htmlFor={id} className="font-medium text-body-sm">
        {label}
      </label>
      {children({ id, 'aria-describedby': describedBy, 'aria-invalid': Boolean(error) })}
      {error && (
        <p id={`${id}-error`} role="alert" className="text-caption text-danger">
          {error}
        </p>
      )}
      {help && (
        <p id={`${id}-help`} className="text-caption text-muted">
          {help}
        </p>
      )}
    </div>
  );
}
