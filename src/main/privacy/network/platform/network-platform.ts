// The desktop, as the network profiles need it.
import type { Host, Session } from '../../../../host/api';
import { errName } from '../../../../shared/base/error-name';
import type { Logger } from '../../../base/logging/log';
import { systemTimers, type Timers } from '../../../base/timing/timers';
import { FAIL_CLOSED_PROXY } from '../bindings/session-proxies';
import { nt } from '../errors/network-texts';
import { fetchVia } from './fetch-via';
import { createNetworkViews } from './network-view';
import type { NetworkPlatform } from './platform-contract';
import { createSecureDns, DEFAULT_DOH_URL } from './secure-dns';

export type NetworkPlatformDeps = {
  host: Pick<Host, 'app' | 'session' | 'dialogs'>;
  log: Logger;
  /** In place of the public resolver, for tests. */
  dohUrl?: string | null;
  timers?: Timers;
};

/**
 * Joins the secure DNS, the views and the request helper to one host, behind a frozen object.
 */
export function createNetworkPlatform({
  host,
  log,
  dohUrl,
  timers = systemTimers,
}: NetworkPlatformDeps): NetworkPlatform {
  const { app, dialogs } = host;
  // Sessions that already got their closed route. Without it, a second call for the same key would
  // put that route over the one a caller has set since.
  const testSessions = new WeakSet<Session>();
  // A function, so the session is asked for when a check runs, not when the platform is made.
  const checkSession = () => host.session('hv-doh-check');
  const secureDns = createSecureDns({ app, checkSession, dohUrl: dohUrl ?? DEFAULT_DOH_URL, log });

  return Object.freeze({
    view: createNetworkViews(),
    testSession(key) {
      // Other characters become underscores: "a.b" gives "hv-nettest-a_b".
      const session = host.session(`hv-nettest-${key.replace(/[^A-Za-z0-9-]/g, '_')}`);
      if (testSessions.has(session)) return session;
      testSessions.add(session);
      session.setProxy(FAIL_CLOSED_PROXY).catch((err) => log.error('gagal-tertutup awal sesi gagal dipasang', { err }));
      return session;
    },
    setSecureDns: secureDns.setOn,
    setSecureDnsStrict: secureDns.setStrict,
    checkSecureDns: secureDns.check,
    onSecureDnsFailed: app.onResolverFailed,
    fetchVia: (session, address, options) => fetchVia(timers, session, address, options),
    onProxyLogin(handler) {
      app.loginAsked(({ page, isProxy, host: proxyHost, port, isFirstAttempt: firstAttempt }) => {
        // A website's own login question is not for the proxy handler.
        if (!isProxy) return null;
        try {
          // The handler must cope with null: a request may have no page, or its page may be gone
          // by now.
          const session = page && !page.isDestroyed ? page.session : null;
          const auth = handler({ session, isProxy, host: proxyHost, port, firstAttempt });
          return auth && { user: auth.username, password: auth.password };
        } catch (error) {
          // A handler that throws counts as one without a login, and only the error's name is
          // logged, not its message.
          log.error('penangan login proxy gagal', { err: errName(error) });
          return null;
        }
      });
      // Null takes the handler's place at the host.
      return () => app.loginAsked(null);
    },
    pickWireguardFile: (lang) =>
      dialogs.openFile({
        title: nt(lang, 'dialog.importTitle'),
        filters: [{ name: nt(lang, 'dialog.filterConf'), extensions: ['conf'] }],
        parent: app.focusedWindow() ?? undefined,
      }),
  } satisfies NetworkPlatform);
}
