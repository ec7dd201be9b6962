// Stands in the composer's place and says why nothing can be sent.
import { ServerCrash, ShieldAlert } from 'lucide-react';
import { type HvChatConversationView, hvChatServerProblem } from '../../../../shared/chat/chat-records';
import { useHvChatTranslator } from '../../../texts/chat/chat-translator';

const STATE_TEXTS = {
  active: 'composer.blockedUnavailable', // nobody is there any more to read it
  blocked_identity: 'composer.blockedIdentity',
  blocked_roster: 'composer.blockedRoster',
  broken: 'composer.blockedBroken',
  left: 'composer.blockedLeft',
  removed: 'composer.blockedRemoved',
} as const;

export function isSendingBlocked({ state, kind, members, peer_account_id }: HvChatConversationView): boolean {
  const isGone = members.some(({ account_id, unavailable }) => unavailable && account_id === peer_account_id);
  return state !== 'active' || (kind === 'direct' && isGone);
}

function reasonOf(conversation: HvChatConversationView) {
  if (hvChatServerProblem(conversation)) return 'composer.blockedServer';
  const { kind, state } = conversation;
  // Who starts an identity over begins a new conversation with the same person.
  return kind === 'direct' && state === 'left' ? 'composer.blockedEnded' : STATE_TEXTS[state];
}

export function SendBlockedNotice({ conversation }: { conversation: HvChatConversationView }) {
  const { t } = useHvChatTranslator();
  const reason = reasonOf(conversation);
  const Icon = reason === 'composer.blockedServer' ? ServerCrash : ShieldAlert;
  return (
    <p
      role="status"
      className="flex shrink-0 items-center justify-center gap-2 border-line border-t px-6 py-4 text-body-sm text-muted"
    >
      <Icon aria-hidden className="size-4 shrink-0" />
      {t(reason)}
    </p>
  );
}
