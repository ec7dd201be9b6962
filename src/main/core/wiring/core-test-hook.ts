// Lets an end-to-end test, through a debugger on the core, see what the page was told, close the gates of the services'
// views and join those views.
import { publishTestHook } from '../../base/development/test-hook';
import type { Logger } from '../../base/logging/log';
import type { Push } from '../../base/ui-parts/event-pusher';
import type { MainWindowController } from '../../desktop/window/main-window';
import type { GateOverrides } from '../../services/views/gates/gate-sources';
import type { FeatureHook } from '../../services/views/hooks/feature-hook';
import type { Features } from '../features/feature-list';
import type { Core } from './create-core';
import type { DesktopParts } from './desktop-parts';

const EVENTS_KEPT = 500;

export type CoreTestHook = ReturnType<typeof createCoreTestHook>;

export function createCoreTestHook(log: Pick<Logger, 'warn'>) {
  const pushed: Array<{ channel: string; payload: unknown }> = [];
  const viewHooks: FeatureHook[] = [];
  let closedGates: GateOverrides = {};

  return Object.freeze({
    /** They come after those of the features. */
    viewHooks,
    closedGates: () => closedGates,

    recording(push: Push): Push {
      return (channel, payload) => {
        pushed.push({ channel, payload });
        if (pushed.length > EVENTS_KEPT) pushed.shift();
        push(channel, payload);
      };
    },

    publish(parts: { core: Core; desktop: DesktopParts; features: Features; window: MainWindowController['window'] }) {
      publishTestHook('__hvCoreTest', {
        ...parts,
        pushed: () => pushed,
        closeGates(gates: GateOverrides) {
          closedGates = gates;
          parts.core.views.refreshGates();
        },
        joinViews: (hook: FeatureHook) => void viewHooks.push(hook),
      });
      log.warn('hook uji E2E aktif (HV_E2E=1)');
    },
  });
}
