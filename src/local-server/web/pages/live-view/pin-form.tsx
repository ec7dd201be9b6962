// Before the picture: the session code to compare, and the PIN. The PIN goes to the computer, never to the server.
import { useState } from 'react';
import { LIVE_VIEW_PIN_PATTERN } from '../../../../shared/sharing/live-view-values';
import { Button } from '../../../../ui/kit/controls/button';
import { Callout } from '../../../../ui/kit/controls/callout';
import { Spinner } from '../../../../ui/kit/controls/spinner';
import { Field } from '../parts/form';
import { formatTime, texts } from '../texts/texts';
import { spacedCode } from './session/viewer-state';
import type { SessionProps } from './viewer';

export function PinForm({ session, state: { pin, code, lockedUntil, worksThere } }: SessionProps) {
  const [typed, setTyped] = useState('');
  const words = texts.liveView;
  const maySend = LIVE_VIEW_PIN_PATTERN.test(typed) && !pin?.isChecking;

  return (
    <div className="absolute inset-0 grid place-items-center overflow-auto bg-surface p-5">
      {pin && code ? (
        <form
          className="flex w-full max-w-sm flex-col gap-3.5"
          onSubmit={(event) => {
            event.preventDefault();
            if (!maySend) return;
            session.givePin(typed);
            setTyped('');
            event.currentTarget.querySelector('input')?.focus(); // for the next try
          }}
        >
          <div className="grid grid-cols-2 gap-5">
            <div className="flex flex-col gap-1.5">
              <span className="font-medium">{words.code}</span>
              <output aria-label={words.code} className="font-mono font-semibold text-headline tracking-wider">
                {spacedCode(code)}
              </output>
            </div>
            <Field
              label={words.pin}
              type="password"
              inputMode="numeric"
              autoComplete="one-time-code" // a browser would offer to keep a password, whatever else we say
              autoFocus
              maxLength={12}
              value={typed}
              onChange={({ target }) => setTyped(target.value.replace(/\D/g, ''))}
            />
          </div>
          <p className="text-muted">{words.compare}</p>
          {worksThere && <Callout title={words.worksThere(worksThere)}>{words.takesOver}</Callout>}
          {lockedUntil && <Callout live tone="danger" title={words.lockedUntil(formatTime(lockedUntil))} />}
          {pin.wasWrong && !pin.isChecking && <Callout live tone="danger" title={words.wrongPin(pin.attemptsLeft)} />}
          <Button type="submit" variant="primary" aria-disabled={!maySend}>
            {pin.isChecking && <Spinner />}
            {words.open}
          </Button>
        </form>
      ) : (
        <p role="status" className="flex items-center gap-2 text-muted">
          <Spinner />
          {words.connecting}
        </p>
      )}
    </div>
  );
}
