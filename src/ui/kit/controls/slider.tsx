// Picks one of a row of values by dragging.
import { Slider as Kit } from 'radix-ui';

export type SliderProps = {
  label: string;
  /** What the value means, for screen readers. */
  valueText: string;
  value: number;
  min?: number;
  max: number;
  disabled?: boolean;
  /** While the thumb moves. */
  onChange: (value: number) => void;
  /** Once it is let go. */
  onCommit: (value: number) => void;
};

export const Slider = ({ label, valueText, value, min = 0, max, disabled, onChange, onCommit }: SliderProps) => (
  <Kit.Root
    value={[value]}
    min={min}
    max={max}
    disabled={disabled}
    onValueChange={([next = 0]) => onChange(next)}
    onValueCommit={([next = 0]) => onCommit(next)}
    className="no-drag relative flex h-5 w-full touch-none items-center"
  >
    <Kit.Track className="relative h-1.5 flex-1 rounded-full bg-pressed">
      <Kit.Range className="absolute h-full rounded-full bg-accent-fill" />
    </Kit.Track>
    <Kit.Thumb
      aria-label={label}
      aria-valuetext={valueText}
      className="block size-4.5 rounded-full border border-line-strong bg-white shadow-mid transition-shadow duration-150 focus-visible:shadow-focus"
    />
  </Kit.Root>
);
