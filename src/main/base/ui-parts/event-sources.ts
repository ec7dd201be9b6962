// Where the events for the main window's page come from. Most sources are simply a module's own `onChange`.

import { createEndings } from '../../../shared/base/endings';
import type { Unsubscribe } from '../../../shared/base/event';
import type { Payload } from '../../../shared/bridge/message-types';
import type { EventChannel } from '../../../shared/bridge/ui-messages';
import type { Push } from './event-pusher';

/** Calls back with the payload of each event until the subscription ends. */
export type EventSource<Channel extends EventChannel> = (push: (payload: Payload<Channel>) => void) => Unsubscribe;
export type EventSources = { readonly [Channel in EventChannel]?: EventSource<Channel> };

export function pushEvents(sources: readonly EventSources[], push: Push): Unsubscribe {
  const entries = sources.flatMap(
    (source) => Object.entries(source) as Array<[EventChannel, EventSource<EventChannel>]>,
  );
  const ends = createEndings(entries.map(([channel, follow]) => follow((payload) => push(channel, payload))));
  return ends.endAll;
}
