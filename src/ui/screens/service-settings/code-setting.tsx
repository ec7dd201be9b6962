// A setting that is a piece of code. It is saved when the field is left.
import { type ReactNode, useEffect, useEffectEvent, useState } from 'react';
import { MAX_CUSTOM_CODE_CHARS } from '../../../shared/services/service';
import { cn } from '../../kit/controls/class-names';
import { FIELD_CLASS } from '../../kit/controls/text-input';
import { SettingRow } from '../../kit/settings-widgets/setting-row';

export type CodeSettingProps = {
  label: string;
  description: ReactNode;
  value: string;
  onSave: (code: string) => void;
};

export function CodeSetting({ label, description, value, onSave }: CodeSettingProps) {
  /** Null while the field shows what is saved. */
  const [typed, setTyped] = useState<string | null>(null);

  function save() {
    if (typed !== null && typed !== value) onSave(typed);
    setTyped(null);
  }
  // A dialog that closes takes the field away without a word.
  const saveRest = useEffectEvent(save);
  useEffect(() => () => saveRest(), []);

  return (
    <SettingRow label={label} description={description}>
      <textarea
        aria-label={label}
        value={typed ?? value}
        rows={6}
        maxLength={MAX_CUSTOM_CODE_CHARS}
        spellCheck={false}
        wrap="off"
        onChange={(event) => setTyped(event.target.value)}
        onBlur={save}
        className={cn(FIELD_CLASS, 'block w-full resize-y px-3 py-2 font-mono text-caption')}
      />
    </SettingRow>
  );
}
