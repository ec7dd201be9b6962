// The name of a group, new or old.
import { useId } from 'react';
import { HVCHAT_LIMITS } from '../../../../shared/chat/chat-limits';
import { TextInput } from '../../../kit/controls/text-input';
import { useHvChatTranslator } from '../../../texts/chat/chat-translator';

type GroupNameFieldProps = { value: string; onChange: (value: string) => void; onEnter?: () => void };

export function GroupNameField({ value, onChange, onEnter }: GroupNameFieldProps) {
  const { t } = useHvChatTranslator();
  const id = useId();
  return (
    <div className="flex flex-col gap-1.5">
      <label htmlFor={id} className="font-medium text-body-sm">
        {t('newChat.groupName')}
      </label>
      <TextInput
        id={id}
        autoFocus
        dir="auto"
        maxLength={HVCHAT_LIMITS.titleMax}
        value={value}
        onChange={({ target }) => onChange(target.value)}
        onKeyDown={(event) => event.key === 'Enter' && !event.nativeEvent.isComposing && onEnter?.()}
      />
    </div>
  );
}
