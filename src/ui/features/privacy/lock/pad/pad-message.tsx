// The one line below a pad's input: the most important thing that there is to say.
import { TriangleAlert } from 'lucide-react';
import type { LockMethod, LockStatus } from '../../../../../shared/privacy/lock-status';
import { cn } from '../../../../kit/controls/class-names';
import { RunningText } from '../../../../kit/controls/running-text';
import { Spinner } from '../../../../kit/controls/spinner';
import { useNow } from '../../../../texts/clocks';
import { formatDuration, secondsUntil } from '../../../../texts/time-format';
import { type getTranslator, useTranslator } from '../../../../texts/ui-translator';
import type { PadState } from './pin-pad-machine';

type Translator = ReturnType<typeof getTranslator>;

const TONES = { danger: 'text-danger', warning: 'text-warning', muted: 'text-muted', accent: 'text-accent-text' };
/**
 * Quiet messages carry no role, so they are not announced as alerts or status changes.
 */
export type PadMessage = { role?: 'alert' | 'status'; tone: keyof typeof TONES; text: string };

export type PadFacts = {
  pad: PadState;
  method: LockMethod;
  status: LockStatus;
  /**
   * The length at which a PIN is submitted without Enter, or null if none is.
   */
  autoAt: number | null;
  /** The core learns the PIN's length from the next right one. */
  isLearning: boolean;
  isThrottled: boolean;
  biometricMessage: string | null;
};

/**
 * Says as much as the status knows. A password gets one fixed text, a PIN without a known count
 * likewise. Three attempts left and a next pause of 30000 ms give the count together with a time
 * of 30 seconds.
 */
export function wrongSecretText(method: LockMethod, status: LockStatus, { t, tp, lang }: Translator): string {
  const { attemptsBeforePause, nextPauseMs } = status;
  if (method === 'password') return t('lock.wrongPassword');
  if (attemptsBeforePause === undefined) return t('lock.wrongPin');
  // A pause that is missing or 0 leaves just the number of attempts.
  if (!nextPauseMs) return tp('lock.pad.wrongLeftShort', attemptsBeforePause);
  return tp('lock.pad.wrongLeft', attemptsBeforePause, { time: formatDuration(Math.round(nextPauseMs / 1_000), lang) });
}

/**
 * The first case that fits wins, so the order of the checks is the order of importance. Moving one
 * changes what the user is told when several hold.
 */
export function resolvePadMessage(facts: PadFacts, translator: Translator): PadMessage {
  const { pad, method, status, autoAt, isLearning, isThrottled, biometricMessage } = facts;
  const { t } = translator;
  const alert = (text: string): PadMessage => ({ role: 'alert', tone: 'danger', text });
  const warning = (text: string): PadMessage => ({ role: 'status', tone: 'warning', text });
  const quiet = (text: string): PadMessage => ({ tone: 'muted', text });

  // Comes before the phases because a wrong secret can start a pause while the phase still says
  // "wrong".
  if (isThrottled) return warning(t('lock.throttledTitle'));
  if (pad.phase === 'verifying') return quiet(t('lock.unlocking'));
  if (pad.phase === 'success') return { role: 'status', tone: 'accent', text: t('lock.pad.unlocked') };
  // A message that came with the result goes before the text worked out from the status.
  if (pad.phase === 'wrong') return alert(pad.message ?? wrongSecretText(method, status, translator));
  if (pad.phase === 'error') return alert(pad.message ?? t('lock.unlockError'));
  // The first typed digit hides this message; emptying the input brings it back as long as it is
  // still passed in.
  if (biometricMessage !== null && pad.value === '') return alert(biometricMessage);
  if (pad.hint) return warning(t(`lock.pad.${pad.hint}`));
  if (method === 'password') return quiet(t('lock.pad.passwordHint'));
  // With 4 as the known length, a fifth digit brings the warning, since the automatic submit has
  // been passed and Enter is needed.
  if (autoAt !== null && pad.value.length > autoAt) return warning(t('lock.pad.tooLong', { count: autoAt }));
  if (pad.autoPaused) return quiet(t('lock.pad.autoPaused'));
  return quiet(t(isLearning ? 'lock.pad.learn' : 'lock.pad.hint'));
}

/**
 * A component of its own, so the clock runs only while a pause is shown. If no seconds can be
 * worked out it counts as 0.
 */
function ThrottleCountdown({ until }: { until: string }) {
  const { t, lang } = useTranslator();
  const seconds = secondsUntil(until, useNow(1_000)) ?? 0;
  return <RunningText> · {t('lock.throttled', { time: formatDuration(seconds, lang) })}</RunningText>;
}

/**
 * A pause time that is not null adds both the warning icon and the countdown to the text.
 */
export type LockPadMessageProps = { id: string; message: PadMessage; pausedUntil: string | null; isVerifying: boolean };

/**
 * The minimum height keeps the row in place when a short message follows another or the icon goes.
 */
export const LockPadMessage = ({
  id,
  message: { role, tone, text },
  pausedUntil,
  isVerifying,
}: LockPadMessageProps) => (
  <p
    id={id}
    role={role}
    data-testid="pad-message"
    className={cn('flex min-h-8 items-center justify-center gap-1.5 text-balance text-caption', TONES[tone])}
  >
    {pausedUntil !== null && <TriangleAlert aria-hidden className="size-3.5 shrink-0" />}
    {isVerifying && <Spinner className="size-3.5" />}
    <span>
      {text}
      {pausedUntil !== null && <ThrottleCountdown until={pausedUntil} />}
    </span>
  </p>
);
