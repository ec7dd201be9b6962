// The members of a group, with what can be done about each.
import { Ban, ShieldCheck, UserMinus, UserPlus } from 'lucide-react';
import type { HvChatConversationView } from '../../../../shared/chat/chat-records';
import { Button } from '../../../kit/controls/button';
import { useHvChatTranslator } from '../../../texts/chat/chat-translator';
import { displayNameOf, hueOf, rawNameOf } from '../format/chat-names';
import { Avatar } from '../pieces/avatar';
import { CheckedName } from '../pieces/checked-name';
import { SectionHead } from '../pieces/form-rows';
import { useHvChatClientStore } from '../store/chat-store';
import { openChatDialog } from '../store/notices';

/**
 * Taken from the conversation's own array, so it follows the shared record when that changes.
 */
type Member = HvChatConversationView['members'][number];

/**
 * `shrink-0` keeps the pill whole while a long name beside it is truncated.
 */
const Pill = ({ children }: { children: string }) => (
  <span className="shrink-0 rounded-xs bg-hover px-1.5 text-micro text-muted">{children}</span>
);

/**
 * MemberRow renders these for everyone but the user's own account, so nobody is offered to block
 * or remove themselves. The buttons show icons only, which is why `name` goes into each
 * `aria-label` and `title`.
 */
function MemberTools({
  conversation,
  accountId,
  name,
}: {
  conversation: HvChatConversationView;
  accountId: string;
  name: string;
}) {
  const { t } = useHvChatTranslator();
  // One value picks the label, sets `aria-pressed` and is inverted for the dialog. If the account
  // is blocked, the label is 'msg.unblock' and the dialog gets `blocked: false`.
  const isBlocked = useHvChatClientStore(({ blocks }) => blocks.includes(accountId));
  // Removing needs state 'active', while the safety and block buttons stay in the other states
  // too.
  const { conversation_id: conversationId, state } = conversation;
  return (
    <span className="flex shrink-0">
      <Button
        variant="ghost"
        size="icon-sm"
        aria-label={t('details.safetyOf', { name })}
        title={t('details.safetyOf', { name })}
        onClick={() => openChatDialog({ type: 'safety', accountId })}
      >
        <ShieldCheck aria-hidden />
      </Button>
      <Button
        variant="ghost"
        size="icon-sm"
        aria-pressed={isBlocked}
        aria-label={t(isBlocked ? 'msg.unblock' : 'msg.block', { name })}
        title={t(isBlocked ? 'msg.unblock' : 'msg.block', { name })}
        onClick={() => openChatDialog({ type: 'block', accountId, blocked: !isBlocked, conversationId })}
      >
        <Ban aria-hidden />
      </Button>
      {state === 'active' && (
        <Button
          variant="ghost"
          size="icon-sm"
          aria-label={t('details.removeOf', { name })}
          title={t('details.removeOf', { name })}
          onClick={() => openChatDialog({ type: 'removeMember', conversationId, accountId })}
        >
          <UserMinus aria-hidden />
        </Button>
      )}
    </span>
  );
}

/**
 * Works with two names: `ownName` feeds the avatar, and `name` is what the tools speak of. They
 * differ only in the row of the user.
 */
function MemberRow({ conversation, member }: { conversation: HvChatConversationView; member: Member }) {
  const { t } = useHvChatTranslator();
  const { account_id: accountId, unavailable } = member;
  const isMe = useHvChatClientStore(({ status }) => status.accountId === accountId);
  // There may be no record for this account, so `user` is checked before each use below.
  const user = useHvChatClientStore(({ users }) => users[accountId]);
  // The name helpers take a map of people, so a map with this one person is built for them.
  // Without a record it is empty, and the fallback is all they are given to show.
  const people = user ? { [accountId]: user } : {};
  const fallback = isMe ? t('common.you') : t('list.unknownPerson');
  const ownName = displayNameOf(people, accountId, fallback);
  // The user's own row reads 'common.you' even when a record with a name exists, while the avatar
  // still gets that name through `ownName`. The rows of others show the result of rawNameOf, not
  // this value.
  const name = isMe ? fallback : ownName;
  return (
    <li className="flex items-center gap-2.5">
      <Avatar name={ownName} ring={hueOf(accountId)} size={32} />
      <span className="min-w-0 flex-1">
        <span className="flex items-center gap-1.5 text-body-sm">
          <CheckedName name={isMe ? name : rawNameOf(people, accountId, fallback)} className="truncate" />
          {conversation.creator_account_id === accountId && <Pill>{t('details.creator')}</Pill>}
        </span>
        {user?.username && <span className="block truncate text-caption text-muted">@{user.username}</span>}
        {unavailable && <Pill>{t('details.unavailable')}</Pill>}
      </span>
      {!isMe && <MemberTools conversation={conversation} accountId={accountId} name={name} />}
    </li>
  );
}

/**
 * The heading counts the same array that the rows are drawn from, so members marked unavailable
 * are included. Adding is offered only in state 'active', the same rule that MemberTools keeps for
 * removing. Rows are keyed by `account_id`, which must therefore be unique within a conversation.
 */
export function MemberList({ conversation }: { conversation: HvChatConversationView }) {
  const { t, tp } = useHvChatTranslator();
  const { conversation_id: conversationId, members, state } = conversation;
  return (
    <section className="flex flex-col gap-3 border-line border-t px-5 py-4">
      <div className="flex items-center justify-between">
        <SectionHead>{tp('details.membersHead', members.length)}</SectionHead>
        {state === 'active' && (
          <Button
            variant="ghost"
            size="icon-sm"
            aria-label={t('details.addMembers')}
            title={t('details.addMembers')}
            onClick={() => openChatDialog({ type: 'addMembers', conversationId })}
          >
            <UserPlus aria-hidden />
          </Button>
        )}
      </div>
      <ul className="flex flex-col gap-2.5">
        {members.map((member) => (
          <MemberRow key={member.account_id} conversation={conversation} member={member} />
        ))}
      </ul>
    </section>
  );
}
