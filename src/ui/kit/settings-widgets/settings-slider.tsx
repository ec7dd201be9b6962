// Picks one of a row of values by dragging.
import { Slider as Kit } from 'radix-ui';
import { useRef } from 'react';

export type SettingsSliderProps = {
  label: string;
  /** What the value means, for screen readers. */
  valueText: string;
  value: number;
  min?: number;
  max: number;
  disabled?: boolean;
  /** While the thumb is dragged. */
  onChange: (value: number) => void;
  /** Once it is let go, and at each step by a key. */
  onCommit: (value: number) => void;
};

export function SettingsSlider({
  label,
  valueText,
  value,
  min = 0,
  max,
  disabled,
  onChange,
  onCommit,
}: SettingsSliderProps) {
  // The kit's own commit comes before its change for a key, and not at all for a drag that ends where it began.
  const drag = useRef<{ reached?: number } | null>(null);

  function move([next = 0]: number[]) {
    if (!drag.current) return onCommit(next);
    drag.current.reached = next;
    onChange(next);
  }

  function release() {
    const reached = drag.current?.reached;
    drag.current = null;
    if (reached !== undefined) onCommit(reached);
  }

  return (
    <Kit.Root
      value={[value]}
      min={min}
      max={max}
      disabled={disabled}
      onPointerDown={() => {
        drag.current = {};
      }}
      onValueChange={move}
      onLostPointerCapture={release}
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
}
