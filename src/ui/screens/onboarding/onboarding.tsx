// Greets a new user: language, look, and the first services, all added at once.
import { ArrowLeft } from 'lucide-react';
import { useEffect, useLayoutEffect, useRef, useState } from 'react';
import { Button } from '../../kit/controls/button';
import { activateService } from '../../logic/actions/services';
import { openAddService, setOnboarding } from '../../logic/dialogs/dialog-store';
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
  const [step, setStep] = useState(() => firstStep(isFirstRun));
  const [addedIds, setAddedIds] = useState<readonly string[]>([]);

  /** The first page also adds a service, which then opens. Back on the home screen, the wizard goes on. */
  const goesOnLater = useRef(false);

  // From the first added service on, the home screen would show its overview instead. Whoever else leaves for another
  // screen is through with the wizard.
  useEffect(() => () => setOnboarding(goesOnLater.current), []);

  // Each step begins at its top. The old one's end comes just before the new one takes the cursor.
  const box = useRef<HTMLDivElement>(null);
  useLayoutEffect(() => () => void box.current?.scrollIntoView(), [step]);

  function addAtOnce() {
    goesOnLater.current = true;
    setOnboarding(true);
    openAddService();
  }

  function goOnNow() {
    goesOnLater.current = false;
    setStep('look');
  }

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
    <div
      ref={box}
      // What has the focus does not lie beneath the footer.
      className="mx-auto flex w-full max-w-[760px] flex-col px-6 pt-5 [&>:not(:last-child)_*]:scroll-mb-24"
      data-testid="onboarding"
    >
      <StepBar current={step} />
      {step === 'language' && <LanguageStep onAdd={addAtOnce} onNext={goOnNow} />}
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

function firstStep(isFirstRun: boolean): WizardStep {
  if (!isFirstRun) return 'services';
  return useAppStore.getState().services.length > 0 ? 'look' : 'language';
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
