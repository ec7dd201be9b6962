/*
 * Draws the page that aboutSection registers, with one panel for the application and one for the
 * acknowledgements. The card subscribes to the app store and the diagnostics resource, shows a
 * part of those facts and offers two actions. One opens the website, the other turns the facts
 * into text with diagnosticText and copies it.
 */
import { Copy, Globe } from 'lucide-react';
import type { AppInfo } from '../../../../shared/app/app-info';
import { sitePages } from '../../../../shared/online/site-pages';
import { Button } from '../../../kit/controls/button';
import { copyToClipboard } from '../../../kit/controls/clipboard';
import { LogoMark } from '../../../kit/icons/brand-mark';
import { Wordmark } from '../../../kit/icons/wordmark';
import { SettingsPageHeader, SettingsStack } from '../../../kit/settings-pages/settings-page-header';
import { SettingsSubTabs } from '../../../kit/settings-pages/settings-sub-tabs';
import { SettingsSection } from '../../../kit/settings-widgets/settings-section';
import { openInBrowser } from '../../../logic/actions/core-requests';
import { toast } from '../../../logic/toasts/toast-queue';
import { diagnosticsResource } from '../../../state/live-resources/diagnostics-status';
import { useAppStore } from '../../../state/store/app-store';
import { useTranslator } from '../../../texts/ui-translator';
import { AcknowledgementsCard } from './acknowledgements-card';
import { diagnosticText } from './diagnostic-text';
import { TechnicalReportSection } from './technical-report-section';

/**
 * The keys of panels match those under tabs in aboutSection; a tab added or renamed in one place
 * needs the same in the other.
 */
export function AboutSettingsPage() {
  const { t } = useTranslator();
  return (
    <SettingsPageHeader section="about" description="settings.pages.about">
      <SettingsSubTabs
        section="about"
        panels={{
          about: (
            <SettingsStack>
              <AboutCard />
              <TechnicalReportSection />
              <p className="text-center text-caption text-subtle">{t('settings.about.credits')}</p>
            </SettingsStack>
          ),
          licenses: <AcknowledgementsCard />,
        }}
      />
    </SettingsPageHeader>
  );
}

/**
 * Names for display only. diagnosticText writes the raw id, so the card says "Windows" where the
 * copied text says "win32".
 */
const PLATFORMS: Record<AppInfo['platform'], string> = { win32: 'Windows', darwin: 'macOS', linux: 'Linux' };

/**
 * Hub connection, list version and automation versions appear nowhere on the card; they are read
 * here so that copy has them at hand when the button is pressed.
 */
function AboutCard() {
  const { t } = useTranslator();
  const info = useAppStore((state) => state.appInfo);
  const connection = useAppStore((state) => state.hub.connection);
  // Undefined while there are no privacy stats. diagnosticText treats that like null and writes
  // "filters: -".
  const listsVersion = useAppStore((state) => state.privacyStats?.listsVersion);
  // Undefined, too, is fine for diagnosticText, whose default of an empty object then applies; the
  // line becomes "automation: -".
  const selectors = diagnosticsResource.use(({ data }) => data?.selectors);

  // The clipboard's answer is awaited first, so the success toast appears only after the text has
  // really been copied.
  async function copy() {
    if (await copyToClipboard(diagnosticText({ info, connection, listsVersion, selectors }))) {
      toast.success(t('settings.about.diagnosticsCopied'));
    } else toast.error(t('toast.copyFailed'));
  }

  // The address of the website comes from info.site by way of sitePages instead of being written
  // here. Builds that are not packaged get an extra label after the version.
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
          {t('settings.about.runtime', { host: info.hostVersion, engine: info.chrome })}
        </p>
        <p className="selectable text-caption text-muted">
          {t('settings.about.platform', { platform: PLATFORMS[info.platform], arch: info.arch })}
        </p>
        <div className="mt-5 flex flex-wrap justify-center gap-2">
          <Button size="sm" onClick={() => void openInBrowser(sitePages(info.site).home)}>
            <Globe aria-hidden />
            {t('settings.about.website')}
          </Button>
          <Button size="sm" onClick={() => void copy()}>
            <Copy aria-hidden />
            {t('settings.about.diagnostics')}
          </Button>
        </div>
      </div>
    </SettingsSection>
  );
}
