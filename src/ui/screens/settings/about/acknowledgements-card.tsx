// Whose work the application stands on.

import { SettingsStack } from '../../../kit/settings-pages/settings-page-header';
import { SettingsSection, SettingsSubsectionHead } from '../../../kit/settings-widgets/settings-section';
import { useTranslator } from '../../../texts/ui-translator';
import { FilterLists } from './filter-lists';

/** The main ones. The build writes all of them into `dist/LICENSES.md`, a release those of the dictionaries beside them; the browser below brings its own list. */
const LIBRARIES = [
  'React, Radix UI, Zustand, cmdk, dnd kit, clsx, Tailwind CSS, tailwind-merge, Valibot, tldts, ws, socks, pngjs, dbus-native, ts-mls, better-sqlite3-multiple-ciphers, wireguard-go (MIT)',
  'gVisor (Apache-2.0)',
  'Hunspell (MPL-1.1)',
  'SQLite (public domain)',
  'Lucide (ISC)',
  'Simple Icons (CC0-1.0)',
  'Inter (OFL-1.1)',
];

export function AcknowledgementsCard() {
  const { t } = useTranslator();
  return (
    <section>
      <SettingsSubsectionHead
        title={t('settings.about.acknowledgements')}
        description={t('settings.about.acknowledgementsBody')}
      />
      <div className="mt-5">
        <SettingsStack>
          <FilterLists />
          <SettingsSection title={t('settings.about.openSource')}>
            <div className="selectable flex flex-col gap-1 px-4 py-3 text-body-sm">
              <p>{LIBRARIES.join(' · ')}</p>
              <p className="text-caption text-muted">{t('settings.about.licenseFile')}</p>
            </div>
          </SettingsSection>
        </SettingsStack>
      </div>
    </section>
  );
}
