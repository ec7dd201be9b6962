// Asks for the app lock's secret before the privacy screen is left.
import { LockKeyhole } from 'lucide-react';
import { DialogDescription, DialogTitle } from '../../../kit/dialogs/dialog';
import { ModalDialog } from '../../../kit/dialogs/modal-dialog';
import { useAppStore } from '../../../state/store/app-store';
import type { BiometricOutcome } from '../lock/pad/surface-options';
import { type UnlockResult, unlockResult } from '../lock/pad/unlock-result';
import { UnlockSurface } from '../lock/pad/unlock-surface';
import { cancelPrivacyScreenExit, exitPrivacyScreen, usePrivacyScreenStore } from './privacy-screen-store';
import { usePrivacyScreenTranslator } from './privacy-screen-translator';

/**
 * The dialog is open as long as the store's `exitPrompt` is set. Neither handler below closes it;
 * they only turn the answer of `exitPrivacyScreen` into the form that `UnlockSurface` expects.
 */
export function ExitPromptDialog() {
  const { t } = usePrivacyScreenTranslator();
  const isOpen = usePrivacyScreenStore((state) => state.exitPrompt);
  // Chooses the texts and the kind of input. A lock without a method is treated as a PIN.
  const method = useAppStore(({ lock }) => lock.method ?? 'pin');
  // When this is empty it is handed on as it is, so the surface gets no biometric option and `run`
  // is not passed.
  const biometric = useAppStore(({ lock }) => lock.biometric);

  async function submit(secret: string): Promise<UnlockResult> {
    // 'pin' stands for any typed secret here, a password included; the lock's own `method` is not
    // sent.
    const result = await exitPrivacyScreen({ method: 'pin', secret });
    if (result.ok) return unlockResult.ok;
    if (result.reason === 'throttled') return unlockResult.throttled(result.retryAt);
    // Must come after the check for 'throttled' and before the last return: what is left then is
    // 'wrong', whose `retryAt` goes to the surface. Any other reason gets the general message.
    if (result.reason !== 'wrong') return unlockResult.error(t('exitPrompt.error'));
    // Only a password brings its own text; for a PIN null is passed.
    return unlockResult.wrong(result.retryAt, method === 'password' ? t('exitPrompt.wrongPassword') : null);
  }

  // Starts from the general message and replaces it for the two reasons that have their own. Every
  // failure is reported as declined, whatever the reason.
  async function run(): Promise<BiometricOutcome> {
    const result = await exitPrivacyScreen({ method: 'biometric' });
    if (result.ok) return { ok: true };
    let message = t('exitPrompt.error');
    if (result.reason === 'biometric_failed') message = t('exitPrompt.biometricFailed');
    if (result.reason === 'biometric_unavailable') message = t('exitPrompt.biometricUnavailable');
    return { ok: false, message, declined: true };
  }

  return (
    <ModalDialog
      open={isOpen}
      onOpenChange={cancelPrivacyScreenExit}
      closeLabel={t('exitPrompt.cancel')}
      className="w-[380px]"
      testId="privacy-exit-prompt"
    >
      <div className="flex flex-col items-center overflow-y-auto overflow-x-hidden px-4 pt-7 pb-5 text-center">
        <span className="mb-3 flex size-10 shrink-0 items-center justify-center rounded-lg border border-line bg-raised">
          <LockKeyhole aria-hidden className="size-5 text-muted" />
        </span>
        <DialogTitle>{t('exitPrompt.title')}</DialogTitle>
        <DialogDescription className="mb-3">
          {t(method === 'pin' ? 'exitPrompt.body' : 'exitPrompt.bodyPassword')}
        </DialogDescription>
        <UnlockSurface
          layer="dialog"
          frame="inline"
          method={method}
          onSubmit={submit}
          biometric={biometric && { kind: biometric.kind, run, auto: 'never', episode: 'ps-exit' }}
        />
      </div>
    </ModalDialog>
  );
}
