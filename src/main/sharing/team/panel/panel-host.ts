// Makes the panel's view: one page that can show the dashboard and go nowhere else.
import type { Host, Page, PageSettings, View } from '../../../../host/api';
import { createEvent, type Listener, type Unsubscribe } from '../../../../shared/base/event';
import { TEAM_PANEL_PARTITION } from '../../../../shared/sharing/team-contract';
import type { Logger } from '../../../base/logging/log';
import type { Timers } from '../../../base/timing/timers';
import { followLoadState, type PanelLoadState } from './load-state';
import { OPENABLE, teamPanelNavigation } from './panel-navigation';
import { clearPanelPartition, configurePanelPartition } from './panel-partition';

export type TeamPanelHandle = {
  readonly view: View;
  load(address: string): void;
  focus(): void;
  isDestroyed(): boolean;
  destroy(): void;
  onState(listener: Listener<PanelLoadState>): Unsubscribe;
  /** Each address of the main frame, also inside one document. */
  onNavigate(listener: Listener<string>): Unsubscribe;
};
export type TeamPanelHostDeps = {
  host: Pick<Host, 'app' | 'createView' | 'session' | 'shell'>;
  dashboardOrigin: string;
  /** Gives the page the application's own keys. */
  equipPage: (page: Page) => void;
  timers: Timers;
  log: Logger;
};
export type TeamPanelHost = ReturnType<typeof createTeamPanelHost>;

const PAGE: PageSettings = { partition: TEAM_PANEL_PARTITION, background: 'transparent', hasSpellCheck: false };

export function createTeamPanelHost({ host, dashboardOrigin, equipPage, timers, log }: TeamPanelHostDeps) {
  const { app, shell } = host;
  const verdictOn = (address: string) => teamPanelNavigation(address, dashboardOrigin);
  const isAllowed = (address: string) => verdictOn(address) === 'allow';
  const pages = new Set<Page>();
  const ignoreError = () => {};
  let isConfigured = false;

  function session() {
    const partition = host.session(TEAM_PANEL_PARTITION);
    if (!isConfigured) {
      isConfigured = true;
      configurePanelPartition({
        session: partition,
        appVersion: app.version,
        userAgent: () => app.browserUserAgent,
        isPanelPage: (page) => pages.has(page),
        log,
      });
    }
    return partition;
  }

  /** For an address that the panel itself does not show. */
  function sendOut(address: string, kind: 'window' | 'navigate' | 'redirect') {
    if (verdictOn(address) === 'deny') {
      return log.warn('navigasi panel tim ditolak', { kind, origin: URL.parse(address)?.origin });
    }
    if (OPENABLE.test(address)) shell.openExternal(address).catch(ignoreError);
  }

  function guard(page: Page) {
    page.mayOpenWindow(({ address }) => {
      sendOut(address, 'window');
      return { isAllowed: false };
    });
    const check =
      (kind: 'navigate' | 'redirect') =>
      ({ address, isMainFrame, prevent }: { address: string; isMainFrame: boolean; prevent(): void }) => {
        if (!isMainFrame || isAllowed(address)) return;
        prevent();
        sendOut(address, kind);
      };
    page.mayNavigate(check('navigate'));
    page.mayRedirect(check('redirect'));
  }

  function create(): TeamPanelHandle {
    session();
    const view = host.createView(PAGE);
    const { page } = view;
    const stateChanged = createEvent<PanelLoadState>(ignoreError);
    const navigated = createEvent<string>(ignoreError);
    pages.add(page);
    page.onDestroyed(() => pages.delete(page));
    view.setBackground('transparent');
    equipPage(page);
    guard(page);
    page.onCommitted(({ url }) => navigated.emit(url));
    page.onNavigatedInPage(({ url, isMainFrame }) => isMainFrame && navigated.emit(url));
    const loading = followLoadState({ page, isAllowed, onState: stateChanged.emit, timers, log });

    return Object.freeze({
      view,
      load(address: string) {
        if (page.isDestroyed) return;
        if (!isAllowed(address)) {
          log.warn('URL panel tim di luar host dasbor ditolak', { origin: URL.parse(address)?.origin });
          return stateChanged.emit('error');
        }
        loading.begin();
        page.load(address).catch(() => log.debug('pemuatan panel tim berakhir dengan galat'));
      },
      focus: () => void (!page.isDestroyed && page.focus()),
      isDestroyed: () => page.isDestroyed,
      destroy() {
        pages.delete(page);
        loading.stop();
        stateChanged.clear();
        navigated.clear();
        page.close();
      },
      onState: stateChanged.on,
      onNavigate: navigated.on,
    });
  }

  return Object.freeze({ create, clearData: () => clearPanelPartition(session(), log) });
}
