// What other people's teams share with this account: the channels in its sidebar, and the panel that shows one. It is
// loaded once the account belongs to a team.
import { createMemberTeams } from './memberships/member-teams';
import { openTeamStream } from './memberships/team-stream';
import { createOpenItem } from './panel/open-item';
import { createTeamPanelController } from './panel/panel-controller';
import type { TeamPanelHost } from './panel/panel-host';
import type { PanelSession } from './panel/panel-session';
import type { TeamDeps } from './team-deps';
import type { TeamText } from './team-texts';

export type SharedChannelsParts = {
  panelHost: TeamPanelHost;
  panelSession: PanelSession;
  accountId: () => string | null;
  text: TeamText;
  /** Asks for fresh account data. */
  refreshMe: () => void;
  onChange: () => void;
};
export type SharedChannels = ReturnType<typeof createSharedChannels>;

export function createSharedChannels(
  deps: TeamDeps,
  { panelHost, panelSession, accountId, text, refreshMe, onChange }: SharedChannelsParts,
) {
  const { account, appUrl, now, timers, log } = deps;

  const memberTeams = createMemberTeams({
    open: (teamId, token, events) =>
      openTeamStream(
        {
          fetch: deps.fetch,
          apiUrl: deps.apiUrl,
          appVersion: deps.appVersion,
          now,
          timers,
          log: log.child('stream'),
        },
        teamId,
        token,
        events,
      ),
    token: account.accessToken,
    refreshToken: () => account.config.accessToken(true),
    refreshMe,
    onChange() {
      closeLostPage();
      onChange();
    },
    onRevoked(teamId, name, cause) {
      panel.closeTeam(teamId);
      if (cause === 'blocked') return;
      const team = name.trim();
      const message = team ? text('revokedToast', { team }) : text('revokedToastUnnamed');
      deps.notifyUser({ kind: 'info', message });
    },
    now,
    random: deps.random,
    timers,
    log: log.child('member'),
  });
  const panel = createTeamPanelController({
    host: panelHost,
    views: deps.views,
    dashboardOrigin: appUrl,
    isWindowFocused: deps.isWindowFocused,
    onChange,
    onLoginRedirect: (target) => void openItem.signInAgain(target),
    onSession: (isEstablished) => panelSession.note(isEstablished ? accountId() : null),
    timers,
    log: log.child('panel'),
  });
  const openItem = createOpenItem({
    account,
    lock: deps.lock,
    settings: deps.settings,
    memberTeams,
    panel,
    panelSession,
    dashboardOrigin: appUrl,
    isHandoffUrl: deps.isHandoffUrl,
    openBrowser: deps.openBrowser,
    text,
    log,
  });

  /**
   * The page in the panel could only say that its team or its channel is closed. An inbox that is shown stays when it
   * loses its channel: it may hold a text that was not sent, and says so.
   */
  function closeLostPage() {
    const target = panel.lastTarget();
    if (!target) return;
    const { teamId, deviceId, account: service } = target;
    const team = memberTeams.team(teamId);
    const isInbox = panel.state()?.view === 'inbox';
    const hasLostChannel =
      !isInbox && team?.stream === 'live' && deviceId && service && !memberTeams.item(teamId, deviceId, service);
    if (hasLostChannel) log.info('channel panel tim tidak lagi diizinkan; panel ditutup');
    if (hasLostChannel || !team || team.blocked) panel.closeTeam(teamId);
  }
  return Object.freeze({
    status: () => ({ memberOf: memberTeams.teams(), panel: panel.state() }),
    setMemberships: memberTeams.setMemberships,
    reconnectNow: memberTeams.reconnectNow,
    open: openItem.open,
    closePanel: panel.close,
    destroyPanel: panel.destroy,
    clearPanelData: panel.clearData,
    forgetAccount() {
      memberTeams.clear();
      panel.destroy();
      openItem.forgetPin();
    },
    stop() {
      memberTeams.clear();
      panel.destroy();
    },
  });
}
