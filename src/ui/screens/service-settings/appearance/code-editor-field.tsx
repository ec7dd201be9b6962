// A setting that is a piece of code. Unlike all others it is saved only when the user says so: half a script must not run.
import { type KeyboardEvent, useEffect, useId, useState } from 'react';
import { MAX_CUSTOM_CODE_CHARS } from '../../../../shared/services/service';
import { Button } from '../../../kit/controls/button';
import { cn } from '../../../kit/controls/class-names';
import { FIELD_CLASS } from '../../../kit/controls/text-input';
import { StatusBadge } from '../../../kit/icons/status-badge';
import { SettingRow } from '../../../kit/settings-widgets/setting-row';
import { createUiStore } from '../../../state/store/ui-store';
import { useTranslator } from '../../../texts/ui-translator';

/** What is not saved yet, by field. It outlives the dialog, which any press beside it closes. */
const useUnsavedCode = createUiStore<Readonly<Record<string, string | null>>>({});

/** Of that service. */
export const useHasUnsavedCode = (serviceId: string) =>
  useUnsavedCode((codes) =>
    Object.entries(codes).some(([id, code]) => code !== null && id.startsWith(`${serviceId} `)),
  );

export type CodeEditorFieldProps = {
  /** The service's id, and after a space the setting's. */
  id: string;
  label: string;
  description: string;
  placeholder: string;
  value: string;
  onSave: (code: string) => Promise<void>;
};

export function CodeEditorField({ id, label, description, placeholder, value, onSave }: CodeEditorFieldProps) {
  const { t } = useTranslator();
  const counterId = useId();
  /** Null while the field follows what is stored. */
  const [typed, setTyped] = useState(() => useUnsavedCode.getState()[id] ?? null);
  const [isSaving, setIsSaving] = useState(false);
  // During a save `value` is only a promise: the core may still refuse it.
  if (typed === value && !isSaving) setTyped(null);

  useEffect(() => useUnsavedCode.setState({ [id]: typed }), [id, typed]);

  const code = typed ?? value;
  const isDirty = code !== value;
  const isTooLong = code.length > MAX_CUSTOM_CODE_CHARS;
  const canSave = isDirty && !isTooLong && !isSaving;

  async function save() {
    setIsSaving(true);
    await onSave(code);
    setIsSaving(false);
  }

  function saveByKeys(event: KeyboardEvent) {
    // Some layouts type a letter with Ctrl+Alt+S.
    if (event.code !== 'KeyS' || !(event.ctrlKey || event.metaKey) || event.altKey) return;
    event.preventDefault();
    if (canSave) void save();
  }

  return (
    <SettingRow
      label={label}
      description={description}
      control={() => isDirty && <StatusBadge tone="warning">{t('serviceSettings.appearance.codeUnsaved')}</StatusBadge>}
    >
      <textarea
        aria-label={label}
        aria-describedby={counterId}
        aria-invalid={isTooLong}
        value={code}
        placeholder={placeholder}
        rows={8}
        spellCheck={false}
        wrap="off"
        onChange={(event) => setTyped(event.target.value)}
        onKeyDown={saveByKeys}
        className={cn(FIELD_CLASS, 'block w-full resize-y px-3 py-2 font-mono text-caption')}
      />
      <div className="mt-2 flex items-center gap-2">
        <p
          id={counterId}
          role={isTooLong ? 'alert' : undefined}
          className={cn('mr-auto text-caption tabular-nums', isTooLong ? 'text-danger' : 'text-muted')}
        >
          {t(`serviceSettings.appearance.${isTooLong ? 'codeTooLong' : 'codeChars'}`, {
            count: code.length,
            max: MAX_CUSTOM_CODE_CHARS,
          })}
        </p>
        <Button size="sm" disabled={!isDirty || isSaving} onClick={() => setTyped(null)}>
          {t('serviceSettings.appearance.codeRevert')}
        </Button>
        <Button size="sm" variant="primary" disabled={!canSave} onClick={() => void save()}>
          {t('serviceSettings.appearance.codeSave')}
        </Button>
      </div>
    </SettingRow>
  );
}
