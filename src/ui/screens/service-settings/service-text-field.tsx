// A setting that is a line of text. It is saved when the field is left, and with Enter.
import { type ComponentProps, type ReactNode, useId, useState } from 'react';
import { afterPress } from '../../kit/controls/after-press';
import { cn } from '../../kit/controls/class-names';
import { TextInput } from '../../kit/controls/text-input';
import { SettingRow } from '../../kit/settings-widgets/setting-row';

/**
 * On success the value is what gets saved, and it may differ from what was typed.
 */
export type TextVerdict = { ok: true; value: string } | { ok: false; problem: string };

export type ServiceTextFieldProps = {
  label: string;
  description?: ReactNode;
  value: string;
  check: (typed: string) => TextVerdict;
  onSave: (text: string) => void;
} & Pick<ComponentProps<'input'>, 'inputMode' | 'maxLength' | 'placeholder' | 'className'>;

export function ServiceTextField({
  label,
  description,
  value,
  check,
  onSave,
  className,
  ...field
}: ServiceTextFieldProps) {
  /** Null while the field shows what is saved. */
  const [typed, setTyped] = useState<string | null>(null);
  const [problem, setProblem] = useState<string | null>(null);
  const problemId = useId();

  // Runs on blur and on Enter. After a successful Enter typed is null, so the blur that follows
  // does nothing.
  function save() {
    if (typed === null) return;
    const verdict = check(typed);
    if (!verdict.ok) {
      // The rejected text stays in typed, so it can be corrected; the next change removes the
      // message.
      afterPress(() => setProblem(verdict.problem));
      return;
    }
    setTyped(null);
    // Compares the checked value, not the typed one. If check trims, " Mail " over a saved "Mail"
    // saves nothing.
    if (verdict.value !== value) onSave(verdict.value);
  }

  return (
    <SettingRow
      label={label}
      description={description}
      control={({ labelId, descriptionId }) => (
        <TextInput
          {...field}
          value={typed ?? value}
          aria-labelledby={labelId}
          aria-describedby={problem === null ? descriptionId : problemId}
          aria-invalid={problem !== null}
          onChange={(event) => {
            // An emptied field gives '', which is not null, so it stays empty and is checked like
            // other text.
            setTyped(event.target.value);
            setProblem(null);
          }}
          onBlur={save}
          onKeyDown={(event) => {
            // During composition Enter confirms the input method's suggestion and must not save.
            if (event.key !== 'Enter' || event.nativeEvent.isComposing) return;
            // Keeps Enter from submitting a surrounding form.
            event.preventDefault();
            save();
          }}
          className={cn('w-64', className)}
        />
      )}
    >
      {problem !== null && (
        <p id={problemId} role="alert" className="text-caption text-danger">
          {problem}
        </p>
      )}
    </SettingRow>
  );
}
