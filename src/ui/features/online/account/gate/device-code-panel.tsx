// The gate while the user compares a code with the one in the browser.
import { Check, Copy, ExternalLink, WifiOff } from 'lucide-react';
import { useEffect, useRef } from 'react';
import type { DeviceLogin } from '../../../../../shared/online/account-state';
import { Button } from '../../../../kit/controls/button';
import { Spinner } from '../../../../kit/controls/spinner';
import { useCopyMark } from '../../../../kit/controls/use-copy-mark';
import { useRunning } from '../../../../kit/controls/use-running';
import { useNow } from '../../../../texts/clocks';
import { formatDuration, secondsUntil } from '../../../../texts/time-format';
import { useAccountTranslator } from '../../../../texts/ui-translator';
import { cancelAccountLogin, startAccountLogin } from '../account-actions';

/**
 * Shows the code of a running sign-in, how long it still holds, and ways to copy it, ask for a new
 * start or cancel. All it shows of the sign-in comes from the login prop, and the buttons just
 * send requests, so the panel changes or goes away when the core's state does. The link is written
 * out only when the browser could not be opened. Being offline changes the status line but leaves
 * the code and the buttons in place.
 */
export type DeviceCodePanelProps = { login: DeviceLogin; isOffline: boolean };

export function DeviceCodePanel({ login, isOffline }: DeviceCodePanelProps) {
  const { t } = useAccountTranslator();
  // Blocks a second restart while one is pending. Cancel is not tied to it and stays usable.
  const [running, run] = useRunning<'reopen'>();
  // Holds the copied text itself, so one mark serves both copy buttons: each compares it with its
  // own text.
  const [copied, copy] = useCopyMark();
  const { userCode, verificationUriComplete } = login;
  // For display only: BCDF-GHJK becomes BCDF and GHJK with a dash drawn by CSS between them.
  // Copying and the spoken label use the whole code. A code without a hyphen leaves the second
  // half empty.
  const [firstHalf, secondHalf] = userCode.split('-');

  // The button that had the focus is gone; a screen reader should say the code next.
  const code = useRef<HTMLDivElement>(null);
  // The empty list runs this once, on mounting; later renders must not pull the focus away from a
  // button. The div can take the focus because of its tabIndex of -1, which also keeps it out of
  // the Tab order.
  useEffect(() => code.current?.focus(), []);

  const copyButton = (text: string, label: string, copiedLabel: string) => (
    <Button size="sm" onClick={() => void copy(text)}>
      {copied === text ? <Check aria-hidden className="text-success" /> : <Copy aria-hidden />}
      {copied === text ? copiedLabel : label}
    </Button>
  );

  // The label spells the code with spaces, as in "B C D F - G H J K", so that it is read by
  // character and not as a word. The visible caption is hidden from screen readers because the
  // label already contains it.
  return (
    <>
      <div className="flex flex-col items-center gap-2 rounded-lg border border-line bg-surface px-4 py-4 shadow-low">
        <p aria-hidden className="font-medium text-caption text-muted">
          {t('gate.codeLabel')}
        </p>
        <div
          ref={code}
          role="img"
          tabIndex={-1}
          aria-label={`${t('gate.codeLabel')}: ${[...userCode].join(' ')}`}
          data-testid="user-code"
          className="selectable font-mono font-semibold text-[32px] leading-tight tracking-[0.12em] outline-none!"
        >
          {firstHalf}
          <span className="mx-1.5 text-subtle before:content-['–']" />
          {secondHalf}
        </div>
        {copyButton(userCode, t('gate.copyCode'), t('gate.codeCopied'))}
      </div>
      <div className="text-center">
        <p role="status" className="flex items-center justify-center gap-2 text-body-sm text-muted">
          {isOffline ? <WifiOff aria-hidden className="size-4 text-warning" /> : <Spinner />}
          {isOffline ? <span className="text-warning">{t('gate.offlineWhilePolling')}</span> : t('gate.waiting')}
        </p>
        <TimeLeft until={login.expiresAt} />
      </div>
      {!login.browserOpened && (
        <div className="flex flex-col items-start gap-2 rounded-lg border border-line bg-hover px-3.5 py-3 text-caption">
          <p className="text-muted">{t('gate.browserFailed')}</p>
          <p className="selectable wrap-anywhere font-mono">{verificationUriComplete}</p>
          {copyButton(verificationUriComplete, t('gate.copyLink'), t('gate.linkCopied'))}
        </div>
      )}
      <div className="flex justify-center gap-2">
        <Button disabled={running !== null} onClick={() => void run('reopen', startAccountLogin)}>
          {running ? <Spinner /> : <ExternalLink aria-hidden />}
          {t('gate.reopen')}
        </Button>
        <Button variant="ghost" onClick={() => void cancelAccountLogin()}>
          {t('gate.cancel')}
        </Button>
      </div>
    </>
  );
}

/** Outside the status line, or a screen reader would say every second. */
function TimeLeft({ until }: { until: string }) {
  const { t, lang } = useAccountTranslator();
  // The clock is read in this small component, so a tick renders this line again and not the whole
  // panel.
  const seconds = secondsUntil(until, useNow(1_000));
  // At zero the line disappears; the panel itself waits for the core to end the sign-in.
  if (!seconds) return null;
  return (
    <p className="mt-0.5 text-caption text-subtle tabular-nums">
      {t('gate.expiresIn', { time: formatDuration(seconds, lang) })}
    </p>
  );
}
