// The switch that lets the web dashboard control this application.
import { attempt } from '../../../../shared/base/attempt';
import { CoreError } from '../../../../shared/base/core-error';
import type { WebControlState } from '../../../../shared/online/account-state';
import type { SettingsService } from '../../../base/settings/settings-service';
import type { ServiceRegistry } from '../../../services/registry/registry';
import type { HubClient } from '../../hub/contract';
import type { AccountContext } from '../account-context';
import type { SessionKeeper } from '../session/session-keeper';

/**
 * The switch itself lives in the settings and the reading permissions in the registry; the hub
 * tells whether it supports the control and is asked to refresh after a change.
 */
export type WebControlDeps = {
  sessions: SessionKeeper;
  settings: Pick<SettingsService, 'get' | 'update'>;
  registry: Pick<ServiceRegistry, 'list' | 'update'>;
  hub: () => Pick<HubClient, 'status' | 'refreshInventory'>;
};

export function createWebControl({ text, log, publish }: AccountContext, deps: WebControlDeps) {
  const { sessions, settings, registry, hub } = deps;

  function state(): WebControlState {
    const { enabled, initialized } = settings.get().webControl;
    const { connection, device, webControlSupported } = hub().status();
    const isKnown = connection === 'connected' && Boolean(device?.accountId);
    // Null means not known yet: the hub is not connected, or its device has no account. Once
    // known, a missing webControlSupported counts as false.
    return { enabled, initialized, hubSupported: isKnown ? webControlSupported === true : null };
  }

  /** Only the first time ever; sending always needs the person's own word for each service. */
  function allowReading() {
    const locked = settings.get().lock.services;
    for (const { id, web } of registry.list()) {
      // A service that already has web permissions keeps them, and a locked one gets none.
      if (web || locked.includes(id)) continue;
      // Tried service by service, so one failure is logged and the rest still get their
      // permission.
      attempt(
        () => registry.update(id, { web: { read: true, send: false } }),
        (err) => log.warn('izin web layanan gagal diatur', { id, err }),
      );
    }
  }

  return Object.freeze({
    state,
    set(enabled: boolean) {
      // Only switching on needs a session; switching off works signed out too.
      if (enabled && !sessions.get()) throw new CoreError('invalid_argument', text('webControlNeedsAccount'));
      // Must run before the update below sets initialized, or the first permissions would never be
      // given.
      if (enabled && !settings.get().webControl.initialized) allowReading();
      // Switching off sends no initialized value, so switching on again does not hand out
      // permissions a second time.
      settings.update({ webControl: enabled ? { enabled, initialized: true } : { enabled } });
      // Comes last of the changes, so the hub refreshes with the new permissions and switch in
      // place.
      hub().refreshInventory();
      log.info('kendali dari web diatur', { enabled });
      publish();
      return state();
    },
  });
}
