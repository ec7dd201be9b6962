// Switches between several chat accounts, in the bar above the chat.
import { ChevronDown, Plus, UsersRound } from 'lucide-react';
import type { HvChatAccountEntry } from '../../../../shared/chat/hvchat-state';
import { displayLabel } from '../../../../shared/chat/label-check';
import { DropdownMenu } from '../../../kit/controls/dropdown-menu';
import { MenuCheckItem, MenuItem, MenuLabel, MenuSeparator } from '../../../kit/controls/menu';
import { unreadCountText } from '../../../logic/formatters/short-texts';
import { setHvChatDialog } from '../../../state/chat/accounts-extension';
import { openHvChat, selectHvChatAccounts, useHvChatShellStore } from '../../../state/chat/hv-chat-shell-store';
import { useHvChatTranslator } from '../../../texts/chat/chat-translator';
import { AccountMonogram, AccountRoleTag, accountColor } from '../pieces/account-marks';
import { CheckedName, hasLabelRisk, RiskBadge, spokenRiskSuffix } from '../pieces/checked-name';

function AccountFact({ account: { slot, login } }: { account: HvChatAccountEntry }) {
  const { t, tp } = useHvChatTranslator();
  const unread = useHvChatShellStore(({ states }) => states[slot]?.unread ?? 0);
  if (login !== 'active') return t(`accounts.state.${login}`);
  if (unread === 0) return null;
  return (
    <>
      <span aria-hidden>{unreadCountText(unread)}</span>
      <span className="sr-only">{tp('accounts.unread', unread)}</span>
    </>
  );
}

export function AccountSwitcher() {
  const translator = useHvChatTranslator();
  const { t, lang } = translator;
  const accounts = useHvChatShellStore(selectHvChatAccounts);
  const active = useHvChatShellStore((state) => state.active);
  const canAdd = useHvChatShellStore((state) => state.accounts?.canAdd === true);
  const shown = accounts.find(({ slot }) => slot === active) ?? accounts[0];
  if (accounts.length < 2 || !shown) return null;
  const role = t(`accounts.role.${shown.role}`).toLocaleLowerCase(lang);
  const label =
    t('accounts.switcher', { label: displayLabel(shown.label), role }) + spokenRiskSuffix(translator, shown.label);
  return (
    <>
      <span aria-hidden className="absolute inset-x-0 bottom-0 h-0.5" style={{ background: accountColor(shown) }} />
      <DropdownMenu
        occludesView={false}
        trigger={
          <button
            type="button"
            aria-label={label}
            className="flex min-w-0 items-center gap-2 rounded-md px-1.5 py-1 text-body-sm hover:bg-hover"
          >
            <AccountMonogram account={shown} size={22} />
            <CheckedName name={shown.label} badge={false} className="truncate" />
            <AccountRoleTag account={shown} />
            {hasLabelRisk(shown.label) && <RiskBadge compact />}
            <ChevronDown aria-hidden className="size-3.5 shrink-0 text-subtle" />
          </button>
        }
      >
        <MenuLabel>{t('accounts.title')}</MenuLabel>
        {accounts.map((account) => (
          <MenuCheckItem
            key={account.slot}
            icon={<AccountMonogram account={account} size={20} />}
            checked={account === shown}
            onSelect={() => openHvChat(account.slot)}
          >
            <span className="flex items-center gap-2">
              <CheckedName name={account.label} />
              <AccountRoleTag account={account} />
              <span className="ml-auto pl-4 text-micro text-subtle">
                <AccountFact account={account} />
              </span>
            </span>
          </MenuCheckItem>
        ))}
        <MenuSeparator />
        {canAdd && (
          <MenuItem icon={<Plus />} onSelect={() => setHvChatDialog({ type: 'add', relogin: null })}>
            {t('accounts.add')}
          </MenuItem>
        )}
        <MenuItem icon={<UsersRound />} onSelect={() => setHvChatDialog({ type: 'manage', slot: null })}>
          {t('accounts.manage')}
        </MenuItem>
      </DropdownMenu>
    </>
  );
}
