// Opens an account's security page in the browser. For an added account it says as whom to sign in there.
import { type ReactNode, useId, useState } from 'react';
import { useHvChatTranslator } from '../../../texts/chat/chat-translator';
import { useAccountSlot } from '../store/account-slot';
import { chatErrorText } from '../store/error-text';
import { openAccountSecurity } from '../store/requests';
import { accountDisplayText, useAccountEntry } from './account-marks';
import { LabelInText } from './checked-name';
import { Hint } from './form-rows';

/**
 * Opens the security page for an account and hands the caller ready-made parts to place around its
 * own button, as SecurityPageButton does. The last answer is kept as state, and note turns it into
 * a message on each render.
 */
type SecurityAnswer = Awaited<ReturnType<typeof openAccountSecurity>>;
export type SecurityHint = {
  open: () => Promise<void>;
  busy: boolean;
  hint: ReactNode;
  /** For the button that opens the page. */
  describedBy: string | undefined;
  /**
   * Null before the first attempt, while one runs and after a handoff.
   */
  note: ReactNode;
};

export function useSecurityHint({ slot, email = false }: { slot?: string | null; email?: boolean } = {}): SecurityHint {
  const translator = useHvChatTranslator();
  const { t } = translator;
  const own = useAccountSlot();
  // Only an omitted slot falls back to the surrounding one. Null is a choice of its own and is
  // passed on, which is why this is not written with "??".
  const chosen = slot === undefined ? own : slot;
  const account = useAccountEntry(chosen);
  const id = useId();
  const [busy, setBusy] = useState(false);
  const [result, setResult] = useState<SecurityAnswer | null>(null);
  const isExtra = account?.role === 'extra';

  function note() {
    if (!result || (result.ok && result.mode === 'handoff')) return null;
    if (result.ok) {
      return (
        <p role="status" className="text-caption text-muted">
          {t('accounts.securityPlain')}
        </p>
      );
    }
    return (
      <p role="alert" className="text-caption text-danger">
        {result.error === 'unavailable' ? t('accounts.err.unavailable') : chatErrorText(translator, result)}
      </p>
    );
  }

  return {
    async open() {
      setBusy(true);
      // Takes the old note away first, so that an earlier failure does not stand beside a running
      // attempt.
      setResult(null);
      setResult(await openAccountSecurity(chosen));
      setBusy(false);
    },
    busy,
    hint: isExtra && (
      <Hint id={id}>
        <LabelInText
          text={(label) => t('accounts.signInAs', { account: label })}
          label={accountDisplayText(account, email)}
        />
      </Hint>
    ),
    describedBy: isExtra ? id : undefined,
    note: note(),
  };
}
