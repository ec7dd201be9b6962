// The two routes that need no profile: the computer's own, and none at all.
import type { ProxyRoute, Session } from '../../../../host/api';
import type { Logger } from '../../../base/logging/log';
import type { ServiceBinding } from './service-bindings';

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

export async function useSystemRoute(binding: ServiceBinding): Promise<void> {
  if (binding.applied === 'system') return;
  await binding.session.setProxy({ mode: 'system' });
  await leaveOldRoute(binding.session);
  binding.applied = 'system';
}

export async function closeRoute(binding: ServiceBinding, log: Pick<Logger, 'error'>): Promise<void> {
  binding.applied = 'fail-closed';
  try {
    await binding.session.setProxy(FAIL_CLOSED_PROXY);
    await binding.session.closeConnections();
  } catch (err) {
    log.error('konfigurasi gagal-tertutup tidak bisa dipasang', { id: binding.instanceId, err });
  }
}
