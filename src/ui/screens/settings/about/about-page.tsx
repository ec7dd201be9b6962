/*
 * Shows the about section as two sub-tabs: the product card with the problem reports, and the
 * licences with the filter lists. The card reads version, platform and hub connection from the app
 * store and the automation versions from the diagnostics resource. Its button passes such facts to
 * diagnosticText, puts the result on the clipboard and reports the outcome in a toast. The licence
 * list needs none of this and is drawn from a constant table.
 */
import { Copy } from 'lucide-react';
import type { AppInfo } from '../../../../shared/app/app-info';
import { Button } from '../../../kit/controls/button';
import { copyToClipboard } from '../../../kit/controls/clipboard';
import { LogoMark } from '../../../kit/icons/brand-mark';
import { Wordmark } from '../../../kit/icons/wordmark';
import { SettingsHeading, SettingsSection } from '../../../kit/settings-widgets/settings-section';
import { toast } from '../../../logic/toasts/toast-queue';
import { diagnosticsResource } from '../../../state/live-resources/diagnostics-status';
import { useAppStore } from '../../../state/store/app-store';
import { useTranslator } from '../../../texts/ui-translator';
import { SettingsPage, SettingsStack } from '../settings-page';
import { SettingsSubTabs } from '../settings-sub-tabs';
import { diagnosticText } from './diagnostic-text';
import { FilterLists } from './filter-lists';
import { ProblemReports } from './problem-reports';

export function AboutPage() {
  const { t } = useTranslator();
  return (
    <SettingsPage section="about" description="settings.pages.about">
      <SettingsSubTabs
        section="about"
        panels={{
          about: (
            <SettingsStack>
              <ProductCard />
              <ProblemReports />
              <p className="text-center text-caption text-subtle">{t('settings.about.credits')}</p>
            </SettingsStack>
          ),
          licenses: (
            <SettingsStack>
              <Licenses />
              <FilterLists />
            </SettingsStack>
          ),
        }}
      />
    </SettingsPage>
  );
}

/**
 * Turns the platform ids into names people know. The Record type demands a name for each platform
 * that AppInfo allows, so a new one does not compile without it.
 */
const PLATFORMS: Record<AppInfo['platform'], string> = { win32: 'Windows', darwin: 'macOS', linux: 'Linux' };

function ProductCard() {
  const { t } = useTranslator();
  const info = useAppStore((state) => state.appInfo);
  const connection = useAppStore((state) => state.hub.connection);
  // Stays undefined until the resource has data. diagnosticText then takes an empty object, and
  // its automation line reads "-".
  const selectors = diagnosticsResource.use(({ data }) => data?.selectors);

  // Copying can fail without throwing, so the result decides between the two toasts. The text is
  // built at the click from the values of the latest render.
  async function copy() {
    if (await copyToClipboard(diagnosticText({ info, connection, selectors }))) {
      toast.success(t('settings.about.diagnosticsCopied'));
    } else toast.error(t('toast.copyFailed'));
  }

  return (
    <SettingsSection>
      <div className="flex flex-col items-center px-6 py-8 text-center">
        <LogoMark size={80} animation="intro" />
        <Wordmark label={t('common.appName')} className="mt-5 h-5" />
        <p className="mt-2 text-body-sm text-muted">{t('settings.about.tagline')}</p>
        <p className="selectable mt-4 font-medium text-body-sm">
          {t('settings.about.version', { version: info.version })}
          {!info.isPackaged && <span className="font-normal text-muted"> · {t('settings.about.dev')}</span>}
        </p>
        <p className="selectable text-caption text-muted">
          {t('settings.about.platform', { platform: PLATFORMS[info.platform], arch: info.arch })} · Chromium{' '}
          {info.chrome}
        </p>
        <Button size="sm" className="mt-5" onClick={() => void copy()}>
          <Copy aria-hidden />
          {t('settings.about.diagnostics')}
        </Button>
      </div>
    </SettingsSection>
  );
}

/** What is inside the application's own files; the browser below it brings its own list. */
const LIBRARIES = [
  [
    'MIT',
    'React, Radix UI, Zustand, cmdk, dnd kit, clsx, Tailwind CSS, tailwind-merge, Valibot, tldts, ws, pngjs, dbus-native',
  ],
  ['ISC', 'Lucide'],
  ['CC0-1.0', 'Simple Icons'],
  ['OFL-1.1', 'Inter'],
] as const;

/**
 * Each row of LIBRARIES is a pair of licence and names. The licence doubles as the React key and
 * must not appear twice, so another MIT library belongs in the existing MIT string, not in a row
 * of its own.
 */
function Licenses() {
  const { t } = useTranslator();
  return (
    <section>
      <SettingsHeading
        title={t('settings.about.acknowledgements')}
        description={t('settings.about.acknowledgementsBody')}
      />
      <SettingsSection>
        {LIBRARIES.map(([license, names]) => (
          <p key={license} className="selectable flex gap-4 px-4 py-3 text-body-sm">
            <span className="w-28 shrink-0 text-muted">{license}</span>
            <span className="min-w-0">{names}</span>
          </p>
        ))}
      </SettingsSection>
    </section>
  );
}
