// Which account the screens and dialogs below act for.
import { createContext, useCallback, useContext, useEffect, useRef, useState } from 'react';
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

/** For after an `await`: whether this component is still there. Its dialog may have made room for another one. */
export function useIsShown() {
  const isShown = useRef(true);
  useEffect(() => {
    isShown.current = true;
    return () => {
      isShown.current = false;
    };
  }, []);
  return useCallback(() => isShown.current, []);
}

/** Whether it also still belongs to what the chat shows: the same account, not locked since. */
export function useStillCurrent() {
  const isShown = useIsShown();
  const [token] = useState(currentToken);
  return useCallback(() => isShown() && isStillCurrent(token), [isShown, token]);
}
