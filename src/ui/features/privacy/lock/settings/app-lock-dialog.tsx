// Sets, changes or removes the lock's secret.
import { ShieldCheck, ShieldOff } from 'lucide-react';
import { type FormEvent, useState } from 'react';
import type { LockMethod } from '../../../../../shared/privacy/lock-status';
import { Button } from '../../../../kit/controls/button';
import { Callout } from '../../../../kit/controls/callout';
import { RadioCards } from '../../../../kit/controls/radio-cards';
import { RunningText } from '../../../../kit/controls/running-text';
import { Spinner } from '../../../../kit/controls/spinner';
import { useRunning } from '../../../../kit/controls/use-running';
import { DialogBody, DialogDescription, DialogFooter, DialogHeader, DialogTitle } from '../../../../kit/dialogs/dialog';
import { ModalDialog } from '../../../../kit/dialogs/modal-dialog';
import { useLastKnown } from '../../../../kit/dialogs/use-last-known';
import { PasswordStrength } from '../../../../kit/settings-widgets/password-strength';
import { toast } from '../../../../logic/toasts/toast-queue';
import { getBridge } from '../../../../state/bridge/bridge';
import { cleanErrorText } from '../../../../state/bridge/error-text';
import { useAppStore } from '../../../../state/store/app-store';
import { useNow } from '../../../../texts/clocks';
import { formatCountdown } from '../../../../texts/time-format';
import { useTranslator } from '../../../../texts/ui-translator';
import { useThrottleActive } from '../pad/use-throttle-active';
import { SecretField } from './secret-field';
import { resolveFormErrors, type SecretForm } from './secret-form';

export type LockDialogMode = 'setup' | 'change' | 'disable';
/** What the core has refused, by the field that it concerns. */
type Refusals = { current?: string; secret?: string; form?: string };

const TEXTS = {
  setup: { submit: 'enable', done: 'enabled' },
  change: { submit: 'save', done: 'changed' },
  disable: { submit: 'disableConfirm', done: 'disabled' },
} as const;
const WORDS = { pin: 'Pin', password: 'Password' } as const;

function send(mode: LockDialogMode, { method, current, secret }: SecretForm) {
  if (mode === 'disable') return getBridge().invoke('lock:disable', current);
  return getBridge().invoke('lock:configure', { method, secret, ...(mode === 'change' && { currentSecret: current }) });
}

function PauseCallout({ until }: { until: string | null }) {
  const { t, lang } = useTranslator();
  return (
    <Callout tone="danger" live>
      <RunningText>
        {t('privacy.lock.dialog.errors.throttled', { time: formatCountdown(until, useNow(1_000), lang) })}
      </RunningText>
    </Callout>
  );
}

function MethodChoice({ value, onChange }: { value: LockMethod; onChange: (method: LockMethod) => void }) {
  const { t } = useTranslator();
  const options = (['pin', 'password'] as const).map((method) => ({
    value: method,
    title: t(`privacy.lock.dialog.method${WORDS[method]}`),
    description: t(`privacy.lock.dialog.method${WORDS[method]}Body`),
  }));
  return (
    <RadioCards
      ariaLabel={t('privacy.lock.dialog.method')}
      columns={2}
      value={value}
      onChange={onChange}
      options={options}
    />
  );
}

