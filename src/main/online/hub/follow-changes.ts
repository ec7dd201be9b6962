// What the link to the hub does when something else in the application changes.
import type { Settings } from '../../../shared/app/settings';
import { attempt } from '../../../shared/base/attempt';
import { createEndings } from '../../../shared/base/endings';
import type { Unsubscribe } from '../../../shared/base/event';
import type { AiLockGate } from './ai-lock-gate';
import type { HandledFeatures } from './gates/handled-features';
import type { Safe } from './guarded';
import type { HubClientDeps } from './hub-deps';
import type { HubStreams } from './hub-streams';
import type { HubClock } from './link/hub-clock';
import type { HubLink } from './link/hub-link';

export type Followed = Pick<
  HubClientDeps,
  | 'registry'
  | 'runtime'
  | 'neighbours'
  | 'onNotification'
  | 'onSystemResume'
  | 'onSystemSuspend'
  | 'onNetworkOnline'
  | 'log'
>;
export type Followers = {
  link: Pick<HubLink, 'onWake' | 'onSystemSuspend' | 'onOwnerChange'>;
  clock: Pick<HubClock, 'onResume'>;
  streams: Pick<HubStreams, 'inventory' | 'outbox' | 'incoming' | 'inbox' | 'calls'>;
  aiGate: Pick<AiLockGate, 'onChange' | 'onAiServiceChange'>;
  handled: Pick<HandledFeatures, 'teamHandled'>;
  emitStatus(): void;
  safe: Safe;
};

/**
 * Only subscribes and passes on; nothing is done for the state as it is at the time of the call.
 * The returned function ends all the subscriptions made here.
 */
export function followChanges(
  deps: Followed,
  { link, clock, streams, aiGate, handled, emitStatus, safe }: Followers,
): Unsubscribe {
  const { registry, runtime, neighbours, log } = deps;
  const { inventory, outbox, incoming, inbox, calls } = streams;
  const ends = createEndings();

  /** Each step is taken whatever became of the one before: most of them take a permission back. */
  function follow<News extends unknown[]>(
    name: string,
    subscribe: (listener: (...news: News) => void) => Unsubscribe,
    ...steps: Array<(...news: News) => unknown>
  ) {
    // Every step gets its own `safe`, in the order given. One call around the whole loop would
    // lose the steps after a failing one.
    const listener = (...news: News) => {
      for (const step of steps) safe(name, () => step(...news));
    };
    // A source that cannot be subscribed to is logged and the rest are still followed.
    attempt(
      () => {
        const unsubscribe = subscribe(listener);
        ends.add(() => safe(name, unsubscribe));
      },
      (err) => log.error('gagal berlangganan perubahan', { name, err }),
    );
  }
  const followNeighbour = (
    name: 'account' | 'privacyScreen' | 'liveView' | 'sendGuard' | 'owner',
    ...steps: Array<() => unknown>
  ) => follow<[]>(name, (listener) => neighbours[name].onChange(listener), ...steps);

  const tellSoon = () => inventory.changed();
  const tellNow = () => inventory.flushNow();
  const recheckInbox = () => inbox.recheck();
  const recheckCalls = () => calls.changed();

  // Permissions and web control are reported at once, any other change under `ai` by the slower
  // way, and a change elsewhere not at all. The comparison as JSON is reached only when the two
  // named `ai` fields are unchanged.
  function onSettingsChange(next: Settings, previous: Settings) {
    const hasPermissionChanged =
      next.ai.enabled !== previous.ai.enabled || next.ai.forwardIncoming !== previous.ai.forwardIncoming;
    const hasWebChanged =
      next.webControl.enabled !== previous.webControl.enabled ||
      next.privacyScreen.keepAiRunning !== previous.privacyScreen.keepAiRunning;
    // Looks at the new value, not at the change, so with either switch off each change of settings
    // empties the outbox. Events must not wait there to be sent when forwarding is switched on
    // again.
    if (!next.ai.enabled || !next.ai.forwardIncoming) outbox.clear();
    if (hasWebChanged || hasPermissionChanged) tellNow();
    else if (JSON.stringify(next.ai) !== JSON.stringify(previous.ai)) tellSoon();
    // The inbox and the calls are checked again only for the web settings; a change under `ai`
    // alone ends here.
    if (!hasWebChanged) return;
    recheckInbox();
    recheckCalls();
  }

  follow('settings', aiGate.onChange, emitStatus, onSettingsChange);
  // The registry also holds each service's read permission, so events already waiting are sifted
  // again by `retainReadable`.
  follow('registry', registry.onChange, tellSoon, incoming.retainReadable, recheckInbox, recheckCalls);
  follow('runtime', runtime.onChange, tellSoon);
  follow('notifications', deps.onNotification, incoming.onNotification);
  // Locking a service makes it unreadable for the assistant just as a withdrawn permission does,
  // so its waiting events are dropped here too.
  follow('serviceLock', aiGate.onAiServiceChange, incoming.retainReadable, tellNow);

  // The clock comes before the link, so that a link that wakes finds the clock already told. It
  // hears only of the kind `resume`, while the link is woken for every kind. As two steps, the
  // link wakes even if the clock fails.
  follow(
    'resume',
    deps.onSystemResume,
    (kind) => kind === 'resume' && clock.onResume(),
    () => link.onWake('resume'),
  );
  follow('online', deps.onNetworkOnline, () => link.onWake('online'));
  follow('suspend', deps.onSystemSuspend, (kind) => link.onSystemSuspend(kind));

  followNeighbour('account', tellSoon, recheckInbox, recheckCalls);
  followNeighbour('privacyScreen', tellNow, recheckInbox, recheckCalls);
  followNeighbour('liveView', tellNow);
  followNeighbour('sendGuard', tellNow, recheckInbox);
  // Calls are checked before the link hears of the new owner.
  followNeighbour('owner', recheckCalls, () => link.onOwnerChange());
  follow<[]>('calls', (listener) => neighbours.calls.onHubSnapshot(listener), recheckCalls);
  // `teamHandled` is asked at each change and not once at the start, so its answer may change
  // while this subscription lasts.
  follow<[]>(
    'team',
    (listener) => neighbours.team.onInventoryChange(listener),
    () => handled.teamHandled() && tellNow(),
  );
  return ends.endAll;
}
