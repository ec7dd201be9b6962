// How a chat account of this computer is told from the others.
import type { HvChatAccountEntry } from '../../../../shared/chat/hvchat-state';
import { displayLabel } from '../../../../shared/chat/label-check';
import { selectHvChatAccounts, useHvChatShellStore } from '../../../state/chat/hv-chat-shell-store';
import { useHvChatTranslator } from '../../../texts/chat/chat-translator';
import { useAccountSlot } from '../store/account-slot';
import { hasLabelRisk, LabelInText, RiskBadge } from './checked-name';

/**
 * Works out how one account is told from another: by colour, monogram, a text with a hint in
 * brackets and a tag for its role. The drawing parts take an account entry as a prop, and the
 * hooks find that entry in the shell store by its slot. DialogAccountLine joins the two and draws
 * nothing while there is a single account.
 */
const HUE_COLORS = ['#fdba74', '#bef264', '#f9a8d4', '#86efac', '#d6d3d1', '#bfdbfe'] as const;
/**
 * A hue outside 0 to 5 gets the same grey as hue 4, so there is a colour for any number.
 */
export const accountColor = ({ hue }: Pick<HvChatAccountEntry, 'hue'>) => HUE_COLORS[hue] ?? '#d6d3d1';

export const hasOwnLabel = ({ username, label }: HvChatAccountEntry) => username !== null && label !== `@${username}`;

/** With what tells accounts of the same name apart. */
export function accountDisplayText(account: HvChatAccountEntry, withEmail = false): string {
  const { label, username, emailHint } = account;
  const hint = withEmail && emailHint ? emailHint : hasOwnLabel(account) ? `@${username}` : '';
  return hint ? `${displayLabel(label)} (${hint})` : displayLabel(label);
}

export const AccountMonogram = ({ account, size = 24 }: { account: HvChatAccountEntry; size?: number }) => (
  <span
    aria-hidden
    className="inline-flex shrink-0 select-none items-center justify-center rounded-full font-bold text-[#0a0918] leading-none"
    style={{
      width: size,
      height: size,
      fontSize: Math.max(9, Math.round(size * 0.42)),
      background: accountColor(account),
    }}
  >
    {account.monogram}
  </span>
);

export function AccountRoleTag({ account }: { account: HvChatAccountEntry }) {
  const { t } = useHvChatTranslator();
  return (
    <span className="shrink-0 rounded-xs bg-hover px-1.5 text-micro text-muted">
      {t(`accounts.roleTag.${account.role}`)}
    </span>
  );
}

export const useAccountEntry = (slot: string | null): HvChatAccountEntry | null =>
  useHvChatShellStore((state) => selectHvChatAccounts(state).find((account) => account.slot === slot)) ?? null;

/** The account that the dialog acts for; null while there is only one. */
export function useDialogAccount(): HvChatAccountEntry | null {
  // Looked up even when the result is not used, because hooks must run in the same order on each
  // render.
  const account = useAccountEntry(useAccountSlot());
  const hasSeveral = useHvChatShellStore((state) => selectHvChatAccounts(state).length > 1);
  return hasSeveral ? account : null;
}

export function DialogAccountLine() {
  const { t } = useHvChatTranslator();
  const account = useDialogAccount();
  if (!account) return null;
  return (
    <div className="mb-2 flex min-w-0 items-center gap-1.5 text-caption text-muted">
      <AccountMonogram account={account} size={18} />
      <span className="truncate">
        <LabelInText text={(label) => t('accounts.account', { label })} label={account.label} />
      </span>
      <AccountRoleTag account={account} />
      {hasLabelRisk(account.label) && <RiskBadge compact />}
    </div>
  );
}
