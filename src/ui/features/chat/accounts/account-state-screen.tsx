// Stands in the place of the chats of an added account that is signed out or paused.
import { TriangleAlert } from 'lucide-react';
import type { HvChatAccountEntry } from '../../../../shared/chat/hvchat-state';
import { Button } from '../../../kit/controls/button';
import { setHvChatDialog } from '../../../state/chat/accounts-extension';
import { useHvChatTranslator } from '../../../texts/chat/chat-translator';
import { AccountMonogram } from '../pieces/account-marks';
import { CheckedName } from '../pieces/checked-name';
import { PhaseCard, PhaseSign } from '../stage/phase-card';

export function AccountStateScreen({ account }: { account: HvChatAccountEntry }) {
  const { t } = useHvChatTranslator();
  const { slot, role, login, label } = account;
  const hasEnded = login === 'ended';
  return (
    <PhaseCard
      sign={
        <>
          <PhaseSign>
            <TriangleAlert />
          </PhaseSign>
          <span className="mt-5 flex items-center gap-2 rounded-full bg-hover py-1 pr-3 pl-1 text-body-sm">
            <AccountMonogram account={account} size={20} />
            <CheckedName name={label} badge="text" />
          </span>
        </>
      }
      title={t(hasEnded ? 'accounts.ended' : 'accounts.paused')}
      actions={
        <>
          {hasEnded && (
            <Button variant="primary" onClick={() => setHvChatDialog({ type: 'add', relogin: slot })}>
              {t('accounts.relogin')}
            </Button>
          )}
          {role === 'extra' && (
            <Button onClick={() => setHvChatDialog({ type: 'remove', slot })}>
              {t(hasEnded ? 'accounts.removeLocal' : 'accounts.remove')}
            </Button>
          )}
        </>
      }
    >
      {t(hasEnded ? 'accounts.endedBody' : 'accounts.pausedBody')}
    </PhaseCard>
  );
}
