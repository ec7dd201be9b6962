// What a person is called in this account.
import { useHvChatTranslator } from '../../../texts/chat/chat-translator';
import { displayNameOf } from '../format/chat-names';
import { useHvChatClientStore } from '../store/chat-store';

export function usePersonName(accountId: string): string {
  const { t } = useHvChatTranslator();
  return useHvChatClientStore(({ users }) => displayNameOf(users, accountId, t('list.unknownPerson')));
}
