// The theme and the colour of the application.
import { ArrowRight } from 'lucide-react';
import type { ReactNode } from 'react';
import { Button } from '../../kit/controls/button';
import { useTranslator } from '../../texts/ui-translator';
import { AccentPicker } from '../settings/appearance/accent-picker';
import { ThemePicker } from '../settings/appearance/theme-picker';
import { WizardFooter, WizardHeading } from './wizard-parts';

/**
 * Shows the theme and accent pickers beneath a heading and passes the wizard's navigation through.
 * It keeps no state: the pickers take no props, so a choice does not travel through the wizard,
 * and onNext merely tells that the user moves on. The next button takes the focus on mount, so
 * Enter alone leads to the next step.
 */
export function LookStep({ back, onNext }: { back: ReactNode; onNext: () => void }) {
  const { t } = useTranslator();
  return (
    <>
      <div className="m-auto flex w-full max-w-[600px] flex-col gap-6 py-5">
        <WizardHeading title={t('home.onboarding.lookTitle')}>{t('home.onboarding.lookBody')}</WizardHeading>
        <ThemePicker />
        <div className="flex justify-center">
          <AccentPicker />
        </div>
      </div>
      <WizardFooter back={back}>
        <Button autoFocus variant="primary" size="lg" onClick={onNext}>
          {t('common.next')}
          <ArrowRight aria-hidden />
        </Button>
      </WizardFooter>
    </>
  );
}
