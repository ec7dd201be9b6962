// The window's one team panel: what it is to show, whether it is shown, and how its page gets there.
import { attempt, attemptAsync } from '../../../../shared/base/attempt';
import { createEndings } from '../../../../shared/base/endings';
import type { Unsubscribe } from '../../../../shared/base/event';
import type { TeamPanelView } from '../../../../shared/sharing/team-contract';
import { teamPanelPath } from '../../../../shared/sharing/team-dashboard';
import type { Logger } from '../../../base/logging/log';
import { createTimerSlot } from '../../../base/timing/timer-slot';
import type { Timers } from '../../../base/timing/timers';
import type { ViewManager } from '../../../services/views/manager/view-manager';
import type { PanelLoadState } from './load-state';
import type { TeamPanelHandle, TeamPanelHost } from './panel-host';
import { isDashboardAuthFlowPath, isDashboardHomeOutsideTeam, isDashboardLoginPath } from './panel-navigation';

export type TeamPanelTarget = {
  teamId: string;
  view: TeamPanelView;
  deviceId: string | null;
  account: string | null;
};
/** "handoff": by an address that signs in. */
export type PanelLoadKind = 'direct' | 'handoff';
export type TeamPanelControllerDeps = {
  host: TeamPanelHost;
  views: Pick<ViewManager, 'showPanel' | 'onPanelDetached'>;
  dashboardOrigin: string;
  isWindowFocused: () => boolean;
  onChange: () => void;
  /** The dashboard wants a new sign-in. */
  onLoginRedirect: (target: TeamPanelTarget) => void;
  /** Whether the dashboard knows who is there. */
  onSession: (isEstablished: boolean) => void;
  timers: Timers;
  log: Logger;
};
export type TeamPanelController = ReturnType<typeof createTeamPanelController>;

export const TEAM_PANEL_IDLE_DESTROY_MS = 600_000;

const isSameTarget = (one: TeamPanelTarget | null, other: TeamPanelTarget) =>
  one?.teamId === other.teamId &&
  one.view === other.view &&
  one.deviceId === other.deviceId &&
  one.account === other.account;

