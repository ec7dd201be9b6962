// Listens to the pages of the services: what is unread, who is signed in, their notifications, dialogs and devices.
import type { App } from '../../../host/api';
import type { Unsubscribe } from '../../../shared/base/event';
import type { Logger } from '../../base/logging/log';
import type { Timers } from '../../base/timing/timers';
import { createServiceMessages, type ServiceMessagesDeps } from '../../services/views/messages/service-messages';
import type { Core } from './create-core';

export type ServicePagesDeps = {
  app: Pick<App, 'onPageCreated'>;
  core: Pick<Core, 'views' | 'runtime' | 'registry' | 'mediaUsage' | 'signIns'>;
  features: {
    calls: ReturnType<ServiceMessagesDeps['calls']>;
  } & { readonly liveView: { onDialog(id: string, text: string): void } };
  notifications: ServiceMessagesDeps['notifications'];
  timers: Timers;
  log: Logger;
};

/** Before the first service opens. */
export function followServicePages({ app, core, features, notifications, timers, log }: ServicePagesDeps): Unsubscribe {
  const { views, runtime, registry, mediaUsage, signIns } = core;
  const messages = createServiceMessages({
    app,
    log,
    timers,
    notifications,
    now: Date.now,
    views,
    runtime,
    calls: () => features.calls,
    onRemoteDialog: (id, text) => features.liveView.onDialog(id, text),
    mediaUsage,
    sessionEvent(event) {
      signIns.forensics.record(event);
      // What was kept of the pages belongs to a session that has ended.
      if (event.kind === 'logged_out' && registry.get(event.svc)) signIns.snapshots.invalidate(event.svc);
    },
  });
  messages.start();
  return messages.stop;
}
