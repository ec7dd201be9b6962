// Says why nothing can be sent. It stands in the composer's place, or above it where messages only have to wait.
import { ServerCrash, ShieldAlert } from 'lucide-react';
import { useEffect, useState } from 'react';
import { type HvChatConversationView, hvChatServerProblem } from '../../../../shared/chat/chat-records';
import { useHvChatTranslator } from '../../../texts/chat/chat-translator';

const LONG_WAIT_MS = 5_000;

const STATE_TEXTS = {
  active: 'composer.blockedUnavailable', // nobody is there any more to read it
  blocked_identity: 'composer.blockedIdentity',
  blocked_roster: 'composer.blockedRoster',
  broken: 'composer.blockedBroken',
  left: 'composer.blockedLeft',
  removed: 'composer.blockedRemoved',
} as const;

/** Between two nobody leaves or is put out: one of them has started their identity over. */
const DIRECT_TEXTS = {
  ...STATE_TEXTS,
  broken: 'composer.blockedEnded',
  left: 'composer.blockedEnded', // and has begun a new conversation
  removed: 'composer.blockedAfterReset',
} as const;

export function isSendingBlocked({ state, kind, members, peer_account_id }: HvChatConversationView): boolean {
  const isGone = members.some(({ account_id, unavailable }) => unavailable && account_id === peer_account_id);
  const canWrite = state === 'active' || state === 'blocked_roster'; // see below
  return !canWrite || (kind === 'direct' && isGone);
}

/** When a member or a device comes or goes, what is written waits for a moment. Only a long wait is worth a word. */
export function useLongWait({ state }: HvChatConversationView): boolean {
  const isWaiting = state === 'blocked_roster';
  const [isLong, setIsLong] = useState(false);
  useEffect(() => {
    if (!isWaiting) return;
    const timer = setTimeout(() => setIsLong(true), LONG_WAIT_MS);
    return () => {
      clearTimeout(timer);
      setIsLong(false);
    };
  }, [isWaiting]);
  return isLong;
}

function reasonOf(conversation: HvChatConversationView) {
  if (hvChatServerProblem(conversation)) return 'composer.blockedServer';
  const { kind, state } = conversation;
  return (kind === 'direct' ? DIRECT_TEXTS : STATE_TEXTS)[state];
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
