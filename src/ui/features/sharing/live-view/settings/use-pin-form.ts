// The fields of the PIN dialog, what is wrong with them, and the request that they make.

import { useState } from 'react';
import { liveViewPinProblem } from '../../../../../shared/sharing/live-view-pin-rule';
import { useRunning } from '../../../../kit/controls/use-running';
import { toast } from '../../../../logic/toasts/toast-queue';
import { changeLiveViewPin, resetLiveViewPin, setLiveViewEnabled } from '../live-view-actions';
import { useLiveViewTranslator } from '../live-view-translator';
import { liveViewPinResultText } from '../result-texts';
import { useLockMethod } from './lock-method';

/**
 * Holds the state of the PIN form and turns a submit into the request that fits the mode. A submit
 * clears old messages, checks the fields locally, and sends if nothing is wrong. Success empties
 * the fields and calls onDone; a failure keeps the form and adjusts it to the reason given. A
 * problem belongs to the new PIN and its repetition, while an error is a text for the whole form.
 */
export type PinMode = 'enable' | 'change' | 'reset';
type PinProblem = 'format' | 'weak' | 'mismatch';

const EMPTY = { current: '', next: '', repeated: '', secret: '' };

/**
 * The rule for the PIN comes first, so a weak PIN with a different repetition is reported as
 * 'weak', not as 'mismatch'.
 */
const checkLiveViewPin = (pin: string, repeated: string) =>
  liveViewPinProblem(pin) ?? (pin === repeated ? null : 'mismatch');

export function usePinForm(mode: PinMode, onDone: () => void) {
  const translator = useLiveViewTranslator();
  const { t } = translator;
  const lockMethod = useLockMethod();
  const [fields, setFields] = useState(EMPTY);
  const [problem, setProblem] = useState<PinProblem | null>(null);
  const [error, setError] = useState<string | null>(null);
  // A reset asks for the lock secret from the start. The other modes ask once a request was
  // refused for lack of it.
  const [isSecretAsked, setSecretAsked] = useState(mode === 'reset');
  const [running, run] = useRunning<'submit'>();
  // Null also when no lock method is known, and then no secret is asked for, checked or sent.
  const secretMethod = isSecretAsked ? lockMethod : null;

  function set(name: keyof typeof EMPTY, value: string) {
    setFields((before) => ({ ...before, [name]: value }));
    // The problem was about these two fields, so editing either makes it stale. The other fields
    // leave it alone.
    if (name === 'next' || name === 'repeated') setProblem(null);
  }

  function send() {
    const lockSecret = secretMethod ? fields.secret : undefined;
    if (mode === 'change') return changeLiveViewPin(fields.current, fields.next);
    if (mode === 'reset') return resetLiveViewPin(fields.next, lockSecret);
    // The key is left out altogether when there is no secret, instead of being sent as undefined.
    return setLiveViewEnabled(true, { pin: fields.next, ...(lockSecret && { lockSecret }) });
  }

  async function submit() {
    if (running) return;
    setError(null);
    setProblem(null);
    // Only a malformed current PIN is stopped here. A weak one passes, so that it can still be
    // replaced.
    if (mode === 'change' && liveViewPinProblem(fields.current) === 'format') return setError(t('results.format'));
    const found = checkLiveViewPin(fields.next, fields.repeated);
    if (found) return setProblem(found);
    if (secretMethod && fields.secret === '') return setError(t('results.lock_secret_required'));

    const result = await run('submit', send);
    if (result.ok) {
      setFields(EMPTY);
      toast.success(t(mode === 'enable' ? 'master.enabled' : 'pin.saved'));
      return onDone();
    }
    // Reveals the secret field, and the next submit then requires it. The two cases below empty
    // just the refused entry, so the new PIN need not be typed again.
    if (result.reason === 'lock_secret_required') setSecretAsked(true);
    if (result.reason === 'lock_secret_wrong') set('secret', '');
    if (result.reason === 'pin_wrong') set('current', '');
    if (result.reason === 'pin_weak') setProblem('weak');
    setError(liveViewPinResultText(result, translator));
  }

  return { fields, set, problem, error, secretMethod, isSubmitting: running !== null, submit };
}
