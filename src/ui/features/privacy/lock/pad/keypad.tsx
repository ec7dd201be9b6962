// The digits of a PIN for the mouse and for fingers.
import { CornerDownLeft, Delete } from 'lucide-react';
import type { ComponentProps, MouseEvent } from 'react';
import { PIN_MIN_DIGITS } from '../../../../../shared/privacy/lock-rules';
import { cn } from '../../../../kit/controls/class-names';
import { Spinner } from '../../../../kit/controls/spinner';
import { useTranslator } from '../../../../texts/ui-translator';
import { type LockPadSize, PAD_SIZES } from './pad-size';
import type { PadState, PinPadMachine } from './pin-pad-machine';

/** A click leaves the keyboard with the pad's input. */
export const keepFocus = (event: MouseEvent) => event.preventDefault();

/**
 * The hover and press looks apply to enabled keys only, so a disabled key does not seem to react.
 */
const LOOKS = {
  digit: 'border border-line-strong bg-surface shadow-low enabled:hover:bg-surface-hover enabled:active:bg-pressed',
  quiet: 'text-muted enabled:hover:bg-hover enabled:active:bg-pressed',
  accent: 'bg-accent-fill text-white enabled:hover:bg-accent-fill-hover',
};

/**
 * The caller's props are spread first, so none of them can replace the button type, the focus
 * handling or the look.
 */
const LockPadKey = ({ look, ...rest }: ComponentProps<'button'> & { look: keyof typeof LOOKS }) => (
  <button
    {...rest}
    type="button"
    onMouseDown={keepFocus}
    className={cn(
      'grid place-items-center rounded-xl font-medium tabular-nums disabled:opacity-45 [&_svg]:size-[0.95em]',
      LOOKS[look],
    )}
  />
);

export type LockKeypadProps = {
  pad: PadState;
  machine: PinPadMachine;
  size: LockPadSize;
  /**
   * Turns off all keys at once, whatever has been typed.
   */
  isOff: boolean;
  /**
   * Without it the last cell of the grid stays empty.
   */
  hasEnter: boolean;
};

/**
 * The keys only call the machine; the pad's state serves to disable keys and to show the spinner.
 * Three columns fill row by row, so after 1 to 9 the last row is backspace, 0 and Enter. Enter
 * opens at the smallest PIN length, but the machine still checks the whole PIN.
 */
export function LockKeypad({ pad, machine, size, isOff, hasEnter }: LockKeypadProps) {
  const { t } = useTranslator();
  const { keyHeight, keyWidth, digit: fontSize, gap } = PAD_SIZES[size];
  // Digits stay strings, so a leading 0 counts. The longest length is not checked here, because
  // the machine ignores digits beyond it.
  const digitKey = (digit: string) => (
    <LockPadKey key={digit} look="digit" disabled={isOff} onClick={() => machine.append(digit)}>
      {digit}
    </LockPadKey>
  );
  return (
    <fieldset
      aria-label={t('lock.pin')}
      className="grid shrink-0"
      style={{ gridTemplateColumns: `repeat(3, ${keyWidth}px)`, gridAutoRows: keyHeight, gap, fontSize }}
    >
      {[...'123456789'].map(digitKey)}
      <LockPadKey
        look="quiet"
        aria-label={t('lock.backspace')}
        disabled={isOff || pad.value === ''}
        onClick={() => machine.backspace()}
      >
        <Delete aria-hidden />
      </LockPadKey>
      {digitKey('0')}
      {hasEnter && (
        <LockPadKey
          look="accent"
          aria-label={t('lock.pad.enter')}
          disabled={isOff || pad.value.length < PIN_MIN_DIGITS}
          onClick={() => void machine.submit('manual')}
        >
          {pad.phase === 'verifying' ? <Spinner /> : <CornerDownLeft aria-hidden />}
        </LockPadKey>
      )}
    </fieldset>
  );
}
