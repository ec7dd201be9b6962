// A form that is sent by script, and shows why it was refused.
import { type ComponentProps, type ReactNode, useId } from 'react';
import { Button, type ButtonVariant } from '../../../../ui/kit/controls/button';
import { Callout } from '../../../../ui/kit/controls/callout';
import { TextInput } from '../../../../ui/kit/controls/text-input';
import { texts } from '../texts/texts';
import { useAction } from '../use-action';
import { RefusalNote } from './refusal-note';

export type FormProps = {
  onSubmit: (values: Record<string, string>) => Promise<unknown>;
  submitLabel: string;
  variant?: ButtonVariant;
  doneText?: string;
  /** Beside the button. */
  aside?: ReactNode;
  children?: ReactNode;
};

export function Form({ onSubmit, submitLabel, variant = 'primary', doneText, aside, children }: FormProps) {
  const { run, isBusy, isDone, refused } = useAction();
  return (
    <form
      className="flex flex-col gap-3.5"
      onSubmit={(event) => {
        event.preventDefault();
        const form = event.currentTarget;
        const values = Object.fromEntries(new FormData(form)) as Record<string, string>;
        if (!isBusy) void run(() => onSubmit(values).then(() => doneText && form.reset()));
      }}
    >
      {children}
      <RefusalNote refused={refused} />
      {isDone && doneText && <Callout live tone="success" title={doneText} />}
      <div className="flex items-center justify-between gap-3">
        <Button type="submit" variant={variant} aria-disabled={isBusy}>
          {submitLabel}
        </Button>
        {aside}
      </div>
    </form>
  );
}

export function Field({ label, hint, ...input }: { label: string; hint?: string } & ComponentProps<'input'>) {
  const id = useId();
  return (
    <div className="flex flex-col gap-1.5">
      <label htmlFor={id} className="font-medium">
        {label}
      </label>
      <TextInput id={id} required aria-describedby={hint && `${id}-hint`} {...input} />
      {hint && (
        <p id={`${id}-hint`} className="text-caption text-muted">
          {hint}
        </p>
      )}
    </div>
  );
}

export const NewPasswordField = ({ label }: { label: string }) => (
  <Field
    label={label}
    hint={texts.common.passwordHint}
    name="password"
    type="password"
    autoComplete="new-password"
    minLength={10}
    maxLength={256}
  />
);
