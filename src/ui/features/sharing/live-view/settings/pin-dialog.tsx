// Sets, changes or resets the PIN of live view.

import { KeyRound, ShieldCheck } from 'lucide-react';
import { Button } from '../../../../kit/controls/button';
import { Spinner } from '../../../../kit/controls/spinner';
import { DialogBody, DialogFooter } from '../../../../kit/dialogs/dialog';
import { MarkedHeader } from '../../../../kit/dialogs/marked-header';
import { ModalDialog } from '../../../../kit/dialogs/modal-dialog';
import { useTranslator } from '../../../../texts/ui-translator';
import { PinField } from '../../pin-field';
import { useLiveViewTranslator } from '../live-view-translator';
import { lockMethodWord } from './lock-method';
import { type PinMode, usePinForm } from './use-pin-form';

/**
 * Draws the PIN dialog in its three modes, which share one form and differ in texts and fields.
 * The state, the checks and the request live in usePinForm; the form here binds its fields and
 * places its messages. Submitting runs the hook's submit, which calls onClose after success, while
 * a failure leaves the dialog open with a message. The texts are keyed by mode, so a new PinMode
 * needs an entry here too.
 */
const TEXTS = {
  enable: { title: 'pin.setTitle', body: 'pin.setBody', submit: 'pin.submitEnable' },
  change: { title: 'pin.changeTitle', body: 'pin.changeBody', submit: 'pin.submitChange' },
  reset: { title: 'pin.resetTitle', body: 'pin.resetBody', submit: 'pin.submitReset' },
} as const;

type PinFormProps = { mode: PinMode; onClose: () => void };

/**
 * Splits isOpen off for the dialog and hands the rest to the form. Cancel, closing the dialog and
 * a successful submit all end in the same onClose.
 */
export const LiveViewPinDialog = ({ isOpen, ...form }: PinFormProps & { isOpen: boolean }) => (
  <ModalDialog open={isOpen} onOpenChange={form.onClose} size="sm">
    <LiveViewPinForm {...form} />
  </ModalDialog>
);

function LiveViewPinForm({ mode, onClose }: PinFormProps) {
  const translator = useLiveViewTranslator();
  const { t } = translator;
  const cancelLabel = useTranslator().t('common.cancel');
  // secretMethod can become set after a failed attempt, when the answer asks for the lock secret.
  // The extra field then appears in the open form, beside the values already typed.
  const { fields, set, problem, error, secretMethod, isSubmitting, submit } = usePinForm(mode, onClose);
  // Only 'weak' has a text key that differs from its name: it maps to 'results.pin_weak', while
  // 'mismatch' maps to 'results.mismatch'. A mismatch is shown under the repeated PIN, the other
  // problems under the new one.
  const problemText = problem && t(problem === 'weak' ? 'results.pin_weak' : `results.${problem}`);
  // Builds the props that tie one input to its entry in the hook's fields. The name is both the
  // key to read and the key to write, so the two can't drift apart.
  const field = (name: keyof typeof fields) => ({
    name,
    value: fields[name],
    onChange: (value: string) => set(name, value),
  });
  return (
    <form
      className="flex min-h-0 flex-col"
      onSubmit={(event) => {
        // Without this the browser would submit the form itself and load the page anew. Handling
        // the form's submit event, not a click, lets the Enter key work too.
        event.preventDefault();
        void submit();
      }}
    >
      <MarkedHeader Icon={KeyRound} title={t(TEXTS[mode].title)} description={t(TEXTS[mode].body)} />
      <DialogBody className="flex flex-col gap-3 pt-1">
        {mode === 'change' && <PinField {...field('current')} label={t('pin.current')} isFirst />}
        <PinField
          {...field('next')}
          label={t('pin.new')}
          hint={t('pin.hint')}
          problem={problem === 'mismatch' ? null : problemText}
          isFirst={mode !== 'change'}
        />
        <PinField
          {...field('repeated')}
          label={t('pin.confirm')}
          problem={problem === 'mismatch' ? problemText : null}
        />
        {secretMethod && (
          <PinField
            {...field('secret')}
            label={t(`lockSecret.${secretMethod}`)}
            hint={t('pin.resetLock', { method: lockMethodWord(secretMethod, translator) })}
            isPassword={secretMethod === 'password'}
          />
        )}
        {mode !== 'enable' && (
          <p className="flex gap-2 text-caption text-muted">
            <ShieldCheck aria-hidden className="size-4 shrink-0 text-success" />
            {t('pin.statusBody')}
          </p>
        )}
        {error && (
          <p role="alert" className="text-body-sm text-danger">
            {error}
          </p>
        )}
      </DialogBody>
      <DialogFooter>
        <Button variant="ghost" disabled={isSubmitting} onClick={onClose}>
          {cancelLabel}
        </Button>
        <Button type="submit" variant="primary" disabled={isSubmitting}>
          {isSubmitting && <Spinner />}
          {t(TEXTS[mode].submit)}
        </Button>
      </DialogFooter>
    </form>
  );
}
