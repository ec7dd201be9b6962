// What the user sets about the own chat account.
import { Tabs } from 'radix-ui';
import { useState } from 'react';
import { TabList } from '../../../kit/controls/arrow-groups';
import { Button } from '../../../kit/controls/button';
import { cn } from '../../../kit/controls/class-names';
import { selectHasSeveralHvChatAccounts, useHvChatShellStore } from '../../../state/chat/hv-chat-shell-store';
import { useHvChatTranslator } from '../../../texts/chat/chat-translator';
import { AccountsPanel } from '../accounts/accounts-panel';
import { DevicesTab } from '../devices/devices-tab';
import { closeDialog } from '../dialogs/use-chat-action';
import { ChatDialog } from '../pieces/chat-dialog';
import type { SettingsTab } from '../store/chat-dialog';
import { PrivacyTab } from './privacy-tab';
import { ProfileTab } from './profile-tab';

/**
 * The order here is the order of the tabs on screen, and the first entry is also the page to fall
 * back to. A new id needs a text under `settings.tabs`, unless it gets its own label as `accounts`
 * does.
 */
const TABS: ReadonlyArray<{ id: SettingsTab; Tab: () => React.ReactNode }> = [
  { id: 'profile', Tab: ProfileTab },
  { id: 'devices', Tab: DevicesTab },
  { id: 'privacy', Tab: PrivacyTab },
  { id: 'accounts', Tab: () => <AccountsPanel /> },
];

export function ChatSettingsDialog({ tab }: { tab: SettingsTab }) {
  const { t } = useHvChatTranslator();
  // The accounts page is offered with several accounts, or with a single one as soon as another
  // can be added or is being added. The selector answers a plain boolean, so other changes in the
  // shell do not draw the dialog again.
  const hasAccounts = useHvChatShellStore(
    (state) => selectHasSeveralHvChatAccounts(state) || !!state.accounts?.canAdd || !!state.accounts?.adding,
  );
  // `tab` only sets the first page. A later change of the prop does not move a dialog that is
  // already open.
  const [chosen, setChosen] = useState(tab);
  const offered = TABS.filter(({ id }) => id !== 'accounts' || hasAccounts);
  // The page shown is derived, not stored. If `accounts` is chosen and then no longer offered, the
  // profile page appears, and the choice comes back into force once the page is offered again.
  // `offered` cannot be empty, because the filter can drop nothing but `accounts`.
  const { id: shown, Tab } = offered.find(({ id }) => id === chosen) ?? offered[0]!;
  return (
    <ChatDialog
      size="md"
      placement="top" // the tabs stay under the pointer while their pages differ in height
      onClose={closeDialog}
      title={t('settings.title')}
      footer={<Button onClick={closeDialog}>{t('common.close')}</Button>}
    >
      <Tabs.Root value={shown} onValueChange={(next) => setChosen(next as SettingsTab)}>
        <TabList aria-label={t('settings.title')} className="mb-4 flex gap-1 border-line border-b">
          {offered.map(({ id }) => (
            <Tabs.Trigger
              key={id}
              value={id}
              className={cn(
                '-mb-px border-transparent border-b-2 px-3 py-2 font-medium text-body-sm text-muted transition-colors',
                'hover:text-foreground data-[state=active]:border-accent data-[state=active]:text-foreground',
              )}
            >
              {id === 'accounts' ? t('accounts.tab') : t(`settings.tabs.${id}`)}
            </Tabs.Trigger>
          ))}
        </TabList>
        <Tabs.Content value={shown} tabIndex={-1} className="flex flex-col gap-4 outline-none">
          <Tab />
        </Tabs.Content>
      </Tabs.Root>
    </ChatDialog>
  );
}
