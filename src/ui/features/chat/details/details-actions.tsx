// Blocking, reporting, recreating and leaving.
import { Ban, Flag, LogOut, type LucideIcon, RefreshCw } from 'lucide-react';
import type { HvChatConversationView } from '../../../../shared/chat/chat-records';
import { Button } from '../../../kit/controls/button';
import { useHvChatTranslator } from '../../../texts/chat/chat-translator';
import type { ChatDialogDescriptor } from '../store/chat-dialog';
import { useHvChatClientStore } from '../store/chat-store';
import { openChatDialog } from '../store/notices';

type ActionProps = { Icon: LucideIcon; label: string; dialog: ChatDialogDescriptor; isPlain?: boolean };

/**
 * A press only hands `dialog` to openChatDialog, so the descriptor must already carry the ids that
 * its dialog needs.
 */
const Action = ({ Icon, label, dialog, isPlain = false }: ActionProps) => (
  <Button
    variant={isPlain ? 'secondary' : 'danger-soft'}
    size="sm"
    className="justify-start"
    onClick={() => openChatDialog(dialog)}
  >
    <Icon aria-hidden />
    {label}
  </Button>
);

/**
 * The kind of conversation picks one of two sets of buttons. A direct one offers block and report
 * for the peer; for other kinds, report, recreate and leave each have a condition of their own.
 */
export function DetailsActions({ conversation }: { conversation: HvChatConversationView }) {
  const { t } = useHvChatTranslator();
  const {
    conversation_id: conversationId,
    kind,
    peer_account_id: peer,
    creator_account_id: creator,
    state,
  } = conversation;
  // The null check comes first, so a conversation without a peer counts as not blocked. Both store
  // hooks stand above the branch on `kind`, because React needs the same hooks in each render.
  const isBlocked = useHvChatClientStore(({ blocks }) => peer !== null && blocks.includes(peer));
  const isMine = useHvChatClientStore(({ status }) => status.accountId === creator);
  // Without a peer there is nobody to block or report, and the null is returned as it is, which
  // React renders as nothing.
  if (kind === 'direct') {
    return (
      peer && (
        <>
          <Action
            Icon={Ban}
            label={t(isBlocked ? 'details.unblock' : 'details.block')}
            dialog={{ type: 'block', accountId: peer, blocked: !isBlocked, conversationId }}
          />
          <Action
            Icon={Flag}
            label={t('details.report')}
            dialog={{ type: 'report', conversationId, accountId: peer }}
          />
        </>
      )
    );
  }
  // For example, someone other than the creator sees report, recreate and leave in state 'broken',
  // but only report in state 'left'.
  return (
    <>
      {!isMine && (
        <Action
          Icon={Flag}
          label={t('details.reportGroup')}
          dialog={{ type: 'report', conversationId, accountId: creator }}
        />
      )}
      {state === 'broken' && (
        <Action
          Icon={RefreshCw}
          label={t('banner.broken.action')}
          dialog={{ type: 'recreate', conversationId }}
          isPlain
        />
      )}
      {state !== 'left' && state !== 'removed' && (
        <Action Icon={LogOut} label={t('details.leave')} dialog={{ type: 'leave', conversationId }} />
      )}
    </>
  );
}
