// The chat accounts of this computer.
import { Plus } from 'lucide-react';
import { Button } from '../../../kit/controls/button';
import { setHvChatDialog } from '../../../state/chat/accounts-extension';
import { useHvChatShellStore } from '../../../state/chat/hv-chat-shell-store';
import { useHvChatTranslator } from '../../../texts/chat/chat-translator';
import { AccountRow } from './account-row';

/** `focus`: the slot of the account that this is about. */
export function AccountsPanel({ focus = null }: { focus?: string | null }) {
  const { t } = useHvChatTranslator();
  const view = useHvChatShellStore((state) => state.accounts);
  const active = useHvChatShellStore((state) => state.active);
  const used = view?.accounts.filter(({ login }) => login !== 'ended').length ?? 0;
  return (
    <div className="flex flex-col gap-4">
      <p className="text-body-sm text-muted">{t('accounts.desc')}</p>
      {view && <p className="text-caption text-muted">{t('accounts.count', { used, max: view.max })}</p>}
      <ul className="flex flex-col gap-3">
        {view?.accounts.map((account) => (
          <AccountRow
            key={account.slot}
            account={account}
            isActive={account.slot === active}
            isFocus={account.slot === focus}
          />
        ))}
      </ul>
      {view?.canAdd && (
        <Button className="self-start" onClick={() => setHvChatDialog({ type: 'add', relogin: null })}>
          <Plus aria-hidden />
          {t('accounts.add')}
        </Button>
      )}
    </div>
  );
}
