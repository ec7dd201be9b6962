// The name of a group, new or old.
import { HVCHAT_LIMITS } from '../../../../shared/chat/chat-limits';
import { Field } from '../../../kit/controls/field';
import { TextInput } from '../../../kit/controls/text-input';
import { useHvChatTranslator } from '../../../texts/chat/chat-translator';

/**
 * Draws the labelled text field for a group's name and leaves the value to its parent. Typed text
 * goes up through onChange as it is, limited in length but not trimmed, so the dialogs must test
 * for blanks themselves. Enter calls onEnter if there is one, but not while an input method is
 * composing, when the key only confirms the characters being entered.
 */
type GroupNameFieldProps = { value: string; onChange: (value: string) => void; onEnter?: () => void };

export function GroupNameField({ value, onChange, onEnter }: GroupNameFieldProps) {
  const { t } = useHvChatTranslator();
  return (
    <Field label={t('newChat.groupName')}>
      {(control) => (
        <TextInput
          {...control}
          autoFocus
          dir="auto"
          maxLength={HVCHAT_LIMITS.titleMax}
          value={value}
          onChange={({ target }) => onChange(target.value)}
          onKeyDown={(event) => event.key === 'Enter' && !event.nativeEvent.isComposing && onEnter?.()}
        />
      )}
    </Field>
  );
}
