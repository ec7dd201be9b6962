// Speaks the chat's announcements, and tells of a switch to another account.
import { useEffect, useRef } from 'react';
import { displayLabel } from '../../../../shared/chat/label-check';
import { selectHvChatAccounts, useHvChatShellStore } from '../../../state/chat/hv-chat-shell-store';
import { useAppStore } from '../../../state/store/app-store';
import { isAppLocked } from '../../../state/store/selectors';
import { getHvChatTranslator } from '../../../texts/chat/chat-translator';
import { usePrivacyScreenStore } from '../../privacy/privacy-screen/privacy-screen-store';
import { spokenRiskSuffix } from '../pieces/checked-name';
import { announceHvChat, useHvChatAnnounceStore } from '../signals/announcer';

/**
 * Reads the account and the language at the moment of speaking, so the effect that calls it need
 * not depend on either. A slot that is no longer listed is passed over in silence.
 */
function announceAccount(slot: string) {
  const account = selectHvChatAccounts(useHvChatShellStore.getState()).find((entry) => entry.slot === slot);
  if (!account) return;
  const translator = getHvChatTranslator();
  const { t, lang } = translator;
  const role = t(`accounts.role.${account.role}`).toLocaleLowerCase(lang);
  const text = t('accounts.switched', { label: displayLabel(account.label), role });
  announceHvChat(text + spokenRiskSuffix(translator, account.label));
}

export function SwitchAnnouncer() {
  // Null while there are fewer than two accounts. Adding a second one is thus a change from null,
  // which is not announced as a switch.
  const active = useHvChatShellStore((state) => (selectHvChatAccounts(state).length > 1 ? state.active : null));
  const isLocked = useAppStore(isAppLocked);
  const isPrivate = usePrivacyScreenStore(({ status }) => status?.active === true);
  const isHidden = isLocked || isPrivate;
  // `seq` is also the key of the spoken paragraph, so the same text said twice makes a new
  // element.
  const { text, seq } = useHvChatAnnounceStore();
  const last = useRef(active);
  const silencedSeq = useRef(0);
  // Set during the render, so the comparison below already sees it. If 4 was the latest while
  // hidden, 4 stays silent afterwards and 5 is spoken.
  if (isHidden) silencedSeq.current = seq; // what was said before must not come back

  useEffect(() => {
    const before = last.current;
    // Kept up to date while hidden, too, or a switch made behind the lock would be announced on
    // return.
    last.current = active;
    if (before !== null && active !== null && before !== active && !isHidden) announceAccount(active);
  }, [active, isHidden]);

  return (
    <div aria-live="polite" aria-atomic className="sr-only">
      {seq > silencedSeq.current && <p key={seq}>{text}</p>}
    </div>
  );
}
