// The fields of the editor: a label, a control, and what is wrong with it.
import { type ComponentProps, type ReactNode, useId } from 'react';
import { cn } from '../../../../kit/controls/class-names';
import { FIELD_CLASS } from '../../../../kit/controls/text-input';
import { useTranslator } from '../../../../texts/ui-translator';
import type { DraftField } from './draft-check';
import type { ProfileDraft } from './profile-draft';

/** What each part of the form works with. */
export type DraftForm = {
  draft: ProfileDraft;
  change: (patch: Partial<ProfileDraft>) => void;
  /** For a `FormField`: its error shows once the user has left it. */
  field: (name: DraftField) => { error: string | undefined; onLeave: () => void };
};

export type ControlProps = { id: string; 'aria-describedby': string; 'aria-invalid': boolean; onBlur?: () => void };
export type FormFieldProps = {
  label: string;
  description?: ReactNode;
  error?: string;
  optional?: boolean;
  onLeave?: () => void;
  children: (control: ControlProps) => ReactNode;
};

export function Optional() {
  const { t } = useTranslator();
  return <span className="ml-1.5 font-normal text-caption text-muted">{t('network.editor.optional')}</span>;
}

export function FormField({ label, description, error, optional, onLeave, children }: FormFieldProps) {
  const id = useId();
  const describedBy = [error && `${id}-error`, description && `${id}-help`].filter(Boolean).join(' ');
  return (
    <div className="flex min-w-0 flex-col gap-1.5">
      <label htmlFor={id} className="font-medium text-body-sm">
        {label}
        {optional && <Optional />}
      </label>
      {children({ id, 'aria-describedby': describedBy, 'aria-invalid': error !== undefined, onBlur: onLeave })}
      {error && (
        <p id={`${id}-error`} role="alert" className="text-caption text-danger">
          {error}
        </p>
      )}
      {description && (
        <p id={`${id}-help`} className="text-caption text-muted">
          {description}
        </p>
      )}
    </div>
  );
}

export const TextArea = ({ className, ...rest }: ComponentProps<'textarea'>) => (
  <textarea
    spellCheck={false}
    className={cn(
      FIELD_CLASS,
      'field-sizing-content max-h-64 min-h-20 w-full resize-y px-3 py-2 font-mono text-caption',
      className,
    )}
    {...rest}
  />
);
