// A time of day. What is typed counts once the field is left, also when the whole page closes.
import { useEffect, useId, useRef, useState } from 'react';
import { TextInput } from '../../../kit/controls/text-input';
import { parseClockTime } from '../../../texts/time-of-day';
import { useTranslator } from '../../../texts/ui-translator';

export type TimeFieldProps = {
  label: string;
  /** "22:00" */
  value: string;
  disabled: boolean;
  onChange: (time: string) => void;
};

export function TimeField({ label, value, disabled, onChange }: TimeFieldProps) {
  const { t } = useTranslator();
  const id = useId();
  const [typed, setTyped] = useState(value);
  const [isWrong, setIsWrong] = useState(false);
  const [shownValue, setShownValue] = useState(value);
  if (shownValue !== value) {
    setShownValue(value);
    setTyped(value);
    setIsWrong(false);
  }

  function commit() {
    const time = parseClockTime(typed);
    setIsWrong(time === null);
    if (time === null) return;
    setTyped(time);
    if (time !== value) onChange(time);
  }

  const commitLast = useRef(() => {});
  commitLast.current = () => {
    const time = parseClockTime(typed);
    if (time !== null && time !== value) onChange(time);
  };
  useEffect(() => () => commitLast.current(), []);

  return (
    <div>
      <label htmlFor={id} className="mb-1 block text-caption text-muted">
        {label}
      </label>
      <TextInput
        id={id}
        inputMode="numeric"
        maxLength={5}
        placeholder="22:00"
        value={typed}
        disabled={disabled}
        aria-invalid={isWrong || undefined}
        title={isWrong ? t('settings.notifications.timeInvalid') : undefined}
        onChange={(event) => setTyped(event.target.value)}
        onBlur={commit}
        onKeyDown={(event) => event.key === 'Enter' && commit()}
        className="w-22 text-center tabular-nums"
      />
    </div>
  );
}
