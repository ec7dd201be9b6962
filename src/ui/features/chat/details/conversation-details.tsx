// With whom the conversation is, how it is secured, and what can be done with it.
import { Pencil, ShieldCheck, X } from 'lucide-react';
import { type ReactNode, useEffect } from 'react';
import type { HvChatConversationView } from '../../../../shared/chat/chat-records';
import { Button } from '../../../kit/controls/button';
import { cn } from '../../../kit/controls/class-names';
import { useHvChatTranslator } from '../../../texts/chat/chat-translator';
import { fullDateTime } from '../format/chat-dates';
import { conversationTitle, hueOf, rawTitle } from '../format/chat-names';
import { titleWords } from '../list/list-rules';
import { Avatar } from '../pieces/avatar';
import { CheckedName } from '../pieces/checked-name';
import { SectionHead, SwitchRow } from '../pieces/form-rows';
import { loadBlocks } from '../store/account-data';
import { setChatState, useHvChatClientStore } from '../store/chat-store';
import { toggleArchived, toggleMuted, togglePinned } from '../store/conversations';
import { openChatDialog } from '../store/notices';
import { requestUsers } from '../store/people';
import { DetailsActions } from './details-actions';
import { MemberList } from './member-list';

const Section = ({ title, children }: { title: string; children: ReactNode }) => (
  <section className="flex flex-col gap-3 border-line border-t px-5 py-4">
    <SectionHead>{title}</SectionHead>
    {children}
  </section>
);

function Who({ conversation }: { conversation: HvChatConversationView }) {
  const translator = useHvChatTranslator();
  const { t, tp } = translator;
  const { conversation_id: id, kind, peer_account_id: peer, members, state } = conversation;
  const isGroup = kind === 'group';
  const words = titleWords(translator);
  const title = useHvChatClientStore(({ users }) => conversationTitle(conversation, users, words));
  const raw = useHvChatClientStore(({ users }) => rawTitle(conversation, users, words));
  const username = useHvChatClientStore(({ users }) => (peer ? users[peer]?.username : null));
  const fact = isGroup ? tp('thread.members', members.length) : username ? `@${username}` : t('details.person');
  return (
    <div className="flex flex-col items-center px-5 pt-8 pb-5 text-center">
      <Avatar name={title} ring={hueOf((!isGroup && peer) || id)} size={64} group={isGroup} />
      <h2 className="mt-3 flex max-w-full items-center font-semibold text-subtitle">
        <CheckedName name={raw} badge="text" className="truncate" />
        {isGroup && state === 'active' && (
          <Button
            variant="ghost"
            size="icon-xs"
            aria-label={t('details.rename')}
            onClick={() => openChatDialog({ type: 'rename', conversationId: id })}
          >
            <Pencil aria-hidden />
          </Button>
        )}
      </h2>
      <p className="text-body-sm text-muted">{fact}</p>
    </div>
  );
}

/** `docked`: it lies beside the thread, not over it. */
export function ConversationDetails({ id, docked }: { id: string; docked: boolean }) {
  const { t, lang } = useHvChatTranslator();
  const conversation = useHvChatClientStore((state) => state.conversations[id]);
  const members = conversation?.members;
  useEffect(() => {
    requestUsers(members?.map(({ account_id }) => account_id) ?? []);
    void loadBlocks();
  }, [members]);
  if (!conversation) return null;
  const { kind, peer_account_id: peer } = conversation;
  return (
    <aside
      aria-label={t('details.label')}
      className={cn(
        'relative w-[332px] max-w-full shrink-0 overflow-y-auto border-line border-l bg-canvas',
        !docked && 'absolute inset-y-0 right-0 z-20 animate-panel-in shadow-dialog max-[859px]:w-full',
      )}
    >
      <Button
        variant="ghost"
        size="icon-sm"
        aria-label={t('details.close')}
        onClick={() => setChatState({ detailsPref: false })}
        className="absolute top-3 right-3"
      >
        <X aria-hidden />
      </Button>
      <Who conversation={conversation} />
      <Section title={t('details.security')}>
        <p className="flex gap-2 text-caption text-muted">
          <ShieldCheck aria-hidden className="size-4 shrink-0 text-success" />
          {t('details.e2ee')}
        </p>
        {kind === 'direct' && peer && (
          <Button size="sm" className="self-start" onClick={() => openChatDialog({ type: 'safety', accountId: peer })}>
            {t('details.safety')}
          </Button>
        )}
      </Section>
      {kind === 'group' && <MemberList conversation={conversation} />}
      <Section title={t('details.settings')}>
        <SwitchRow label={t('details.muteLabel')} checked={conversation.muted} onChange={() => void toggleMuted(id)} />
        <SwitchRow label={t('details.pinLabel')} checked={conversation.pinned} onChange={() => void togglePinned(id)} />
        <SwitchRow
          label={t('details.archiveLabel')}
          checked={conversation.archived}
          onChange={() => void toggleArchived(id)}
        />
      </Section>
      <Section title={t('details.actions')}>
        <DetailsActions conversation={conversation} />
        <p className="text-caption text-muted">
          {t('details.since', { date: fullDateTime(lang, conversation.created_at_ms) })}
        </p>
      </Section>
    </aside>
  );
}
