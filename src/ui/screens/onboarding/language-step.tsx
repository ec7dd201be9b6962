// The first thing a new user sees: what this is for, in the language of their choice.
import { ArrowRight, Plus } from 'lucide-react';
import { Button } from '../../kit/controls/button';
import { KeysTemplate } from '../../kit/controls/keys-template';
import { RadioCards } from '../../kit/controls/radio-cards';
import { LogoMark } from '../../kit/icons/brand-mark';
import { updateSettings } from '../../logic/actions/settings';
import { shortcutKeys } from '../../logic/keyboard/key-labels';
import { useAppStore } from '../../state/store/app-store';
import { requestedUiLanguage, useTranslator } from '../../texts/ui-translator';
import { RiseIn } from '../home/home-blocks';
import { WizardFooter } from './wizard-parts';

// The choice must be in sight without scrolling, also in the smallest window.
const SHORT_HIDDEN = '[@media(max-height:639px)]:hidden';

/**
 * There are two ways on: onAdd for adding a service, and onNext for the following step, which has
 * the focus so that Enter takes it. Neither carries the language along, because a choice is saved
 * the moment a card is picked. Leaving the step by either button therefore loses nothing.
 */
export function LanguageStep({ onAdd, onNext }: { onAdd: () => void; onNext: () => void }) {
  const { t } = useTranslator();
  // The marked card follows the store and not a local state, so it moves once the setting has
  // changed. The cards offer "id" and "en", and a value outside these two would match neither.
  const language = useAppStore(requestedUiLanguage);
  // Needed only for the hint in the footer, where shortcutKeys gets the keys of the command
  // palette for this platform.
  const platform = useAppStore((state) => state.appInfo.platform);
  // What can be spared gives way in a low window. At a height of 600px the logo and the shortcut
  // hint are hidden, and the margin above the language cards falls from 32px to 24px, as 4vh is
  // then the smaller value. From 800px upwards it stays at 32px. The title, the cards and both
  // buttons have no such rule and remain. The hint sits in the footer's back slot, as this step
  // passes no way back.
  return (
    <>
      <div className="m-auto flex w-full max-w-[560px] flex-col items-center py-5 text-center">
        <RiseIn index={0} className={SHORT_HIDDEN}>
          <LogoMark size={72} animation="intro" />
        </RiseIn>
        <RiseIn index={2}>
          <p className="mx-auto mt-5 w-fit rounded-full bg-accent-soft px-3 py-1 font-medium text-accent-text text-caption low:hidden">
            {t('home.onboarding.eyebrow')}
          </p>
          <h2 className="mt-3 text-balance font-semibold text-display">{t('home.onboarding.title')}</h2>
          <p className="mx-auto mt-2 max-w-[52ch] text-balance text-body text-muted low:hidden">
            {t('home.onboarding.subtitle')}
          </p>
        </RiseIn>
        <RiseIn index={5} className="mt-[min(32px,4vh)] w-full">
          <h3 className="mb-3 font-medium text-body-sm">{t('home.onboarding.languageTitle')}</h3>
          <RadioCards
            ariaLabel={t('home.onboarding.languageTitle')}
            columns={2}
            value={language}
            onChange={(next) => void updateSettings({ language: next })}
            options={[
              { value: 'id', title: 'Bahasa Indonesia' },
              { value: 'en', title: 'English' },
            ]}
          />
          <p className="mt-3 text-caption text-subtle">{t('home.onboarding.languageBody')}</p>
        </RiseIn>
      </div>
      <WizardFooter
        back={
          <p className={`text-caption text-subtle ${SHORT_HIDDEN}`}>
            <KeysTemplate template={t('home.commandHint')} keys={shortcutKeys('palette', platform)} />
          </p>
        }
      >
        <Button size="lg" onClick={onAdd}>
          <Plus aria-hidden />
          {t('home.addService')}
        </Button>
        <Button autoFocus variant="primary" size="lg" onClick={onNext}>
          {t('common.next')}
          <ArrowRight aria-hidden />
        </Button>
      </WizardFooter>
    </>
  );
}
