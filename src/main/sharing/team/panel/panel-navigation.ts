// Where the panel may go: it shows the web dashboard and nothing else.
import { isOnServer } from '../../../../shared/online/usual-origin';

export type PanelNavigation = 'allow' | 'external' | 'deny';

/** All that may be handed to the person's browser. */
export const OPENABLE = /^(https?|mailto):/i;
const LOOPBACK = /^http:\/\/(127\.0\.0\.1|localhost)(:\d+)?$/;

/** What the dashboard shows must not cross a network in the clear. A release's own server is on this computer. */
export function teamPanelNavigation(address: string, dashboardOrigin: string): PanelNavigation {
  const [url, dashboard] = [URL.parse(address), URL.parse(dashboardOrigin)];
  if (!url || !dashboard || !OPENABLE.test(url.protocol)) return 'deny';
  const isSafe = dashboard.protocol === 'https:' || LOOPBACK.test(dashboard.origin);
  return isSafe && isOnServer(url, dashboard.origin) ? 'allow' : 'external';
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
