// A labelled field of the form, with its help or what is wrong with it.
import { type ReactNode, useId } from 'react';

export type FieldProps = {
  label: string;
  help: string;
  error?: string | undefined;
  /** Gets what ties the control to its label and texts. */
  children: (control: { id: string; 'aria-describedby': string; 'aria-invalid': boolean }) => ReactNode;
};

export function Field({ label, help, error, children }: FieldProps) {
  const id = useId();
  const textId = `${id}-text`;
  return (
    <div>
      <label htmlFor={id} className="mb-1.5 block font-medium text-body-sm">
        {label}
      </label>
      {children({ id, 'aria-describedby': textId, 'aria-invalid': error !== undefined })}
      {error === undefined ? (
        <p id={textId} className="mt-1.5 text-caption text-muted">
          {help}
        </p>
      ) : (
        <p id={textId} role="alert" className="mt-1.5 text-caption text-danger">
          {error}
        </p>
      )}
    </div>
  );
}
