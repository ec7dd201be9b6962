// Deleting the chat history takes the secret of the app lock, where there is one.
import { useId, useState } from 'react';
import { SecretInput } from '../../../kit/controls/secret-input';
import { useAppStore } from '../../../state/store/app-store';
import { useHvChatTranslator } from '../../../texts/chat/chat-translator';
import { Hint } from '../pieces/form-rows';

const MAX_CHARS = 256;

export function AppLockPinField({
  value,
  onChange,
  invalid,
}: {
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
  const isNeeded = isConfigured && isWanted;
  return { value, setValue, isNeeded, isMissing: isNeeded && value === '', given: isNeeded ? value : null };
}
