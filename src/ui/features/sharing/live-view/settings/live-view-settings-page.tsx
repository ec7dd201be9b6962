// The page of live view in the settings: what keeps it from working, and its five tabs.

import { useEffect } from 'react';
import { Callout } from '../../../../kit/controls/callout';
import { Spinner } from '../../../../kit/controls/spinner';
import { Tooltip } from '../../../../kit/controls/tooltip';
import { StatusBadge } from '../../../../kit/icons/status-badge';
import { SettingsPageHeader, SettingsStack } from '../../../../kit/settings-pages/settings-page-header';
import { SettingsSubTabs } from '../../../../kit/settings-pages/settings-sub-tabs';
import { LoadFailure } from '../../../../kit/settings-widgets/load-failure';
import { loadLiveViewHistory } from '../live-view-actions';
import { liveViewResource, useLiveViewAvailability, useLiveViewStatus } from '../live-view-store';
import { useLiveViewTranslator } from '../live-view-translator';
import { useLiveViewPermissionsPromptDue } from './attention';
import { ConnectionTab } from './connection-tab';
import { ControlTab } from './control-tab';
import { HistoryTab } from './history-tab';
import { LiveViewMasterCard } from './master-card';
import { LiveViewUnavailableNotices } from './notices';
import { LiveViewPermissionsSection } from './permissions-tab';
import { LiveViewSessionsList } from './sessions-list';

export function LiveViewSettingsPage() {
  const { t } = useLiveViewTranslator();
  // Starts when the page is mounted, not when the history tab is opened, so the list can be there
  // already by then. The void matters: an effect may return only a cleanup function or nothing,
  // and here a promise would be returned.
  useEffect(() => void loadLiveViewHistory(), []);
  // A button without an action, so that the hint can be reached with the keyboard and not just
  // with the pointer. Its label carries the hint too.
  const beta = (
    <Tooltip content={t('betaHint')} side="bottom">
      <button type="button" aria-label={`${t('beta')} — ${t('betaHint')}`} className="flex cursor-default rounded-full">
        <StatusBadge tone="accent">{t('beta')}</StatusBadge>
      </button>
    </Tooltip>
  );
  return (
    <SettingsPageHeader section="liveView" description="liveview.page.description" action={beta}>
      <Body />
    </SettingsPageHeader>
  );
}

/**
 * Decides what stands below the header. The tabs need a status that is present, so the cases
 * without one are sorted out first; the hooks come before them because they must run on each
 * render.
 */
function Body() {
  const { t } = useLiveViewTranslator();
  const status = useLiveViewStatus();
  const availability = useLiveViewAvailability();
  const isPromptDue = useLiveViewPermissionsPromptDue();
  // Loading has to be ruled out before a missing status is read as a failure; otherwise the
  // failure notice would show during the first load.
  if (availability === 'loading') {
    return (
      <p role="status" className="flex items-center gap-2 text-body-sm text-muted">
        <Spinner />
        {t('loading')}
      </p>
    );
  }
  if (availability === 'unavailable') return <Callout tone="neutral">{t('unavailable.module')}</Callout>;
  // Reached when loading is over and the module is available but there is still no status. The
  // retry asks the same resource again.
  if (!status) return <LoadFailure title={t('unavailable.loadFailed')} retry={liveViewResource.refresh} />;
  // The notices stand above the tabs and so stay in view whichever tab is open. isPromptDue goes
  // to two places, the mark on the services tab and the section inside it, so that both agree.
  return (
    <>
      <LiveViewUnavailableNotices status={status} />
      <SettingsSubTabs
        section="liveView"
        attention={{ services: isPromptDue ? 'accent' : null }}
        panels={{
          general: (
            <SettingsStack>
              <LiveViewMasterCard status={status} />
              <LiveViewSessionsList sessions={status.sessions} />
            </SettingsStack>
          ),
          services: <LiveViewPermissionsSection status={status} isPromptDue={isPromptDue} />,
          control: <ControlTab status={status} />,
          connection: <ConnectionTab status={status} />,
          history: <HistoryTab />,
        }}
      />
    </>
  );
}
