// Deleting the chat history takes the secret of the app lock, where there is one.
import { type RefObject, useRef, useState } from 'react';
import { Field } from '../../../kit/controls/field';
import { SecretInput } from '../../../kit/controls/secret-input';
import { useAppStore } from '../../../state/store/app-store';
import { useHvChatTranslator } from '../../../texts/chat/chat-translator';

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
  return (
    <Field
      label={t(isPassword ? 'accounts.password' : 'accounts.pin')}
      help={t(isPassword ? 'accounts.passwordHint' : 'accounts.pinHint')}
    >
      {(control) => (
        <SecretInput
          {...control}
          ref={field}
          value={value}
          maxLength={MAX_CHARS}
          inputMode={isPassword ? undefined : 'numeric'}
          aria-invalid={invalid}
          onChange={({ target }) => onChange(target.value)}
        />
      )}
    </Field>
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
