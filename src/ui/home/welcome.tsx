// The first thing a new user sees: what this is for, and the first service one click away.
import { ArrowRight, Plus } from 'lucide-react';
import { useShallow } from 'zustand/react/shallow';
import { openAddService } from '../dialogs/dialog-store';
import { LogoMark } from '../icons/brand-mark';
import { ServiceIconTile } from '../icons/service-icon-tile';
import { shortcutKeys } from '../keyboard/key-labels';
import { Button } from '../kit/button';
import { cn } from '../kit/class-names';
import { KeysTemplate } from '../kit/keys-template';
import { useAppStore } from '../store/app-store';
import { useTranslator } from '../texts/ui-translator';
import { RiseIn } from './home-blocks';

const POPULAR = ['whatsapp', 'telegram', 'instagram', 'gmail', 'discord', 'slack', 'teams', 'messenger'] as const;

// The services must be in sight without scrolling, also in the smallest window.
const SHORT_HIDDEN = '[@media(max-height:639px)]:hidden';

export function Welcome() {
  const { t } = useTranslator();
  const popular = useAppStore(
    useShallow(({ catalog }) => POPULAR.flatMap((id) => catalog.find((entry) => entry.id === id) ?? [])),
  );
  const platform = useAppStore((state) => state.appInfo.platform);
  return (
    <div className="m-auto flex w-full max-w-[640px] flex-col items-center px-6 py-4 text-center">
      <RiseIn index={0} className={SHORT_HIDDEN}>
        <LogoMark size={64} animation="intro" />
      </RiseIn>
      <RiseIn index={2}>
        <p
          className={cn(
            SHORT_HIDDEN,
            'mt-5 inline-block rounded-full border border-accent-line bg-accent-soft px-2.5 py-0.5 font-medium text-accent-text text-caption',
          )}
        >
          {t('home.onboarding.eyebrow')}
        </p>
        <h2 className="mt-3 text-balance font-semibold text-display">{t('home.onboarding.title')}</h2>
        <p className="mx-auto mt-2 max-w-[52ch] text-pretty text-body text-muted">{t('home.onboarding.subtitle')}</p>
      </RiseIn>
      <RiseIn index={5} className="mt-[min(32px,4vh)] w-full">
        <h3 className="mb-3 font-medium text-body-sm text-muted">{t('home.onboarding.quickStart')}</h3>
        <ul className="grid grid-cols-4 gap-2">
          {popular.map(({ id, name }) => (
            <li key={id}>
              <button
                type="button"
                aria-label={t('home.onboarding.quickAdd', { name })}
                onClick={() => openAddService(id)}
                className="group relative flex w-full flex-col items-center gap-2 rounded-xl border border-line bg-surface px-2 py-[min(16px,2vh)] shadow-low transition-[border-color,background-color,translate] duration-200 hover:-translate-y-0.5 hover:border-line-strong hover:bg-surface-hover"
              >
                <ServiceIconTile type={id} name={name} size={40} />
                <span className="w-full truncate font-medium text-caption">{name}</span>
                <Plus
                  aria-hidden
                  className="absolute top-2 right-2 size-3.5 text-subtle opacity-0 transition-opacity duration-150 group-hover:opacity-100"
                />
              </button>
            </li>
          ))}
        </ul>
      </RiseIn>
      <RiseIn index={8} className="mt-5 flex flex-col items-center gap-5">
        <Button variant="primary" size="lg" onClick={() => openAddService()}>
          {t('home.onboarding.more')}
          <ArrowRight aria-hidden />
        </Button>
        <p className={cn(SHORT_HIDDEN, 'text-caption text-subtle')}>
          <KeysTemplate template={t('home.commandHint')} keys={shortcutKeys('palette', platform)} />
        </p>
      </RiseIn>
    </div>
  );
}
