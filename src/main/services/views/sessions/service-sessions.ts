// The storage session of each service. Its handlers are set up once, before the service's first view.
import type { Session } from '../../../../host/api';
import { errName } from '../../../../shared/base/error-name';
import type { ServiceInstance } from '../../../../shared/services/service';
import type { CaptureRequests } from '../capture/capture-requests';
import type { HookContext } from '../hooks/feature-hook';
import { partitionOf } from '../hooks/hook-runner';
import type { PermissionHandlers } from '../permissions/permission-handlers';
import type { HookRecovery } from '../recovery/hook-recovery';
import { createRequestMuxes, type WebRequestMux } from '../requests/request-mux';
import type { ViewsDeps } from '../views-deps';

export type ServiceSessions = ReturnType<typeof createServiceSessions>;
export type ServiceSessionsDeps = {
  application: Pick<ViewsDeps, 'host' | 'getDefinition' | 'sessionKeeper' | 'downloads' | 'log' | 'now'>;
  permissions: Pick<PermissionHandlers, 'request' | 'check'>;
  captures: Pick<CaptureRequests, 'capture'>;
  hookRecovery: Pick<HookRecovery, 'failClosedByNetwork'>;
};

export function createServiceSessions(deps: ServiceSessionsDeps) {
  const { application, permissions, captures } = deps;
  const { host, getDefinition, log, now } = application;
  const muxOf = createRequestMuxes(log.child('webrequest'), now);
  /** A service keeps its session after its view has closed, so that its data can be cleared. */
  const sessions = new Map<string, Session>();

  function configure(id: string, session: Session) {
    try {
      application.sessionKeeper.attach(id, session);
    } catch (error) {
      log.warn('penjaga sesi layanan gagal dipasang', { id, errName: errName(error) });
    }
    session.permissionAsked((question) => permissions.request(id, question));
    session.permissionChecked((question) => permissions.check(id, question));
    session.captureAsked((question) => captures.capture(id, question));
    application.downloads.attach(session);
  }

  return Object.freeze({
    /** The service's session, ready for a view. */
    open(id: string): Session {
      const session = host.session(partitionOf(id));
      const isNew = sessions.get(id) !== session;
      sessions.set(id, session);
      if (isNew) configure(id, session);
      return session;
    },
    /** Null while the service was not opened in this run. */
    of: (id: string): Session | null => sessions.get(id) ?? null,
    all: (): Session[] => [...new Set(sessions.values())],
    muxFor(id: string): WebRequestMux | null {
      const session = sessions.get(id);
      return session ? muxOf(session) : null;
    },
    /** Should the service come back under its old id, its session is set up anew. */
    forget: (id: string) => void sessions.delete(id),

    /** What a feature hook gets to work with. */
    sessionCtx: (instance: ServiceInstance, session: Session): HookContext => ({
      instance,
      definition: getDefinition(instance.type),
      partition: partitionOf(instance.id),
      session,
      webRequest: muxOf(session),
      failClosed: (networkCode) => deps.hookRecovery.failClosedByNetwork(instance.id, networkCode),
    }),
  });
}
