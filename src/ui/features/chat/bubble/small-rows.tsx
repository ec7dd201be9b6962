// The rows between the messages: days, the line "Unread", what happened to a group, and what is missing.
import { CircleAlert } from 'lucide-react';
import type { ReactNode } from 'react';
import type { HvChatIntegrityWarning } from '../../../../shared/chat/chat-records';
import { displayLabel } from '../../../../shared/chat/label-check';
import { type ChatTranslator, useHvChatTranslator } from '../../../texts/chat/chat-translator';
import { displayNameOf } from '../format/chat-names';
import { type ChatMessage, useHvChatClientStore } from '../store/chat-store';

export const DateSeparator = ({ label }: { label: string }) => (
  <div className="flex h-11 items-center justify-center">
    <hr aria-label={label} className="sr-only" />
    <span aria-hidden className="rounded-full bg-hover px-2.5 py-0.5 text-micro text-muted">
      {label}
    </span>
  </div>
);

export function UnreadLine() {
  const { t } = useHvChatTranslator();
  return (
    <div className="flex h-9 items-center gap-3 px-4">
      <hr aria-label={t('thread.unreadLine')} className="sr-only" />
      <span className="h-px flex-1 bg-accent-line" />
      <span aria-hidden className="font-medium text-accent-text text-micro">
        {t('thread.unreadLine')}
      </span>
      <span className="h-px flex-1 bg-accent-line" />
    </div>
  );
}

const CentredLine = ({ children }: { children: ReactNode }) => (
  <p className="flex min-h-[34px] items-center justify-center px-8 text-center text-caption text-muted">{children}</p>
);

type NameOf = (id: string | undefined, own: string) => string;

function systemText({ t }: ChatTranslator, { system, text }: ChatMessage, nameOf: NameOf, isDirect: boolean): string {
  if (!system) return text ?? '';
  const name = nameOf(system.account_id, t(system.type === 'member_left' ? 'common.youSubject' : 'common.youObject'));
  const actor = nameOf(system.actor_account_id, t('common.youSubject'));
  const isReset = system.reason === 'identity_reset';
  switch (system.type) {
    case 'member_added':
      return isReset ? t('system.memberAddedReset', { name }) : t('system.memberAdded', { actor, name });
    case 'member_removed':
      return isReset ? t('system.memberRemovedReset', { name }) : t('system.memberRemoved', { actor, name });
    case 'member_left':
      return t('system.memberLeft', { name });
    case 'title_changed':
      return t('system.titleChanged', { actor, title: displayLabel(system.title ?? '') });
    case 'group_created':
      return t('system.groupCreated', { actor });
    case 'group_recreated':
      return t(isDirect ? 'system.chatRecreated' : 'system.groupRecreated');
  }
}

export function SystemLine({ message }: { message: ChatMessage }) {
  const translator = useHvChatTranslator();
  const { t } = translator;
  const text = useHvChatClientStore(({ users, status, conversations }) => {
    const nameOf: NameOf = (id, own) =>
      id === status.accountId ? own : displayNameOf(users, id, t('list.unknownPerson'));
    const isDirect = conversations[message.conversation_id]?.kind === 'direct';
    return systemText(translator, message, nameOf, isDirect);
  });
  return <CentredLine>{text}</CentredLine>;
}

function MissingNote({ children }: { children: string }) {
  const { t } = useHvChatTranslator();
  return (
    <div role="note" title={t('thread.gapHint')}>
      <CentredLine>
        <CircleAlert aria-hidden className="mr-1.5 size-3.5 shrink-0 text-warning" />
        {children}
      </CentredLine>
    </div>
  );
}

export function GapRow({ warning: { from, to } }: { warning: HvChatIntegrityWarning }) {
  const { t, tp } = useHvChatTranslator();
  const count = from !== undefined && to !== undefined ? to - from + 1 : 1;
  return <MissingNote>{count > 1 ? tp('thread.gapCount', count) : t('thread.gap')}</MissingNote>;
}

export function UndecryptableRow() {
  const { t } = useHvChatTranslator();
  return <MissingNote>{t('msg.undecryptable')}</MissingNote>;
}
