// Where the panel may go: it shows the web dashboard and nothing else.
import { isOnServer } from '../../../../shared/online/usual-origin';

export type PanelNavigation = 'allow' | 'external' | 'deny';

/** All that may be handed to the person's browser. */
export const OPENABLE = /^(https?|mailto):/i;
const LOOPBACK = /^http:\/\/(127\.0\.0\.1|localhost)(:\d+)?$/;

/** Only https: what the dashboard shows must not cross a network in the clear. */
export function teamPanelNavigation(address: string, dashboardOrigin: string): PanelNavigation {
  return decide(address, dashboardOrigin, ({ protocol }) => protocol === 'https:');
}

/** In development the dashboard may be a server on this computer. */
export function developmentPanelNavigation(address: string, dashboardOrigin: string): PanelNavigation {
  return decide(address, dashboardOrigin, ({ protocol, origin }) => protocol === 'https:' || LOOPBACK.test(origin));
}

function decide(address: string, dashboardOrigin: string, isSafe: (dashboard: URL) => boolean): PanelNavigation {
  const [url, dashboard] = [URL.parse(address), URL.parse(dashboardOrigin)];
  if (!url || !dashboard || !OPENABLE.test(url.protocol)) return 'deny';
  return isOnServer(url, dashboard.origin) && isSafe(dashboard) ? 'allow' : 'external';
}

export function onDashboard(address: string, dashboardOrigin: string): URL | null {
  const url = URL.parse(address);
  return url && isOnServer(url, dashboardOrigin) ? url : null;
}

export const isDashboardLoginPath = (address: string, dashboardOrigin: string) =>
  /^\/login\/?$/.test(onDashboard(address, dashboardOrigin)?.pathname ?? '');

export const isDashboardAuthFlowPath = (address: string, dashboardOrigin: string) =>
  /^\/(auth\/|login$|login\/)/.test(onDashboard(address, dashboardOrigin)?.pathname ?? '');

export function isDashboardHomeOutsideTeam(address: string, dashboardOrigin: string, teamId: string): boolean {
  const url = onDashboard(address, dashboardOrigin);
  return url?.pathname === '/' && url.searchParams.get('team') !== teamId;
}
