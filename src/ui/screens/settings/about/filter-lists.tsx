// Whose filter lists block the ads, and under which licence.
import { SettingsSection } from '../../../kit/settings-widgets/settings-section';
import { openInBrowser } from '../../../logic/actions/core-requests';
import { useAppStore } from '../../../state/store/app-store';
import { useTranslator } from '../../../texts/ui-translator';

export function FilterLists() {
  const { t } = useTranslator();
  const stats = useAppStore((state) => state.privacyStats);
  return (
    <SettingsSection title={t('settings.about.filtersTitle')}>
      <div className="selectable flex flex-col gap-1 px-4 py-3 text-body-sm">
        {stats?.lists?.map(({ id, name, homepage, license, version }) => (
          <p key={id}>
            <button
              type="button"
              onClick={() => void openInBrowser(homepage)}
              title={t('settings.about.filtersOpen', { name })}
              className="text-accent-text underline"
            >
              {name}
            </button>
            {` — ${t('settings.about.filtersLicense', { license })}`}
            {version && ` · ${t('settings.about.filtersListVersion', { version })}`}
          </p>
        ))}
        <p>{t('settings.about.filtersEngine')}</p>
        <p className="text-caption text-muted">
          {stats?.listsVersion
            ? t('settings.about.filtersVersion', { version: stats.listsVersion })
            : t('settings.about.filtersNotLoaded')}
        </p>
      </div>
    </SettingsSection>
  );
}
