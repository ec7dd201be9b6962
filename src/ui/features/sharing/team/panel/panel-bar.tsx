// The bar above an open team panel.
import { CircleAlert, ExternalLink, Inbox, LayoutDashboard, type LucideIcon, MonitorPlay, X } from 'lucide-react';
import { Button } from '../../../../kit/controls/button';
import { Spinner } from '../../../../kit/controls/spinner';
import { Tooltip } from '../../../../kit/controls/tooltip';
import { useRunning } from '../../../../kit/controls/use-running';
import { StatusBadge } from '../../../../kit/icons/status-badge';
import { ToastLane } from '../../../../kit/toasts/toast-lane';
import { teamOpenStore } from '../../../../state/live-resources/team-open';
import { closeTeamPanel, useTeamMemberships } from '../../../../state/live-resources/team-status';
import type { TeamPanel } from '../../../../state/live-resources/team-status-record';
import { channelRequest, openTeam, teamPanelTarget } from '../open-team';
import { useTeamTranslator } from '../team-translator';
import { findTeamItem, teamPanelTitle } from '../team-words';

/**
 * Draws the bar of an open team panel: its title, its state, a lane for toasts and the buttons to
 * switch the view, open the page in the browser and close it. The panel's own record says which
 * team and view are open, and the memberships say what may be switched to. Both opening buttons go
 * through the same helper, which reports a refusal itself. This table gives each view its icon and
 * text key, for the state chip as well as for the switch button.
 */
const VIEWS = {
  home: { Icon: LayoutDashboard, text: 'panel.home' },
  inbox: { Icon: Inbox, text: 'panel.inbox' },
  live_view: { Icon: MonitorPlay, text: 'panel.liveView' },
} as const satisfies Record<TeamPanel['view'], { Icon: LucideIcon; text: string }>;

export function TeamPanelBar({ panel }: { panel: TeamPanel }) {
  const translator = useTeamTranslator();
  const { t } = translator;
  const teams = useTeamMemberships();
  const title = teamPanelTitle(translator, panel, teams);
  const item = findTeamItem(panel, teams);
  // The view the switch button leads to: from the live view to the inbox, otherwise to the live
  // view. For the home view this value has no effect, since switching is ruled out below.
  const other = panel.view === 'live_view' ? 'inbox' : 'live_view';
  // Offers the other view only where the item allows it. In the inbox it asks for liveView, in the
  // live view for openInbox, and a panel whose item is not found gets no button.
  const canSwitch = panel.view !== 'home' && (other === 'inbox' ? item?.openInbox : item?.liveView);
  const { Icon, text } = VIEWS[other];
  // Covers the browser button alone, so switching and closing stay possible while the browser is
  // being opened.
  const [running, run] = useRunning<'browser'>();
  // Targets what the panel shows now. A channel view without its device or account falls back to
  // the team's home page.
  const openBrowser = () => openTeam(teamPanelTarget(panel), 'panel', { external: true });
  return (
    <div className="@container shrink-0">
      <div className="flex h-topbar items-center gap-2 pr-3 pl-2" data-testid="team-panel-bar">
        <h1 title={title} className="min-w-12 truncate font-semibold text-body-sm">
          {title}
        </h1>
        <StateChip panel={panel} />
        <ToastLane className="flex-1" />
        <div role="toolbar" aria-label={t('panel.region')} className="flex shrink-0 items-center gap-1">
          {canSwitch && item && (
            <Button
              variant="ghost"
              size="xs"
              onClick={() => void openTeam(channelRequest(panel.teamId, item, other), 'panel')}
            >
              <Icon aria-hidden />
              {t(text)}
            </Button>
          )}
          <Tooltip content={t('panel.openBrowserLabel')} sideOffset={6}>
            <Button
              variant="ghost"
              size="xs"
              aria-label={t('panel.openBrowserLabel')}
              disabled={running !== null}
              onClick={() => void run('browser', openBrowser)}
            >
              {running ? <Spinner /> : <ExternalLink aria-hidden />}
              <span className="max-[860px]:hidden">{t('panel.openBrowser')}</span>
            </Button>
          </Tooltip>
          <Button variant="ghost" size="xs" aria-label={t('panel.closeLabel')} onClick={() => void closeTeamPanel()}>
            <X aria-hidden />
            {t('panel.close')}
          </Button>
        </div>
      </div>
    </div>
  );
}

function StateChip({ panel: { state, view } }: { panel: TeamPanel }) {
  const { t } = useTeamTranslator();
  // Any opening under way counts, also one started outside this bar, so the chip turns before the
  // panel's own state does.
  const isOpening = teamOpenStore(({ opening }) => opening !== null);
  const { Icon, text } = VIEWS[view];
  // Loading and opening are asked first: a panel in the error state whose page is being opened
  // again shows the spinner, while its tone and text still tell of the error. The view's icon is
  // left for a panel at rest.
  const glyph =
    state === 'loading' || isOpening ? (
      <Spinner />
    ) : state === 'error' ? (
      <CircleAlert aria-hidden />
    ) : (
      <Icon aria-hidden />
    );
  return (
    <StatusBadge tone={state === 'error' ? 'danger' : 'neutral'} testId="team-panel-state">
      {glyph}
      {t(state === 'ready' ? text : `panel.${state}`)}
    </StatusBadge>
  );
}
