// Where a pad shows what has been typed: a dot for each digit of a PIN, or a field for a password.
import { ArrowRight, Eye, EyeOff } from 'lucide-react';
import { type ComponentProps, type KeyboardEvent, type RefObject, useState } from 'react';
import { PIN_MAX_DIGITS, PIN_MIN_DIGITS } from '../../../../../shared/privacy/lock-rules';
import { Button } from '../../../../kit/controls/button';
import { cn } from '../../../../kit/controls/class-names';
import { Spinner } from '../../../../kit/controls/spinner';
import { TextInput } from '../../../../kit/controls/text-input';
import { useTranslator } from '../../../../texts/ui-translator';
import { keepFocus } from './keypad';
import type { PadState, PinPadMachine } from './pin-pad-machine';
import { useShake } from './use-shake';

export type SecretInputProps = {
  input: RefObject<HTMLInputElement | null>;
  pad: PadState;
  machine: PinPadMachine;
  autoAt: number | null;
  isOff: boolean;
  isInvalid: boolean;
  /** Of a hint. Whatever is read out by itself would be read twice. */
  messageId: string | undefined;
};

/** Read-only rather than disabled: it keeps the focus while the secret is checked. */
const fieldOf = ({ input, pad, machine, isOff, isInvalid, messageId }: SecretInputProps): ComponentProps<'input'> => ({
  ref: input,
  value: pad.value,
  readOnly: isOff,
  'aria-invalid': isInvalid,
  'aria-describedby': messageId,
  onChange: (event) => machine.setFromInput(event.target.value),
});

function LockPinDots({ pad, autoAt, onClick }: Pick<SecretInputProps, 'pad' | 'autoAt'> & { onClick: () => void }) {
  const row = useShake(pad.shake);
  const rightCount = pad.phase === 'success' ? pad.successCount : 0;
  const filled = Math.max(pad.value.length, pad.wrongCount, rightCount);
  const places = Array.from({ length: Math.max(autoAt ?? PIN_MIN_DIGITS, filled) }, (_, place) => place);

  function colorOf(place: number) {
    if (place >= filled) return 'border-control border-[1.5px]';
    if (place < pad.wrongCount) return 'bg-danger-mark';
    if (place < rightCount) return 'bg-success-mark';
    return autoAt !== null && place >= autoAt ? 'bg-warning-mark' : 'bg-accent';
  }

  return (
    <div
      ref={row}
      aria-hidden
      data-testid="pin-dots"
      data-filled={filled}
      onClick={onClick}
      className={cn('flex h-6 w-full items-center justify-center', places.length > 9 ? 'gap-1.5' : 'gap-3')}
    >
      {places.map((place) => (
        <span
          key={place}
          className={cn('size-3.5', autoAt === null ? 'rounded-full' : 'rounded-[5px]', colorOf(place))}
        />
      ))}
    </div>
  );
}

export function LockPinInput(props: SecretInputProps) {
  const { t, tp } = useTranslator();
  const { input, pad, autoAt } = props;
  const count = pad.value.length;
  return (
    <div className="relative w-full">
      <input
        {...fieldOf(props)}
        type="password"
        inputMode="numeric"
        autoComplete="off"
        maxLength={PIN_MAX_DIGITS}
        aria-label={autoAt === null ? t('lock.pin') : t('lock.pad.slots', { count: autoAt })}
        className="sr-only"
      />
      <LockPinDots pad={pad} autoAt={autoAt} onClick={() => input.current?.focus()} />
      <span aria-live="polite" className="sr-only">
        {autoAt !== null && count <= autoAt
          ? tp('lock.pad.progress', count, { total: autoAt })
          : tp('lock.pinProgress', count)}
      </span>
    </div>
  );
}

export function LockPasswordInput(props: SecretInputProps) {
  const { t } = useTranslator();
  const { pad, machine, isOff } = props;
  const [isShown, setIsShown] = useState(false);
  const [isCapsLockOn, setIsCapsLockOn] = useState(false);
  const row = useShake(pad.shake);
  const readCapsLock = (event: KeyboardEvent) => setIsCapsLockOn(event.getModifierState('CapsLock'));
  return (
    <div className="mb-2 w-full max-w-72">
      <div ref={row} className="relative flex gap-2">
        <TextInput
          {...fieldOf(props)}
          type={isShown ? 'text' : 'password'}
          autoComplete="current-password"
          spellCheck={false}
          placeholder={t('lock.password')}
          aria-label={t('lock.password')}
          onKeyDown={readCapsLock}
          onKeyUp={readCapsLock}
          className="h-10 min-w-0 flex-1 pr-10"
        />
        <Button
          variant="ghost"
          size="icon"
          aria-label={t(isShown ? 'lock.hide' : 'lock.show')}
          aria-pressed={isShown}
          onMouseDown={keepFocus}
          onClick={() => setIsShown(!isShown)}
          className="absolute top-1 right-13"
        >
          {isShown ? <EyeOff aria-hidden /> : <Eye aria-hidden />}
        </Button>
        <Button
          variant="primary"
          size="icon"
          aria-label={t('lock.pad.enter')}
          disabled={isOff || pad.value === ''}
          onMouseDown={keepFocus}
          onClick={() => void machine.submit('manual')}
          className="size-10"
        >
          {pad.phase === 'verifying' ? <Spinner /> : <ArrowRight aria-hidden />}
        </Button>
      </div>
      {isCapsLockOn && <p className="mt-1.5 text-caption text-warning">{t('lock.capsLock')}</p>}
    </div>
  );
}
