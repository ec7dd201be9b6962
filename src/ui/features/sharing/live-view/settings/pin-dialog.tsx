// Sets, changes or resets the PIN of live view.

import { KeyRound, ShieldCheck } from 'lucide-react';
import { useId } from 'react';
import { Button } from '../../../../kit/controls/button';
import { cn } from '../../../../kit/controls/class-names';
import { Spinner } from '../../../../kit/controls/spinner';
import { TextInput } from '../../../../kit/controls/text-input';
import { DialogBody, DialogFooter } from '../../../../kit/dialogs/dialog';
import { MarkedHeader } from '../../../../kit/dialogs/marked-header';
import { ModalDialog } from '../../../../kit/dialogs/modal-dialog';
import { useTranslator } from '../../../../texts/ui-translator';
import { useLiveViewTranslator } from '../live-view-translator';
import { lockMethodWord } from './lock-method';
import { type PinMode, pinDigitsOnly, usePinForm } from './use-pin-form';

const TEXTS = {
  enable: { title: 'pin.setTitle', body: 'pin.setBody', submit: 'pin.submitEnable' },
  change: { title: 'pin.changeTitle', body: 'pin.changeBody', submit: 'pin.submitChange' },
  reset: { title: 'pin.resetTitle', body: 'pin.resetBody', submit: 'pin.submitReset' },
} as const;

type PinFormProps = { mode: PinMode; onClose: () => void };

export const LiveViewPinDialog = ({ isOpen, ...form }: PinFormProps & { isOpen: boolean }) => (
  <ModalDialog open={isOpen} onOpenChange={form.onClose} size="sm">
    <LiveViewPinForm {...form} />
  </ModalDialog>
);

function LiveViewPinForm({ mode, onClose }: PinFormProps) {
  const translator = useLiveViewTranslator();
  const { t } = translator;
  const cancelLabel = useTranslator().t('common.cancel');
  const { fields, set, problem, error, secretMethod, isSubmitting, submit } = usePinForm(mode, onClose);
  const problemText = problem && t(problem === 'weak' ? 'results.pin_weak' : `results.${problem}`);
  const field = (name: keyof typeof fields) => ({
    name,
    value: fields[name],
    onChange: (value: string) => set(name, value),
  });
  return (
    <form
      className="flex min-h-0 flex-col"
      onSubmit={(event) => {
        event.preventDefault();
        void submit();
      }}
    >
      <MarkedHeader Icon={KeyRound} title={t(TEXTS[mode].title)} description={t(TEXTS[mode].body)} />
      <DialogBody className="flex flex-col gap-3 pt-1">
        {mode === 'change' && <SecretField {...field('current')} label={t('pin.current')} isFirst />}
        <SecretField
          {...field('next')}
          label={t('pin.new')}
          hint={t('pin.hint')}
          problem={problem === 'mismatch' ? null : problemText}
          isFirst={mode !== 'change'}
        />
        <SecretField
          {...field('repeated')}
          label={t('pin.confirm')}
          problem={problem === 'mismatch' ? problemText : null}
        />
        {secretMethod && (
          <SecretField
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

type SecretFieldProps = {
  name: string;
  label: string;
  value: string;
  onChange: (value: string) => void;
  hint?: string;
  /** Stands in the hint's place. */
  problem?: string | null;
  isFirst?: boolean;
  isPassword?: boolean;
};

function SecretField({ name, label, value, onChange, hint, problem, isFirst, isPassword }: SecretFieldProps) {
  const id = useId();
  const note = problem ?? hint;
  return (
    <div className="flex flex-col gap-1.5">
      <label htmlFor={id} className="font-medium text-body-sm">
        {label}
      </label>
      <TextInput
        id={id}
        name={name}
        type="password"
        autoComplete="off"
        autoFocus={isFirst}
        inputMode={isPassword ? 'text' : 'numeric'}
        maxLength={256}
        value={value}
        aria-invalid={Boolean(problem)}
        aria-describedby={note && `${id}-note`}
        onChange={({ target }) => onChange(isPassword ? target.value : pinDigitsOnly(target.value))}
      />
      {note && (
        <p
          id={`${id}-note`}
          role={problem ? 'alert' : undefined}
          className={cn('text-caption', problem ? 'text-danger' : 'text-muted')}
        >
          {note}
        </p>
      )}
    </div>
  );
}
