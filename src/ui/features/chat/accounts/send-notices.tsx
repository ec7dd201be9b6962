// Tells of sends that were lost, and of discarded ones that went out all the same, once the user can see it.
import { useEffect, useRef } from 'react';
import type { Answer } from '../../../../shared/bridge/message-types';
import { displayLabel } from '../../../../shared/chat/label-check';
import { toast } from '../../../logic/toasts/toast-queue';
import { getBridge } from '../../../state/bridge/bridge';
import { selectHvChatAccounts, useHvChatShellStore } from '../../../state/chat/hv-chat-shell-store';
import { useAppStore } from '../../../state/store/app-store';
import { isAppLocked } from '../../../state/store/selectors';
import { getTranslator } from '../../../texts/ui-translator';
import { usePrivacyScreenStore } from '../../privacy/privacy-screen/privacy-screen-store';
import { useWindowSeen } from '../signals/use-window-seen';

type Kind = {
  readonly count: 'lostSends' | 'discardedSent';
  readonly text: 'sidebar.hvchatLost' | 'sidebar.hvchatDiscardedSent';
  readonly id: string;
  readonly acknowledge: 'hvchat:ackLostSends' | 'hvchat:ackDiscardedSent';
  readonly show: typeof toast.warning;
};
const KINDS: readonly Kind[] = [
  {
    count: 'lostSends',
    text: 'sidebar.hvchatLost',
    id: 'hvchat-lost-',
    acknowledge: 'hvchat:ackLostSends',
    show: toast.warning,
  },
  {
    count: 'discardedSent',
    text: 'sidebar.hvchatDiscardedSent',
    id: 'hvchat-sent-',
    acknowledge: 'hvchat:ackDiscardedSent',
    show: toast.info,
  },
];

function tell({ text, id, acknowledge, show }: Kind, slot: string, label: string | null, count: number) {
  const sentence = getTranslator().tp(text, count);
  show(label === null ? sentence : `${displayLabel(label)}: ${sentence}`, {
    id: id + slot,
    duration: 0,
    onClosed() {
      const request: Promise<Answer<Kind['acknowledge']>> = getBridge().invoke(acknowledge, slot);
      request.catch(() => {}); // it stays in the state, and is told again after the next start
    },
  });
}

/** `label`: null while there is only one account. */
type AccountNoticesProps = { slot: string; label: string | null; isSeen: boolean };

function AccountNotices({ slot, label, isSeen }: AccountNoticesProps) {
  const state = useHvChatShellStore(({ states }) => states[slot]);
  const shown = useRef(new Map<Kind, number>());

  useEffect(() => {
    for (const kind of KINDS) {
      const count = state?.[kind.count] ?? 0;
      if (count === 0) shown.current.delete(kind);
      if (!isSeen || count === 0 || count === shown.current.get(kind)) continue;
      shown.current.set(kind, count);
      tell(kind, slot, label, count);
    }
  }, [slot, label, state, isSeen]);
  // They ask to look into conversations, which go with the account.
  useEffect(
    () => () => {
      for (const { id } of KINDS) toast.dismiss(id + slot);
    },
    [slot],
  );
  return null;
}

export function SendNotices() {
  const accounts = useHvChatShellStore(selectHvChatAccounts);
  const isLocked = useAppStore(isAppLocked);
  const isPrivate = usePrivacyScreenStore(({ status }) => status?.active === true);
  const isSeen = useWindowSeen();
  // What nobody has closed comes again behind them.
  if (isLocked || isPrivate) return null;
  return accounts
    .filter(({ login }) => login !== 'ended')
    .map(({ slot, label }) => (
      <AccountNotices key={slot} slot={slot} label={accounts.length > 1 ? label : null} isSeen={isSeen} />
    ));
}
