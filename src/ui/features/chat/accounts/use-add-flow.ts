// Follows the adding of an account, from the first request to the toast that tells of its end.
import { useEffect, useRef, useState } from 'react';
import type { HvChatFailure } from '../../../../shared/chat/chat-result';
import type { HvChatAddLogin } from '../../../../shared/chat/hvchat-state';
import { displayLabel } from '../../../../shared/chat/label-check';
import { toast } from '../../../logic/toasts/toast-queue';
import { getBridge } from '../../../state/bridge/bridge';
import { setHvChatDialog } from '../../../state/chat/accounts-extension';
import { selectHvChatAccounts, useHvChatShellStore } from '../../../state/chat/hv-chat-shell-store';
import { getHvChatTranslator } from '../../../texts/chat/chat-translator';
import { hasLabelRisk } from '../pieces/checked-name';
import { invokeAccountRequest } from './account-requests';
import type { AddFacts } from './add-flow';

const FINISHED_STAYS_MS = 1_500;
const close = () => setHvChatDialog(null);

/**
 * A label that carries a risk still gets the success toast, with a warning as its description.
 */
function tellAdded(label: string) {
  const { t } = getHvChatTranslator();
  const description = hasLabelRisk(label) ? { description: t('labelRisk.added') } : {};
  toast.success(t('accounts.added', { label: displayLabel(label) }), description);
}

/** `relogin`: the slot of the account that signs in again, or null for a new one. */
export function useAddFlow(relogin: string | null) {
  const flow = useHvChatShellStore((state) => state.accounts?.adding ?? null);
  const accounts = useHvChatShellStore(selectHvChatAccounts);
  const target = accounts.find(({ slot }) => slot === relogin) ?? null;
  // Taken once, on mounting. Later a slot that is not in this set is the account that was added,
  // so the set must not follow the list.
  const [slotsBefore] = useState(() => new Set(accounts.map(({ slot }) => slot)));
  // If a flow is there when the dialog opens, the introduction is skipped and that flow is shown.
  const [isStarted, setIsStarted] = useState(flow !== null);
  const [isFinished, setIsFinished] = useState(false);
  const [isBusy, setIsBusy] = useState(false);
  const [startFailure, setStartFailure] = useState<HvChatFailure | null>(null);
  const [answered, setAnswered] = useState<HvChatAddLogin | null>(null);
  const [lastFlow, setLastFlow] = useState(flow);
  // The effect below can run again before the dialog is gone. This mark keeps the toast from
  // appearing twice.
  const isDone = useRef(false);

  // State is adjusted during the render, so no outdated view is painted between. Storing the new
  // flow first makes the condition false on the next pass, which ends the loop.
  if (flow !== lastFlow) {
    setLastFlow(flow);
    if (flow && flow.state !== 'failed') setIsFinished(false);
    // The flow vanishing is the sign of its end. From 'polling' to null counts as finished, from
    // 'failed' to null does not.
    if (!flow && lastFlow && lastFlow.state !== 'failed') setIsFinished(true);
  }

  useEffect(() => {
    if (!isStarted || isDone.current) return;
    const added = accounts.find(({ slot }) => !slotsBefore.has(slot));
    // Signing in again adds no slot, so the account's own state has to tell. The flow must have
    // finished as well, because the account may have read 'active' before.
    const isBack = relogin !== null && target?.login === 'active' && isFinished;
    if (!added && !isBack) return;
    isDone.current = true;
    if (added) tellAdded(added.label);
    else toast.success(getHvChatTranslator().t('accounts.relogged', { label: displayLabel(target?.label ?? '') }));
    close();
  }, [accounts, target, isStarted, isFinished, relogin, slotsBefore]);

  useEffect(() => {
    if (!isFinished) return;
    // Gives a new account this long to appear in the list. The cleanup matters because `close`
    // clears any dialog, including one opened after this.
    const timer = setTimeout(close, FINISHED_STAYS_MS); // it ended without any visible change
    return () => clearTimeout(timer);
  }, [isFinished]);

  async function start() {
    setIsBusy(true);
    setStartFailure(null);
    // Set before the wait, so the dialog moves on at once and a cancel in the meantime reaches the
    // core.
    setIsStarted(true);
    const answer = await invokeAccountRequest('hvchat:addAccountStart', relogin === null ? null : { relogin });
    setIsBusy(false);
    // Bridges the gap until the store reports the flow: the code from the answer can be shown
    // straight away.
    if (answer.ok) setAnswered(answer.value);
    else setStartFailure(answer);
  }

  // Closes without waiting for the core. Before anything was started there is nothing to call off,
  // and the dialog just closes.
  function cancel() {
    // Also when the core has been asked to start, but has not told of it yet.
    if (isStarted || useHvChatShellStore.getState().accounts?.adding) {
      getBridge()
        .invoke('hvchat:addAccountCancel')
        .catch(() => {}); // the flow ends by itself when its code expires
    }
    close();
  }

  const facts: AddFacts = { flow, isStarted, isFinished, startFailure, answered };
  return { facts, target, isBusy, start, cancel };
}
