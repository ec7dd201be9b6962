// The fields of the editor.
import type { ComponentProps, ReactNode } from 'react';
import { cn } from '../../../../kit/controls/class-names';
import { Field, type FieldControl, type FieldProps } from '../../../../kit/controls/field';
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

export type ControlProps = FieldControl & { onBlur?: () => void };
export type FormFieldProps = Omit<FieldProps, 'children'> & {
  optional?: boolean;
  onLeave?: () => void;
  children: (control: ControlProps) => ReactNode;
};

export function Optional() {
  const { t } = useTranslator();
  return <span className="ml-1.5 font-normal text-caption text-muted">{t('network.editor.optional')}</span>;
}

export const FormField = ({ label, optional, onLeave, children, ...texts }: FormFieldProps) => (
  <Field
    {...texts}
    label={
      <>
        {label}
        {optional && <Optional />}
      </>
    }
  >
    {(control) => children({ ...control, onBlur: onLeave })}
  </Field>
);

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
