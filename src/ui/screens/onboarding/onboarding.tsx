// Greets a new user: language, look, and the first services, all added at once.
import { ArrowLeft } from 'lucide-react';
import { useEffect, useState } from 'react';
import { Button } from '../../kit/controls/button';
import { activateService } from '../../logic/actions/services';
import { setOnboarding } from '../../logic/dialogs/dialog-store';
import { useAppStore } from '../../state/store/app-store';
import { useTranslator } from '../../texts/ui-translator';
import { DoneStep } from './done-step';
import { LanguageStep } from './language-step';
import { LookStep } from './look-step';
import { isOnboarded, markOnboarded } from './onboarded';
import { ServicesStep } from './services-step';
import { StepBar, type WizardStep } from './wizard-parts';

export function Onboarding() {
  const [isFirstRun] = useState(() => !isOnboarded());
  const canOpenAtLogin = useAppStore(({ appInfo }) => appInfo.isPackaged);
  const [step, setStep] = useState<WizardStep>(isFirstRun ? 'language' : 'services');
  const [addedIds, setAddedIds] = useState<readonly string[]>([]);

  // From the first added service on, the home screen would show its overview instead. Whoever leaves for another screen
  // is through with the wizard.
  useEffect(() => () => setOnboarding(false), []);

  function showAdded(ids: readonly string[]) {
    markOnboarded();
    setAddedIds(ids);
    setStep('done');
  }

  function finish() {
    setOnboarding(false);
    if (addedIds[0] !== undefined) void activateService(addedIds[0]);
  }

  return (
    <div className="mx-auto flex w-full max-w-[760px] flex-col px-6 pt-5" data-testid="onboarding">
      <StepBar current={step} />
      {step === 'language' && <LanguageStep onNext={() => setStep('look')} />}
      {step === 'look' && (
        <LookStep back={<BackButton onClick={() => setStep('language')} />} onNext={() => setStep('services')} />
      )}
      {step === 'services' && (
        <ServicesStep back={isFirstRun && <BackButton onClick={() => setStep('look')} />} onAdded={showAdded} />
      )}
      {step === 'done' && (
        <DoneStep addedIds={addedIds} offersAutostart={isFirstRun && canOpenAtLogin} onFinish={finish} />
      )}
    </div>
  );
}

function BackButton({ onClick }: { onClick: () => void }) {
  const { t } = useTranslator();
  return (
    <Button variant="ghost" size="lg" onClick={onClick}>
      <ArrowLeft aria-hidden />
      {t('common.back')}
    </Button>
  );
}
