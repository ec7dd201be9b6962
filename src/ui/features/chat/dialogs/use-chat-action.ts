// Runs what a dialog was opened for: it closes on success, and shows a failure.
import { useState } from 'react';
import type { HvChatFailure, HvChatResult } from '../../../../shared/chat/chat-result';
import { useStillCurrent } from '../store/account-slot';
import { openChatDialog } from '../store/notices';

/**
 * Gives the dialogs one way to close and one way to follow a request. Closing means clearing the
 * descriptor in the store; run does that by default when the request succeeds, and otherwise keeps
 * the failure for the dialog to show.
 */
export const closeDialog = () => openChatDialog(null);

export function useChatAction() {
  const isStillCurrent = useStillCurrent();
  const [isBusy, setIsBusy] = useState(false);
  const [failure, setFailure] = useState<HvChatFailure | null>(null);

  // Takes a promise that is already under way, so isBusy can disable a button but cannot hold back
  // the call itself.
  async function run(request: Promise<HvChatResult<unknown>>, onDone: () => void = closeDialog) {
    setIsBusy(true);
    setFailure(null);
    const answer = await request;
    setIsBusy(false);
    // An answer that comes after a change of account must neither close the dialog open by then
    // nor put a failure into it.
    if (!isStillCurrent()) return;
    if (answer.ok) onDone();
    else setFailure(answer);
  }

  return { isBusy, failure, setFailure, run };
}