export function createTeamPanelController(deps: TeamPanelControllerDeps) {
  const { host, views, dashboardOrigin, isWindowFocused, timers, log } = deps;
  const destroyTimer = createTimerSlot(timers);
  const following = createEndings();
  let handle: TeamPanelHandle | null = null;
  let target: TeamPanelTarget | null = null;
  let isShown = false;
  let loadState: PanelLoadState = 'loading';
  /** What is known of the page in the present view. */
  let page = { lastKind: null as PanelLoadKind | null, address: null as string | null, wasReady: false, isIn: false };
  let sawLogin = false;
  /** Each opening gets one new sign-in and one correction. */
  let opening = { hasSignedInAgain: false, isLandingSeen: false };
  let detachHook: Unsubscribe | null = null;

  const tell = <News extends unknown[]>(listener: (...news: News) => void, ...news: News) =>
    attempt(
      () => listener(...news),
      (err) => log.warn('pendengar panel tim melempar error', { err }),
    );
  const changed = () => tell(deps.onChange);

  function takeAway() {
    isShown = false;
    attempt(
      () => views.showPanel(null),
      (err) => log.warn('panel tim gagal dilepas', { err }),
    );
  }
  const destroyLater = () => destroyTimer.set(TEAM_PANEL_IDLE_DESTROY_MS, () => !isShown && destroyNow());

  function destroyNow() {
    const gone = handle;
    destroyTimer.cancel();
    following.endAll();
    handle = null;
    page = { lastKind: null, address: null, wasReady: false, isIn: false };
    if (isShown) takeAway();
    attempt(
      () => gone?.destroy(),
      (err) => log.warn('panel tim gagal dihancurkan', { err }),
    );
  }

  function noteSession() {
    if (page.isIn || sawLogin || loadState !== 'ready' || page.address === null) return;
    const isInside =
      URL.parse(page.address)?.origin === dashboardOrigin && !isDashboardAuthFlowPath(page.address, dashboardOrigin);
    if (!isInside) return;
    page.isIn = true;
    tell(deps.onSession, true);
  }

  function noteState(state: PanelLoadState) {
    loadState = state;
    if (state !== 'loading') page.wasReady = state === 'ready';
    if (state === 'ready') noteSession();
    changed();
  }

  /** A sign-in may lead to the person's own home page instead of the team's. */
  function correctLanding(address: string) {
    const isFirstPage = target?.view === 'home' && isShown && page.lastKind === 'handoff' && !opening.isLandingSeen;
    if (!isFirstPage || !target || isDashboardAuthFlowPath(address, dashboardOrigin)) return;
    opening.isLandingSeen = true;
    if (!isDashboardHomeOutsideTeam(address, dashboardOrigin, target.teamId)) return;
    log.info('panel tim mendarat di luar beranda tim yang diminta setelah handoff; dibawa ke beranda tim');
    page.lastKind = 'direct';
    handle?.load(dashboardOrigin + teamPanelPath({ target: 'team', team_id: target.teamId }));
  }

  function noteAddress(address: string) {
    page.address = address;
    if (!isDashboardLoginPath(address, dashboardOrigin)) {
      correctLanding(address);
      return noteSession();
    }
    page.wasReady = false;
    page.isIn = false;
    sawLogin = true;
    tell(deps.onSession, false);
    if (page.lastKind !== 'direct' || opening.hasSignedInAgain || !target || !isShown) return;
    opening.hasSignedInAgain = true;
    tell(deps.onLoginRedirect, { ...target });
  }

  function ensureHandle(): TeamPanelHandle | null {
    if (handle && !handle.isDestroyed()) return handle;
    if (handle) destroyNow();
    try {
      const made = host.create();
      following.add(made.onState(noteState), made.onNavigate(noteAddress));
      handle = made;
    } catch (err) {
      log.warn('panel tim gagal dibuat', { err });
    }
    return handle;
  }

  const show = ({ view }: TeamPanelHandle) =>
    attempt(
      () => views.showPanel(view),
      (err) => {
        log.warn('panel tim gagal dipasang', { err });
        return false;
      },
    );

  return Object.freeze({
    state: () => (isShown && target ? { ...target, state: loadState } : null),
    /** Shows the panel for a target; its page comes with `load`. False: it cannot be shown. */
    begin(next: TeamPanelTarget): boolean {
      detachHook ??= views.onPanelDetached(() => {
        if (!isShown) return;
        isShown = false;
        destroyLater();
        changed();
      });
      const ready = ensureHandle();
      if (!ready) return false;
      destroyTimer.cancel();
      const before = target;
      target = { ...next };
      loadState = 'loading';
      opening = { hasSignedInAgain: false, isLandingSeen: false };
      isShown = show(ready);
      if (!isShown) target = before;
      changed();
      return isShown;
    },
    /** Does nothing when the person has opened something else meanwhile. */
    load(wanted: TeamPanelTarget, address: string, kind: PanelLoadKind) {
      if (!handle || handle.isDestroyed() || !isSameTarget(target, wanted)) return;
      loadState = 'loading';
      page.lastKind = kind;
      sawLogin = false;
      handle.load(address);
      if (isShown && isWindowFocused()) handle.focus();
      changed();
    },
    fail(wanted: TeamPanelTarget) {
      if (!isSameTarget(target, wanted)) return;
      loadState = 'error';
      changed();
    },
    close() {
      if (!isShown) return;
      takeAway();
      destroyLater();
      changed();
    },
    closeTeam(teamId: string) {
      if (target?.teamId !== teamId) return;
      destroyNow();
      target = null;
      changed();
    },
    destroy() {
      const wasThere = handle !== null || isShown;
      destroyNow();
      target = null;
      if (wasThere) changed();
    },
    clearData: () => attemptAsync(host.clearData, (err) => log.warn('data panel tim gagal dihapus', { err })),
    /** The page is in the dashboard, so it needs no new sign-in. */
    canNavigate: () => handle !== null && !handle.isDestroyed() && page.wasReady && loadState !== 'error',
    lastTarget: () => (target ? { ...target } : null),
    dispose() {
      destroyNow();
      target = null;
      detachHook?.();
      detachHook = null;
    },
  });
}
