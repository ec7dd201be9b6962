// The one place in the page where the lock's secret is entered.
import { useId, useLayoutEffect, useRef } from 'react';
import { resolveLockUx } from '../../../../../shared/privacy/lock-rules';
import { cn } from '../../../../kit/controls/class-names';
import { useAppStore } from '../../../../state/store/app-store';
import { useTranslator } from '../../../../texts/ui-translator';
import { biometricUsable } from './answer-mappers';
import { BiometricButton } from './biometric-button';
import { ForgotSecretLink } from './forgot-secret';
import { LockKeypad } from './keypad';
import { LockBackdrop } from './lock-backdrop';
import { LockPadMessage, resolvePadMessage } from './pad-message';
import { PAD_SIZES, usePadSize } from './pad-size';
import { LockPasswordInput, LockPinInput } from './secret-inputs';
import type { UnlockSurfaceProps } from './surface-options';
import { lockSurfaceStack } from './surface-stack';
import { useBiometricAttempt, useBiometricAutoPrompt } from './use-biometric';
import { usePinPadMachine } from './use-pin-pad-machine';
import { useSurfaceInput } from './use-surface-input';
import { laterRetryAt, useThrottleActive } from './use-throttle-active';

const FRAMES = { screen: 'relative h-full min-h-0 flex-1', fill: 'absolute inset-0 bg-canvas', inline: 'relative' };

function PadHeading({ title, titleLevel = 2, subtitle, note, isCompact }: UnlockSurfaceProps & { isCompact: boolean }) {
  const Title = `h${titleLevel}` as const;
  if (!title && !subtitle && !note) return null;
  return (
    <div className="max-w-full break-words">
      {title && (
        <Title aria-live="polite" className={cn('font-semibold', isCompact ? 'text-subtitle' : 'text-title')}>
          {title}
        </Title>
      )}
      {subtitle && <p className="text-body-sm text-muted">{subtitle}</p>}
      {note && <p className="text-caption text-subtle">{note}</p>}
    </div>
  );
}

export function UnlockSurface(props: UnlockSurfaceProps) {
  const { layer, frame, method, onSubmit, onSuccess, biometric, head, footer, forgot, backdrop } = props;
  const translator = useTranslator();
  const status = useAppStore((state) => state.lock);
  const ux = resolveLockUx(useAppStore((state) => state.settings.lock));
  const root = useRef<HTMLDivElement>(null);
  const messageId = useId();
  const size = usePadSize(root, layer);
  const { isCompact, head: headPx } = PAD_SIZES[size];

  const isPin = method === 'pin';
  const submitsItself = isPin && ux.pinAutoSubmit;
  const autoAt = (submitsItself && status.pinLength) || null;
  const blockedUntil = status.retryAt === null ? null : Date.parse(status.retryAt);
  const { machine, snapshot: pad } = usePinPadMachine({ method, autoAt, blockedUntil, onSubmit, onSuccess });
  const { input, surface } = useSurfaceInput(root, { layer, method, machine });
  const retryAt = laterRetryAt(status.retryAt, pad.retryAt);
  const isThrottled = useThrottleActive(retryAt);
  const isVerifying = pad.phase === 'verifying';
  const isOff = isThrottled || isVerifying || pad.phase === 'success';

  const attempt = useBiometricAttempt(biometric);
  const hasBiometric = biometric != null && biometricUsable(status);
  useBiometricAutoPrompt({
    trigger: biometric?.auto ?? 'never',
    episode: biometric?.episode ?? '',
    isEnabled: hasBiometric && ux.biometricAutoPrompt,
    canPrompt: () => lockSurfaceStack.topmost() === surface && machine.canType() && pad.value === '',
    prompt: attempt.run,
  });

  // The end of a pause or of a prompt gives the focus back too.
  useLayoutEffect(() => {
    if (!isVerifying) surface.focusInput();
  }, [surface, isVerifying, isThrottled, attempt.isBusy]);

  const isLearning = submitsItself && status.configured && autoAt === null;
  const facts = { pad, method, status, autoAt, isLearning, isThrottled, biometricMessage: attempt.message };
  const message = resolvePadMessage(facts, translator);
  const SecretInput = isPin ? LockPinInput : LockPasswordInput;
  const needsEnter = autoAt === null || pad.autoPaused || pad.value.length > autoAt;
  const keypad = isPin && <LockKeypad pad={pad} machine={machine} size={size} isOff={isOff} hasEnter={needsEnter} />;
  const isSideBySide = size === 'XS';

  return (
    <div ref={root} data-testid="unlock-surface" data-size={size} data-phase={pad.phase} className={FRAMES[frame]}>
      {backdrop && <LockBackdrop />}
      <div className={cn('relative flex', frame !== 'inline' && 'h-full overflow-y-auto')}>
        <div className={cn('m-auto flex max-w-full items-center gap-8', frame !== 'inline' && 'px-4 py-2')}>
          <div
            className={cn('flex w-88 min-w-0 flex-col items-center text-center', size === 'L' ? 'gap-3.5' : 'gap-1.5')}
          >
            {head?.(headPx)}
            <PadHeading {...props} isCompact={isCompact} />
            {hasBiometric && (
              <BiometricButton
                kind={biometric.kind}
                isBusy={attempt.isBusy}
                isCompact={isCompact}
                onClick={attempt.run}
              />
            )}
            <div className={cn('flex w-full flex-col items-center', !isCompact && 'mt-1')}>
              <SecretInput
                input={input}
                pad={pad}
                machine={machine}
                autoAt={autoAt}
                isOff={isOff}
                isInvalid={message.role === 'alert'}
                messageId={message.role ? undefined : messageId}
              />
              <LockPadMessage
                id={messageId}
                message={message}
                pausedUntil={isThrottled ? retryAt : null}
                isVerifying={isVerifying}
              />
            </div>
            {!isSideBySide && keypad}
            {!isCompact && footer && (
              <div className="mt-1 flex flex-col items-center gap-1 text-caption text-muted">{footer}</div>
            )}
            {forgot && <ForgotSecretLink isCompact={isCompact} />}
          </div>
          {isSideBySide && keypad}
        </div>
      </div>
    </div>
  );
}
