// Tells of sends that were lost, and of discarded ones that went out all the same, once the user can see it.
import { useEffect } from 'react';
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

/** The counts that were shown last, by account and kind. */
const shown = new Map<string, number>();

function tell({ text, id, acknowledge, show }: Kind, slot: string, label: string | null, count: number) {
  const sentence = getTranslator().tp(text, count);
  show(label === null ? sentence : `${displayLabel(label)}: ${sentence}`, { id: id + slot, duration: 0 });
  const request: Promise<Answer<Kind['acknowledge']>> = getBridge().invoke(acknowledge, slot);
  request.catch(() => {}); // it stays in the state, and is told again after the next start
}

export function SendNotices() {
  const accounts = useHvChatShellStore(selectHvChatAccounts);
  const states = useHvChatShellStore((state) => state.states);
  const isLocked = useAppStore(isAppLocked);
  const isPrivate = usePrivacyScreenStore(({ status }) => status?.active === true);
  const isSeen = useWindowSeen() && !isLocked && !isPrivate;
  useEffect(() => {
    for (const { slot, label } of accounts) {
      for (const kind of KINDS) {
        const key = kind.id + slot;
        const count = states[slot]?.[kind.count] ?? 0;
        if (count === 0) shown.delete(key);
        if (!isSeen || count === 0 || count === shown.get(key)) continue;
        shown.set(key, count);
        tell(kind, slot, accounts.length > 1 ? label : null, count);
      }
    }
  }, [accounts, states, isSeen]);
  return null;
}
