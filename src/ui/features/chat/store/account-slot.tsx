// Which account the screens and dialogs below act for.
import { createContext, useCallback, useContext, useState } from 'react';
import { currentToken, isStillCurrent } from './generation';
import { type ChatOperation, invokeForSlot, type OperationArguments } from './requests';

export const AccountSlotContext = createContext<string | null>(null);

export const useAccountSlot = () => useContext(AccountSlotContext);

/** Sends requests for that account; the same function as long as the account is the same. */
export function useSlotInvoke() {
  const slot = useAccountSlot();
  return useCallback(
    <Operation extends ChatOperation>(operation: Operation, ...args: OperationArguments<Operation>) =>
      invokeForSlot(slot, operation, ...args),
    [slot],
  );
}

/** For after an `await`: whether the chat still shows what it showed when this component appeared. */
export function useStillCurrent() {
  const [isCurrent] = useState(() => {
    const token = currentToken();
    return () => isStillCurrent(token);
  });
  return isCurrent;
}
