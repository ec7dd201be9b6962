// The safety number shared with a person, kept fresh while it is on the screen.
import { useCallback, useEffect, useRef, useState } from 'react';
import type { HvChatFailure } from '../../../../shared/chat/chat-result';
import type { EngineResult } from '../../../../shared/chat/engine-protocol';
import { useSlotInvoke, useStillCurrent } from '../store/account-slot';
import { useHvChatClientStore } from '../store/chat-store';

/**
 * Reads a person's safety number and reads it again when the key changes. There is a single path,
 * load: one effect runs it on mount, another when the store announces a fingerprint other than the
 * one shown, and the dialogs run it through reload. The fingerprint last read is remembered in
 * shownFp, which tells a first reading from a changed one. Once set, changed stays set until the
 * dialog is mounted anew.
 */
export type SafetyInfo = EngineResult<'safety.read'>;

/** The person's key changed between what was shown and what was asked for. */
export const isIdentityMismatch = ({ error, detail }: HvChatFailure) =>
  error === 'identity_mismatch' || (error === 'forbidden' && detail === 'identity_mismatch');

export function useSafetyInfo(accountId: string) {
  const invoke = useSlotInvoke();
  const isStillCurrent = useStillCurrent();
  const announced = useHvChatClientStore((state) => state.identityFp[accountId]);
  const [info, setInfo] = useState<SafetyInfo | null>(null);
  const [failure, setFailure] = useState<HvChatFailure | null>(null);
  const [changed, setChanged] = useState(false);
  // A ref and not state, because load must see the newest value without depending on it. As a
  // dependency it would make load a new function after a reading, and the mount effect would run
  // again.
  const shownFp = useRef<string | null>(null);

  const load = useCallback(
    async (isChange: boolean) => {
      const answer = await invoke('readSafety', accountId);
      if (!isStillCurrent()) return;
      if (!answer.ok) {
        // The info is left alone, so a number read earlier stays visible beside the failure.
        setFailure(answer);
        return;
      }
      // On the first reading shownFp is null, which is no change. If 'A' was shown and a later
      // reading gives 'B', the warning appears even when the caller did not ask for it.
      const isOther = shownFp.current !== null && shownFp.current !== answer.value.aik_fp;
      if (isChange || isOther) setChanged(true);
      shownFp.current = answer.value.aik_fp;
      setFailure(null);
      setInfo(answer.value);
    },
    [invoke, isStillCurrent, accountId],
  );

  useEffect(() => void load(false), [load]);
  useEffect(() => {
    // Before the first answer there is nothing to compare with. An announcement equal to the shown
    // fingerprint needs no reading.
    if (announced && shownFp.current !== null && announced !== shownFp.current) void load(true);
  }, [announced, load]);

  return { info, failure, changed, reload: () => load(true), setInfo, setFailure };
}