function LockForm({ mode, onClose }: { mode: LockDialogMode; onClose: () => void }) {
  const { t } = useTranslator();
  const status = useAppStore((state) => state.lock);
  const [currentMethod] = useState(status.method ?? 'pin');
  const [form, setForm] = useState<SecretForm>({
    method: currentMethod,
    current: '',
    secret: '',
    repeat: '',
    isSubmitted: false,
  });
  const [refusals, setRefusals] = useState<Refusals>({});
  const [running, run] = useRunning<'send'>();
  const isPaused = useThrottleActive(status.retryAt);
  const asksCurrent = mode !== 'setup';
  const asksNew = mode !== 'disable';
  const errors = resolveFormErrors(form);
  const Icon = asksNew ? ShieldCheck : ShieldOff;

  const fieldOf = (name: 'current' | 'secret' | 'repeat') => ({
    value: form[name],
    error: (name !== 'repeat' && refusals[name]) || (errors[name] && t(errors[name])),
    onChange(value: string) {
      setForm({ ...form, [name]: value });
      setRefusals({ ...refusals, [name]: undefined });
    },
  });

  function chooseMethod(method: LockMethod) {
    setForm({ ...form, method, secret: '', repeat: '', isSubmitted: false });
    setRefusals({});
  }

  async function submit(event: FormEvent) {
    event.preventDefault();
    const submitted = { ...form, isSubmitted: true };
    setForm(submitted);
    setRefusals({});
    const { current, secret, repeat } = resolveFormErrors(submitted);
    if (running || isPaused || (asksCurrent && current) || (asksNew && (secret || repeat))) return;
    try {
      const answer = await run('send', () => send(mode, form));
      if (answer.ok) {
        toast.success(t(`privacy.lock.dialog.${TEXTS[mode].done}`));
        onClose();
      } else if (answer.reason === 'wrong_current')
        setRefusals({ current: t('privacy.lock.dialog.errors.wrongCurrent') });
      else setRefusals({ [answer.reason === 'weak' ? 'secret' : 'form']: answer.message });
    } catch (error) {
      setRefusals({ form: cleanErrorText(error) });
    }
  }

  return (
    <form className="contents" noValidate onSubmit={submit}>
      <DialogHeader>
        <DialogTitle className="flex items-center gap-2">
          <Icon aria-hidden className="size-4.5 shrink-0 text-muted" />
          {t(`privacy.lock.dialog.${mode}Title`)}
        </DialogTitle>
        <DialogDescription>{t(`privacy.lock.dialog.${mode}Body`)}</DialogDescription>
      </DialogHeader>
      <DialogBody className="space-y-3.5">
        {asksCurrent && (
          <SecretField
            method={currentMethod}
            label={t(`privacy.lock.dialog.current${WORDS[currentMethod]}`)}
            {...fieldOf('current')}
          />
        )}
        {asksNew && (
          <>
            <MethodChoice value={form.method} onChange={chooseMethod} />
            <SecretField
              method={form.method}
              label={t(`privacy.lock.dialog.new${WORDS[form.method]}`)}
              description={form.method === 'pin' && t('privacy.lock.autoSubmitBody')}
              {...fieldOf('secret')}
            >
              {form.method === 'password' && <PasswordStrength secret={form.secret} />}
            </SecretField>
            <SecretField
              method={form.method}
              label={t(`privacy.lock.dialog.confirm${WORDS[form.method]}`)}
              {...fieldOf('repeat')}
            />
            <Callout tone="warning">{t('privacy.lock.dialog.forget')}</Callout>
          </>
        )}
        {isPaused && <PauseCallout until={status.retryAt} />}
        {refusals.form !== undefined && (
          <Callout tone="danger" live title={t('privacy.lock.dialog.errors.failed')}>
            {refusals.form}
          </Callout>
        )}
      </DialogBody>
      <DialogFooter>
        <Button variant="ghost" disabled={running !== null} onClick={onClose}>
          {t('common.cancel')}
        </Button>
        <Button type="submit" variant={asksNew ? 'primary' : 'danger'} disabled={running !== null || isPaused}>
          {running && <Spinner />}
          {t(`privacy.lock.dialog.${TEXTS[mode].submit}`)}
        </Button>
      </DialogFooter>
    </form>
  );
}

function focusFirstSecret(event: Event) {
  event.preventDefault();
  if (event.target instanceof HTMLElement) event.target.querySelector<HTMLElement>('input[type="password"]')?.focus();
}

export function AppLockDialog({ mode, onClose }: { mode: LockDialogMode | null; onClose: () => void }) {
  const shown = useLastKnown(mode ?? undefined); // also while the dialog fades out
  return (
    <ModalDialog
      open={mode !== null}
      onOpenChange={(isOpen) => !isOpen && onClose()}
      onOpenAutoFocus={focusFirstSecret}
      size="sm"
      testId="app-lock-dialog"
    >
      {shown && <LockForm key={shown} mode={shown} onClose={onClose} />}
    </ModalDialog>
  );
}
