// What was added, and what there is to discover.
import { Check, LockKeyhole, type LucideIcon, Search, Sparkles } from 'lucide-react';
import type { ReactNode } from 'react';
import { Button } from '../../kit/controls/button';
import { LabelledCheckbox } from '../../kit/controls/checkbox';
import { KeysTemplate } from '../../kit/controls/keys-template';
import { ServiceIconTile } from '../../kit/icons/service-icon-tile';
import { updateSettings } from '../../logic/actions/settings';
import { shortcutKeys } from '../../logic/keyboard/key-labels';
import { useAppStore } from '../../state/store/app-store';
import { useTranslator } from '../../texts/ui-translator';
import { WizardFooter, WizardHeading } from './wizard-parts';

/**
 * Closes the onboarding with the services just added, three tips and, if the caller offers it, a
 * checkbox for starting with the computer. The caller passes ids only; names and icons are looked
 * up in the store, so they are current. The checkbox saves its setting at once, independent of the
 * button, which does nothing but call onFinish.
 */
export type DoneStepProps = { addedIds: readonly string[]; offersAutostart: boolean; onFinish: () => void };

/**
 * The finish button takes the focus when the step appears, so Enter alone is enough to leave it.
 * Below a window height of 640px the check mark goes and the gaps shrink, to leave room for the
 * rest.
 */
export function DoneStep({ addedIds, offersAutostart, onFinish }: DoneStepProps) {
  const { t, tp } = useTranslator();
  const platform = useAppStore((state) => state.appInfo.platform);
  // The whole list is selected and the search happens below. A selector that built the matching
  // array itself would return a new one on each store change.
  const services = useAppStore((state) => state.services);
  // Keeps the order of addedIds and drops ids that have no service any more, as flatMap turns an
  // empty array into nothing. For the ids a, b and c with b since removed, a and c remain. The
  // heading counts this result and says two, and with none left it uses the text for nothing
  // added.
  const added = addedIds.flatMap((id) => services.find((service) => service.id === id) ?? []);
  return (
    <>
      <div className="m-auto flex w-full max-w-[560px] flex-col items-center gap-6 py-5 [@media(max-height:639px)]:gap-4 [@media(max-height:639px)]:py-3">
        <span className="flex size-14 animate-dialog-in items-center justify-center rounded-full bg-success-soft text-success [@media(max-height:639px)]:hidden">
          <Check aria-hidden strokeWidth={2.6} className="size-7" />
        </span>
        <WizardHeading title={t('home.onboarding.doneTitle')}>
          {added.length > 0 ? tp('home.onboarding.doneBody', added.length) : t('home.onboarding.doneBodyNone')}
        </WizardHeading>
        <ul className="flex flex-wrap justify-center gap-2">
          {added.map(({ id, type, name, iconDataUrl }) => (
            <li
              key={id}
              className="flex max-w-full items-center gap-2 rounded-full border border-line bg-surface py-1 pr-3.5 pl-1 font-medium text-body-sm shadow-low"
            >
              <ServiceIconTile type={type} name={name} icon={iconDataUrl} size={26} className="rounded-full" />
              <span className="truncate">{name}</span>
            </li>
          ))}
        </ul>
        <ul className="flex w-full flex-col gap-3 rounded-xl border border-line bg-surface p-card text-body-sm shadow-low">
          <Tip Icon={Search}>
            <KeysTemplate template={t('home.commandHint')} keys={shortcutKeys('palette', platform)} />
          </Tip>
          <Tip Icon={Sparkles}>{t('home.onboarding.tipAi')}</Tip>
          <Tip Icon={LockKeyhole}>{t('home.onboarding.tipLock')}</Tip>
        </ul>
        {offersAutostart && <AutostartChoice />}
      </div>
      <WizardFooter>
        <Button autoFocus variant="primary" size="lg" onClick={onFinish}>
          {t('home.onboarding.start')}
        </Button>
      </WizardFooter>
    </>
  );
}

/**
 * The children are placed directly in the flex row, so a tip can be plain text or an element such
 * as the key template.
 */
const Tip = ({ Icon, children }: { Icon: LucideIcon; children: ReactNode }) => (
  <li className="flex items-center gap-3">
    <Icon aria-hidden className="size-4 shrink-0 text-accent-text" />
    {children}
  </li>
);

/**
 * Ticking the box sends launchAtStartup and startMinimized, both true. Clearing it sends
 * launchAtStartup as false and nothing else, because spreading false adds no fields.
 */
function AutostartChoice() {
  const { t } = useTranslator();
  // The box has no state of its own. It follows the stored setting, so it shows a change once the
  // store has it.
  const isOn = useAppStore(({ settings }) => settings.launchAtStartup);

  // Whoever starts it with the computer does not want its window in the way. Switching it off leaves that choice alone.
  const change = (launchAtStartup: boolean) =>
    void updateSettings({ launchAtStartup, ...(launchAtStartup && { startMinimized: true }) });

  return (
    <div className="w-full px-card">
      <LabelledCheckbox
        label={t('home.onboarding.autostart')}
        hint={t('home.onboarding.autostartBody')}
        checked={isOn}
        onChange={change}
      />
    </div>
  );
}
