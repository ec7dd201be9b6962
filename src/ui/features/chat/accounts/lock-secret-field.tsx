// Deleting the chat history takes the secret of the app lock, where there is one.
import { type RefObject, useId, useRef, useState } from 'react';
import { SecretInput } from '../../../kit/controls/secret-input';
import { useAppStore } from '../../../state/store/app-store';
import { useHvChatTranslator } from '../../../texts/chat/chat-translator';
import { Hint } from '../pieces/form-rows';

const MAX_CHARS = 256;

export function AppLockPinField({
  field,
  value,
  onChange,
  invalid,
}: {
  field: RefObject<HTMLInputElement | null>;
  value: string;
  onChange: (value: string) => void;
  invalid: boolean;
}) {
  const { t } = useHvChatTranslator();
  const isPassword = useAppStore(({ lock }) => lock.method === 'password');
  const id = useId();
  return (
    <div className="flex flex-col gap-1.5">
      <label htmlFor={id} className="font-medium text-body-sm">
        {t(isPassword ? 'accounts.password' : 'accounts.pin')}
      </label>
      <SecretInput
        ref={field}
        id={id}
        value={value}
        maxLength={MAX_CHARS}
        inputMode={isPassword ? undefined : 'numeric'}
        aria-invalid={invalid || undefined}
        aria-describedby={`${id}-hint`}
        onChange={({ target }) => onChange(target.value)}
      />
      <Hint id={`${id}-hint`}>{t(isPassword ? 'accounts.passwordHint' : 'accounts.pinHint')}</Hint>
    </div>
  );
}

/** The typed secret. `given` is what the core gets: null when it is not needed. */
export function useLockSecret(isWanted = true) {
  const isConfigured = useAppStore(({ lock }) => lock.configured);
  const [value, setValue] = useState('');
  const field = useRef<HTMLInputElement>(null);
  const isNeeded = isConfigured && isWanted;
  /** It was wrong: the next one can be typed at once. */
  function reject() {
    setValue('');
    field.current?.focus();
  }
  const given = isNeeded ? value : null;
  return { field, value, setValue, reject, isNeeded, isMissing: isNeeded && value === '', given };
}
