// Pairs this computer with an assistant by a code.
import { type FormEvent, useEffect, useId, useLayoutEffect, useRef, useState } from 'react';
import { CODE_LEN } from '../../../../shared/online/hub-contract';
import { Button } from '../../../kit/controls/button';
import { Callout } from '../../../kit/controls/callout';
import { Spinner } from '../../../kit/controls/spinner';
import { TextInput } from '../../../kit/controls/text-input';
import { useRunning } from '../../../kit/controls/use-running';
import { SettingsSection, SettingsSubsectionHead } from '../../../kit/settings-widgets/settings-section';
import { pairHub } from '../../../logic/actions/core-requests';
import { useAppStore } from '../../../state/store/app-store';
import { useTranslator } from '../../../texts/ui-translator';
import { PairingFailure, type PairingFailureProps } from './pairing-failure';
import { normalizePairingInput, type PairingInput } from './pairing-input';

/**
 * Takes a typed or pasted code, cleans it on every change and sends it once it is complete.
 * `PairingCard` gives the steps and any notice of a revoked link, and `PairingForm` holds the
 * code, the failure and the running request. Success goes up through `onPaired` with the device
 * name, while a failure stays in the form and is shown under the field. This limit is for the raw
 * text in the field, and `normalizePairingInput` decides whether the code is complete.
 */
const MAX_RAW_CHARS = 18;

type PairingCardProps = { onPaired: (deviceName: string) => void };

export function PairingCard({ onPaired }: PairingCardProps) {
  const { t } = useTranslator();
  // A revoked link adds a notice above the form, and the form stays usable for pairing again.
  const isRevoked = useAppStore(({ hub }) => hub.connection === 'revoked');
  return (
    <div className="flex flex-col gap-3">
      {isRevoked && <Callout tone="danger">{t('hub.long.revoked')}</Callout>}
      <SettingsSection>
        <div className="p-4">
          <SettingsSubsectionHead
            title={t('settings.ai.pairTitle')}
            description={t('settings.ai.pairBody')}
            info={t('settings.ai.pairInfo')}
          />
          <ol className="mt-3 mb-4 flex flex-col gap-2 text-body-sm text-muted">
            {([1, 2, 3] as const).map((step) => (
              <li key={step} className="flex gap-2.5">
                <span
                  aria-hidden
                  className="flex size-5 shrink-0 items-center justify-center rounded-full bg-accent-soft font-semibold text-accent-text text-micro"
                >
                  {step}
                </span>
                {t(`settings.ai.pairStep${step}`)}
              </li>
            ))}
          </ol>
          <PairingForm onPaired={onPaired} />
        </div>
      </SettingsSection>
    </div>
  );
}

function PairingForm({ onPaired }: PairingCardProps) {
  const { t } = useTranslator();
  // Cleaning an empty text gives the state its full shape from the start, so no reader has to deal
  // with a missing code.
  const [code, setCode] = useState(() => normalizePairingInput(''));
  const [failure, setFailure] = useState<PairingFailureProps | null>(null);
  const [running, run] = useRunning<'pair'>();
  const field = useRef<HTMLInputElement>(null);
  const noteId = useId();

  // Writing the cleaned text has moved the caret to its end.
  useLayoutEffect(() => {
    // The layout effect runs before the browser paints, so the caret is not seen jumping. Without
    // focus on the field, its selection is left alone.
    if (document.activeElement === field.current) field.current?.setSelectionRange(code.caret, code.caret);
  }, [code]);
  useEffect(() => {
    // The field is disabled during the request and cannot take focus then. So this waits until
    // there is a failure and nothing is running any more, in whichever order the two arrive.
    if (failure && !running) field.current?.focus();
  }, [failure, running]);

  // An edit drops the old failure, since that was about the previous code. It also makes room for
  // the hint on rejected characters, which is hidden while a failure is shown.
  function change(next: PairingInput) {
    setCode(next);
    setFailure(null);
  }

  async function submit(event: FormEvent) {
    // Keeps the browser from submitting the form itself and loading the page anew.
    event.preventDefault();
    // Repeats the condition of the button, so that a submit by another route cannot send a partial
    // code or a second request.
    if (!code.complete || running) return;
    // Takes the old message away during the new try. If the same error comes back, it is a change
    // again and the field gets the focus once more.
    setFailure(null);
    const result = await run('pair', () => pairHub(code.value));
    // The code is not cleared here, because the consent screen takes the place of the whole form.
    if (result.ok) onPaired(result.device.name);
    else setFailure({ code: result.error, message: result.message });
  }

  // The field is marked invalid for every failure but `secure_storage`, which is not held against
  // the typed code. The bar under it grows with the cleaned text: at half of `CODE_LEN` it is
  // scaled to 0.5. The note element stays in place even when empty, so that screen readers already
  // watch it when a message arrives.
  return (
    <form onSubmit={submit}>
      <div className="flex flex-wrap gap-2">
        <div className="relative min-w-56 flex-1">
          <TextInput
            ref={field}
            aria-label={t('settings.ai.codeLabel')}
            aria-describedby={noteId}
            aria-invalid={failure !== null && failure.code !== 'secure_storage'}
            placeholder={t('settings.ai.codePlaceholder')}
            autoComplete="one-time-code"
            autoCapitalize="characters"
            autoCorrect="off"
            maxLength={MAX_RAW_CHARS}
            disabled={running !== null}
            value={code.value}
            onChange={({ target }) => change(normalizePairingInput(target.value, target.selectionStart ?? undefined))}
            className="h-12 text-center font-mono font-semibold text-[20px] tracking-[0.2em]"
          />
          <span
            aria-hidden
            className="pointer-events-none absolute inset-x-3 bottom-1 h-0.5 origin-left rounded-full bg-accent transition-transform duration-150"
            style={{ transform: `scaleX(${code.normalized.length / CODE_LEN})` }}
          />
        </div>
        <Button
          type="submit"
          variant="primary"
          size="lg"
          className="h-12"
          disabled={!code.complete || running !== null}
        >
          {running && <Spinner />}
          {t(running ? 'settings.ai.connecting' : 'settings.ai.connect')}
        </Button>
      </div>
      <div id={noteId} aria-live="polite" className="*:mt-3">
        {failure && <PairingFailure {...failure} />}
        {!failure && code.rejected && <p className="text-caption text-warning">{t('settings.ai.codeRejected')}</p>}
      </div>
    </form>
  );
}
