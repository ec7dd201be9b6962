// What HV Chat is, and the ways in.
import { KeyRound, Lock, Smartphone } from 'lucide-react';
import type { HvChatFailure } from '../../../../shared/chat/chat-result';
import type { HvChatProfile } from '../../../../shared/chat/server-answers';
import { Button } from '../../../kit/controls/button';
import { useHvChatTranslator } from '../../../texts/chat/chat-translator';
import { useDialogAccount } from '../pieces/account-marks';
import { LabelInText } from '../pieces/checked-name';
import { DialogFailure } from '../pieces/form-rows';
import type { OnboardingView } from './onboarding';

const POINTS = [
  ['onboard.point1', Lock],
  ['onboard.point2', KeyRound],
  ['onboard.point3', Smartphone],
] as const;

/** For somebody who was here before. */
export function OtherWays({ onView }: { onView: (view: OnboardingView) => void }) {
  const { t } = useHvChatTranslator();
  return (
    <div className="flex flex-col items-center gap-2">
      <Button variant="link" onClick={() => onView('link')}>
        {t('onboard.haveDevice')}
      </Button>
      <Button variant="link" onClick={() => onView('reset')}>
        {t('onboard.lostDevices')}
      </Button>
    </div>
  );
}

export type IntroViewProps = {
  profile: HvChatProfile | null;
  failure: HvChatFailure | null;
  onRetry: () => void;
  onView: (view: OnboardingView) => void;
};

export function IntroView({ profile, failure, onRetry, onView }: IntroViewProps) {
  const { t } = useHvChatTranslator();
  const account = useDialogAccount();
  return (
    <>
      <div className="text-center">
        <h2 className="font-semibold text-headline">
          {account ? (
            <LabelInText text={(label) => t('accounts.welcome', { label })} label={account.label} />
          ) : (
            t('onboard.title')
          )}
        </h2>
        <p className="mt-1.5 text-balance text-body text-muted">{t('onboard.lead')}</p>
      </div>
      <ul className="my-2 flex flex-col gap-4">
        {POINTS.map(([key, Icon]) => (
          <li key={key} className="flex gap-3.5 text-body-sm text-muted">
            <Icon aria-hidden className="mt-0.5 size-4.5 shrink-0 text-accent-text" />
            <span>
              <b className="font-semibold text-foreground">{t(`${key}.title`)}</b>
              {t(`${key}.body`)}
            </span>
          </li>
        ))}
      </ul>
      {failure ? (
        <>
          <DialogFailure failure={failure} />
          <Button variant="primary" size="lg" onClick={onRetry}>
            {t('common.retry')}
          </Button>
        </>
      ) : (
        <Button
          variant="primary"
          size="lg"
          disabled={!profile}
          onClick={() => onView(profile?.display_name ? 'username' : 'name')}
        >
          {t('onboard.start')}
        </Button>
      )}
      <OtherWays onView={onView} />
    </>
  );
}
