// The code that the user compares in the browser.
import { Check, Copy, Link } from 'lucide-react';
import type { HvChatAddLogin } from '../../../../shared/chat/hvchat-state';
import { Button } from '../../../kit/controls/button';
import { useCopyMark } from '../../../kit/controls/use-copy-mark';
import { useHvChatTranslator } from '../../../texts/chat/chat-translator';
import { useNow } from '../../../texts/clocks';
import { formatDuration, secondsUntil } from '../../../texts/time-format';
import { Hint } from '../pieces/form-rows';

/**
 * Draws the code large and gives it a spelled label, so that 'AB12' is read as 'A B 1 2' and not
 * as a word. The panel does not decide when it goes away: the view resolved from the flow does.
 */
export function DeviceCodePanel({ login, isOffline }: { login: HvChatAddLogin; isOffline: boolean }) {
  const { t, lang } = useHvChatTranslator();
  // The remaining time below is worked out from this clock, which is asked for in steps of one
  // second.
  const now = useNow(1_000);
  // One mark serves both buttons. It is compared with the text that was copied, so copying the
  // link takes the check away from the code.
  const [copied, copy] = useCopyMark();
  // The address that already carries the code is the one to copy, and the one written out when the
  // browser did not open.
  const { userCode, verificationUriComplete: address, browserOpened } = login;
  // A time that cannot be worked out counts as 0, and the hint is drawn just above 0, so it is
  // left out then, as it is after expiry.
  const seconds = secondsUntil(login.expiresAt, now) ?? 0;
  return (
    <div className="flex flex-col items-center gap-3 rounded-lg border border-line bg-sunken px-4 py-5 text-center">
      <p className="text-caption text-muted">{t('accounts.codeLabel')}</p>
      <p
        role="img"
        aria-label={`${t('accounts.codeLabel')}: ${[...userCode].join(' ')}`}
        className="selectable font-mono font-semibold text-display tracking-wider"
      >
        {userCode}
      </p>
      <div className="flex flex-wrap justify-center gap-2">
        <Button size="sm" onClick={() => void copy(userCode)}>
          {copied === userCode ? <Check aria-hidden /> : <Copy aria-hidden />}
          {t(copied === userCode ? 'accounts.codeCopied' : 'accounts.copyCode')}
        </Button>
        <Button size="sm" onClick={() => void copy(address)}>
          {copied === address ? <Check aria-hidden /> : <Link aria-hidden />}
          {t(copied === address ? 'accounts.linkCopied' : 'accounts.copyLink')}
        </Button>
      </div>
      <p className="text-body-sm">{t(isOffline ? 'accounts.offline' : 'accounts.waiting')}</p>
      {seconds > 0 && <Hint>{t('accounts.expiresIn', { time: formatDuration(seconds, lang) })}</Hint>}
      {!browserOpened && (
        <div className="text-caption text-muted">
          <p>{t('accounts.browserFailed')}</p>
          <p dir="ltr" className="selectable break-all text-foreground">
            {address}
          </p>
        </div>
      )}
    </div>
  );
}
