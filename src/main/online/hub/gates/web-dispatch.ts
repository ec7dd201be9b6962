// Carries out the commands that only the dashboard may send. It reads the saved switch of the assistant, not the one
// that the lock holds off.
import * as v from 'valibot';
import { attempt } from '../../../../shared/base/attempt';
import { AppStatusLiveViewSchema, AppStatusUpdateSchema } from '../../../../shared/online/hub-frames';
import type { HubClientDeps } from '../hub-deps';
import type { WebDispatchDeps } from '../remote-commands';
import { buildAppStatus } from './app-status';

type Deps = Pick<
  HubClientDeps,
  'appInfo' | 'startedAt' | 'settings' | 'registry' | 'runtime' | 'reloadService' | 'neighbours' | 'now'
>;

/** A part that fails or breaks its rules must not cost the rest of the answer. */
const checkedPart = (schema: v.GenericSchema, read: () => unknown) =>
  attempt(
    () => v.parse(schema, read()),
    () => null,
  );

export function webDispatchDeps(deps: Deps, webControlEnabled: () => boolean): WebDispatchDeps {
  const { appInfo, startedAt, settings, registry, runtime, reloadService, now } = deps;
  const { lock, network, updates, liveView } = deps.neighbours;

  return {
    webControlEnabled,
    reloadService,

    lockApp() {
      const { configured, problem } = lock.status();
      if (!configured || problem) return false;
      lock.lockAppNow('remote'); // also when only services are protected
      if (!lock.isLocked()) throw new Error('aplikasi tidak terkunci setelah perintah kunci');
      return true;
    },

    setAiPaused: (isPaused) => !settings.update({ ai: { enabled: !isPaused } }).ai.enabled,

    appStatus() {
      const saved = settings.get();
      return {
        ...buildAppStatus({
          appInfo,
          uptimeS: (now() - startedAt) / 1_000,
          locked: lock.isLocked(),
          paused: !saved.ai.enabled,
          services: registry.list(),
          stateOf: runtime.get,
          defaultProfileId: saved.network.defaultProfileId,
          profiles: network.list(),
          statuses: network.statuses(),
        }),
        update: checkedPart(AppStatusUpdateSchema, updates.appStatus),
        live_view: checkedPart(AppStatusLiveViewSchema, liveView.appStatus),
      };
    },

    appUpdate: updates.remoteUpdate,
  };
}
