// What a storage session is set to when it shall let nothing out.
import type { ProxyRoute, Session } from '../../../../host/api';

/** Takes away the browser's own exception for this computer's addresses. */
export const LOOPBACK_TOO = '<-loopback>';

/** Nothing can listen on port 0, so nothing leaves the session. */
export const FAIL_CLOSED_PROXY: Readonly<ProxyRoute> = Object.freeze({
  mode: 'fixed_servers',
  proxyRules: 'http://127.0.0.1:0',
  proxyBypassRules: LOOPBACK_TOO,
});

/** Nothing that was opened or learnt on the route before lives on. */
export async function leaveOldRoute(session: Session): Promise<void> {
  await Promise.all([session.closeConnections(), session.clearAuthCache()]);
}
