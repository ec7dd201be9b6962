// A choice to tick, with its words.
import { useId } from 'react';
import { Checkbox } from '../../../kit/controls/checkbox';

type LabelledCheckboxProps = { label: string; hint?: string; checked: boolean; onChange: (isChecked: boolean) => void };

export function LabelledCheckbox({ label, hint, checked, onChange }: LabelledCheckboxProps) {
  const id = useId();
  return (
    <div className="flex gap-3 rounded-lg border border-line px-3.5 py-3">
      <Checkbox
        id={id}
        aria-describedby={hint && `${id}-hint`}
        className="mt-0.5"
        checked={checked}
        onCheckedChange={(state) => onChange(state === true)}
      />
      <div className="min-w-0">
        <label htmlFor={id} className="block font-medium text-body-sm">
          {label}
        </label>
        {hint && (
          <p id={`${id}-hint`} className="break-words text-caption text-muted">
            {hint}
          </p>
        )}
      </div>
    </div>
  );
}
