// Gives call detection a place in the application.
import { createCallService } from '../../sharing/calls/call-service';
import type { CallService } from '../../sharing/calls/contract';
import { callsUiPart } from '../../sharing/calls/ui-part';
import type { Feature, FeatureDeps } from './feature';

export function wireCalls(deps: FeatureDeps): Feature<CallService, 'calls'> {
  const { core, desktop, features, showWindow, lang, now, timers, log } = deps;
  const { settings, registry, runtime, views } = core;
  // `neighbours` is the whole feature set. Handing it over makes none of the features, since each
  // getter makes its feature when it is read. The call service should therefore read a neighbour
  // when it needs it, not while it is created.
  const calls = createCallService({
    settings,
    registry,
    runtime,
    views,
    notifications: desktop.notifications,
    neighbours: features,
    showWindow,
    lang,
    now,
    timers,
    log: log.child('calls'),
  });
  return { service: calls, ui: callsUiPart(calls), viewHook: calls.viewHook, start: calls.start, stop: calls.stop };
}
