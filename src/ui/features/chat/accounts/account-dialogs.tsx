// Shows the open dialog about the accounts, over whatever the user is doing.
import { Button } from '../../../kit/controls/button';
import { setHvChatDialog } from '../../../state/chat/accounts-extension';
import { useHvChatShellStore } from '../../../state/chat/hv-chat-shell-store';
import { useHvChatTranslator } from '../../../texts/chat/chat-translator';
import { ChatDialog } from '../pieces/chat-dialog';
import { AccountsPanel } from './accounts-panel';
import { AddAccountDialog } from './add-account-dialog';
import { RemoveAccountDialog } from './remove-account-dialog';

function ManageAccountsDialog({ slot }: { slot: string | null }) {
  const { t } = useHvChatTranslator();
  const close = () => setHvChatDialog(null);
  return (
    <ChatDialog
      size="md"
      onClose={close}
      title={t('accounts.title')}
      footer={<Button onClick={close}>{t('common.close')}</Button>}
    >
      <AccountsPanel focus={slot} />
    </ChatDialog>
  );
}

export function AccountDialogs() {
  const dialog = useHvChatShellStore((state) => state.dialog);
  switch (dialog?.type) {
    case 'add':
      return <AddAccountDialog key={dialog.relogin} relogin={dialog.relogin} />;
    case 'remove':
      return <RemoveAccountDialog key={dialog.slot} slot={dialog.slot} />;
    case 'manage':
      return <ManageAccountsDialog slot={dialog.slot} />;
    default:
      return null;
  }
}
