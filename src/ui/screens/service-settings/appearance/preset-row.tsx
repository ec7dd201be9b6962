// A setting that is left to its default, taken from a list, or typed.
import { useRef, useState } from 'react';
import { SelectField, type SelectOption } from '../../../kit/controls/select-field';
import { SettingRow } from '../../../kit/settings-widgets/setting-row';
import { InlineCommitField, type InlineCommitFieldProps } from './inline-commit-field';

/**
 * These two stand in the list for choices without a text of their own. choose turns the first into
 * null and saves nothing for the second, so neither reaches onSave. No preset may have one of them
 * as its value, or it could not be picked.
 */
const DEFAULT = '__default__';
const CUSTOM = '__custom__';

/** Null is the default. */
export type StoredChoice = { value: string | null; onSave: (value: string | null) => void };

export type PresetRowProps = StoredChoice & {
  label: string;
  description: string;
  defaultLabel: string;
  presets: readonly SelectOption[];
  customLabel: string;
  field: Pick<InlineCommitFieldProps, 'label' | 'placeholder' | 'validate'>;
  /** Writes out below the list what the chosen preset stands for. */
  showsValue?: boolean;
};

export function PresetRow({ value, onSave, presets, field, ...row }: PresetRowProps) {
  /** The choice alone changes nothing yet: the text is still to come. */
  const [isCustomWanted, setIsCustomWanted] = useState(false);
  // Leads to the typed field, which exists only while the custom choice is shown. When the list
  // closes with nothing stored, focus goes to that field; with a stored value the answer is null.
  const below = useRef<HTMLDivElement>(null);
  // A stored value has to equal a preset exactly, otherwise it is shown as typed text: 'firefox'
  // is no preset of the browser row and appears in the field.
  const isCustom = isCustomWanted || (value !== null && !presets.some((preset) => preset.value === value));

  // Choosing the custom entry keeps the stored value, and the field starts with it, so a preset
  // can be taken as a draft. The wish ends only with another choice here: a typed text that equals
  // a preset stays in the field after it is saved.
  function choose(next: string) {
    setIsCustomWanted(next === CUSTOM);
    if (next !== CUSTOM) onSave(next === DEFAULT ? null : next);
  }

  return (
    <SettingRow
      variant="stacked"
      label={row.label}
      description={row.description}
      control={({ labelId, descriptionId }) => (
        <SelectField
          ariaLabelledBy={labelId}
          ariaDescribedBy={descriptionId}
          value={isCustom ? CUSTOM : (value ?? DEFAULT)}
          onChange={choose}
          focusAfterClosing={() => (value === null ? below.current?.querySelector('input') : null)}
          groups={[
            { options: [{ value: DEFAULT, label: row.defaultLabel }] },
            { options: presets },
            { options: [{ value: CUSTOM, label: row.customLabel }] },
          ]}
          className="w-68"
        />
      )}
    >
      {isCustom ? (
        <div ref={below}>
          <InlineCommitField {...field} value={value ?? ''} onCommit={onSave} />
        </div>
      ) : (
        row.showsValue &&
        value !== null && (
          <p title={value} className="selectable truncate font-mono text-caption text-muted">
            {value}
          </p>
        )
      )}
    </SettingRow>
  );
}
