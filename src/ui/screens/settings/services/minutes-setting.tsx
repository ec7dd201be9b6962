// A slider over a few lengths of time. It saves when it is let go.
import { useState } from 'react';
import { SettingRow } from '../../../kit/settings-widgets/setting-row';
import { SettingsSlider } from '../../../kit/settings-widgets/settings-slider';
import { useTranslator } from '../../../texts/ui-translator';

export type MinutesSettingProps = {
  label: string;
  description?: string;
  /** In ascending order. */
  steps: readonly number[];
  value: number;
  disabled: boolean;
  onChange: (minutes: number) => void;
};

/** A value from elsewhere may lie between two steps; of two that are equally near it takes the shorter. */
const nearestStep = (steps: readonly number[], minutes: number) =>
  steps.reduce((best, step, place) => (Math.abs(step - minutes) < Math.abs(steps[best]! - minutes) ? place : best), 0);

export function MinutesSetting({ label, description, steps, value, disabled, onChange }: MinutesSettingProps) {
  const { tp } = useTranslator();
  const [held, setHeld] = useState<number | null>(null);
  const minutes = held === null ? value : steps[held]!;
  const text = tp('settings.services.minutes', minutes);

  function release(place: number) {
    setHeld(null);
    if (steps[place] !== value) onChange(steps[place]!);
  }

  return (
    <SettingRow
      label={label}
      description={description}
      disabled={disabled}
      control={() => <span className="font-medium text-body-sm tabular-nums">{text}</span>}
    >
      <SettingsSlider
        label={label}
        valueText={text}
        value={held ?? nearestStep(steps, value)}
        max={steps.length - 1}
        disabled={disabled}
        onChange={setHeld}
        onCommit={release}
      />
    </SettingRow>
  );
}
