// Gives team access a place in the application.
import type { Page } from '../../../host/api';
import { isHandoffUrl } from '../../online/account/portal/portal-addresses';
import type { TeamService } from '../../sharing/team/contract';
import { createTeamService } from '../../sharing/team/team-service';
import { teamUiPart } from '../../sharing/team/ui-part';
import type { Feature, FeatureDeps } from './feature';

export function wireTeam(deps: FeatureDeps): Feature<TeamService, 'team'> {
  const { host, servers, userData, core, desktop, features, mainWindow, showWindow, lang, now, timers } = deps;
  const { keyboard, notifications } = desktop;
  const log = deps.log.child('team');

  /** The lock and the privacy screen must answer to their keys while the dashboard has the keyboard. */
  function equipPage(page: Page) {
    const applyRules = () => page.setKeyRules(keyboard.rules('service'));
    applyRules();
    page.onDestroyed(keyboard.onRulesChanged(applyRules));
    page.onKeyPressed((press) => keyboard.press(press, null));
  }

  async function loadPanelHost() {
    const { createTeamPanelHost } = await import('../../sharing/team/panel/panel-host');
    return createTeamPanelHost({
      host,
      dashboardOrigin: servers.app,
      equipPage,
      timers,
      log: deps.log.child('team-panel'),
    });
  }

  const team = createTeamService({
    userData,
    appVersion: host.app.version,
    apiUrl: servers.api,
    appUrl: servers.app,
    isHandoffUrl,
    settings: core.settings,
    secrets: host.secrets,
    account: features.account,
    hub: features.hub,
    ownerPin: () => features.liveView.teamOwnerPin,
    lock: features.lock,
    privacyScreen: { onChange: (listener) => features.privacyScreen.onChange(listener) },
    views: core.views,
    loadPanelHost,
    fetch: (address, options) => host.session('').fetch(address, options),
    openBrowser: (address) => host.shell.openPrivately(address),
    notify: notifications.showSystem,
    notifyUser: core.notices.notify,
    showWindow,
    isWindowFocused: () => mainWindow()?.window()?.isFocused === true,
    onPersistentFailure: core.notices.storeFailed,
    lang,
    now,
    random: Math.random,
    timers,
    log,
  });
  const { start, stop, clearLocalData } = team;
  return { service: team, ui: teamUiPart(team), start, stop, clearLocalData };
}
