// Puts together what the desktop tells the hub unasked: inventory, events, inboxes and calls.
import type { InboxObserver } from '../../../shared/assistant/inbox-observation';
import { HUB_FEATURE_EVENTS, HUB_FEATURE_INBOX } from '../../../shared/online/hub-contract';
import { type CallFrame, callFrameProblems } from '../../../shared/sharing/call-frame';
import { uuidv7 } from '../../base/ids/uuidv7';
import type { QuietLog } from '../../base/limits/quiet-log';
import type { AiLockGate } from './ai-lock-gate';
import { CallsHubSync } from './calls/calls-hub-sync';
import type { PairedDevice } from './device/paired-device';
import { EventOutbox } from './events/event-outbox';
import { createIncomingMessages } from './events/incoming-messages';
import type { AccessGates } from './gates/access-gates';
import type { HandledFeatures } from './gates/handled-features';
import type { HubFeatures } from './gates/hub-features';
import type { HubClientDeps, HubNeighbours } from './hub-deps';
import { InboxWatchManager } from './inbox/inbox-watch';
import { buildInventoryFrame } from './inventory/inventory-frame';
import { type InventorySources, inventoryServices, inventoryUnreadUnit } from './inventory/inventory-services';
import { InventorySync } from './inventory/inventory-sync';
import type { HubClock } from './link/hub-clock';
import type { HubLink } from './link/hub-link';
import type { OptionalFrameType } from './link/suppressions';
import type { HubTiming } from './timing';

/** What they tell of. */
export type StreamSources = Pick<
  HubClientDeps,
  'appInfo' | 'registry' | 'runtime' | 'commands' | 'now' | 'timers' | 'log'
> & { neighbours: Pick<HubNeighbours, 'sendGuard' | 'calls'> };
/** How it reaches the hub, and what decides whether it may. */
export type StreamParts = {
  link: Pick<HubLink, 'linkId' | 'sendFrame'>;
  clock: HubClock;
  hub: HubFeatures;
  handled: Pick<HandledFeatures, 'inventoryParts'>;
  gates: AccessGates;
  aiGate: Pick<AiLockGate, 'get' | 'aiBlockedService'>;
  device: Pick<PairedDevice, 'isPaired'>;
  inboxObserver(): InboxObserver;
  timing: HubTiming;
  quiet: QuietLog;
};
export type HubStreams = ReturnType<typeof createHubStreams>;

export function createHubStreams(
  { appInfo, registry, runtime, commands, neighbours, now, timers, log }: StreamSources,
  { link, clock, hub, handled, gates, aiGate, device, inboxObserver, timing, quiet }: StreamParts,
) {
  const send = link.sendFrame;
  const aiBlockedFor = aiGate.aiBlockedService;
  const sources: InventorySources = {
    registry,
    runtime,
    executor: commands,
    appInfo,
    aiBlockedFor,
    log: log.child('inventory'),
  };

  const inventory = new InventorySync({
    build: () =>
      buildInventoryFrame(
        sources,
        hub.limits().maxInventoryServices,
        !aiGate.get().ai.enabled,
        { supported: hub.webSupported(), webControl: gates.effectiveWebControl() },
        {
          ...handled.inventoryParts(),
          ...(hub.lists(HUB_FEATURE_INBOX) && { unreadUnit: (id) => inventoryUnreadUnit(sources, id) }),
          ...(hub.lists(HUB_FEATURE_EVENTS) && { forwardsMessages: aiGate.get().ai.forwardIncoming }),
        },
      ),
    send,
    debounceMs: timing.inventoryDebounceMs,
    timers,
    log: sources.log,
  });

  const outbox = new EventOutbox({
    send,
    clock,
    maxAgeMs: timing.eventMaxAgeMs,
    now,
    timers,
    log: log.child('events'),
  });
  const incoming = createIncomingMessages({
    outbox,
    registry,
    mayForward() {
      const { enabled, forwardIncoming } = aiGate.get().ai;
      // Before the first hello nobody knows whether the hub takes events, so they wait.
      const isWanted = enabled && forwardIncoming && hub.lists(HUB_FEATURE_EVENTS) !== false;
      return isWanted && device.isPaired() && !gates.versionUnsupported();
    },
    aiBlockedFor,
    eventsAllowed: gates.eventsAllowed,
    observeIncoming: (id, chat, atMs) => neighbours.sendGuard.observeIncoming(id, chat, atMs),
    now,
    log,
  });

  const inbox = new InboxWatchManager({
    send,
    observer: inboxObserver,
    gate: gates.inboxGate,
    known: (id) => gates.knownService(id) !== null,
    hubNow: clock.hubNow,
    toHub: clock.toHub,
    newEpoch: () => uuidv7(now()),
    now,
    timers,
    log: log.child('inbox'),
  });

  function sendCallFrame(frame: CallFrame): boolean {
    if (link.linkId() === null || !hub.callsSupported()) return false;
    const problems = callFrameProblems(frame).slice(0, 3);
    if (problems.length > 0) quiet.warn('call-out', 'frame call tidak sah tidak dikirim', { problems });
    return problems.length === 0 && send(frame);
  }
  const calls = new CallsHubSync({
    send: sendCallFrame,
    enabled: hub.callsSupported,
    gate: gates.callsGate,
    snapshot: () => neighbours.calls.hubSnapshot(),
    account: gates.knownService,
    now,
    timers,
    log: log.child('calls'),
  });

  const openInventory = () => inventory.connected(hub.inventorySupported());
  const openInbox = () => inbox.connected(hub.inboxSupported());
  const openEvents = (linkId: number) => outbox.connected(linkId, hub.eventsSupported(), hub.limits().eventsPerMinute);

  return Object.freeze({
    inventory,
    outbox,
    incoming,
    inbox,
    calls,
    sendCallFrame,
    listServices: (isWeb: boolean) => inventoryServices(sources, 10_000, isWeb),

    connected(linkId: number) {
      openInbox(); // before the inventory, which invites the hub to ask for an inbox
      openInventory();
      openEvents(linkId);
      calls.connected();
    },
    disconnected() {
      for (const stream of [inventory, outbox, inbox, calls]) stream.disconnected();
    },
    /** A type of frame may be sent again, on a link that began without it. */
    reopen(type: OptionalFrameType, linkId: number) {
      if (type === 'event') openEvents(linkId);
      if (type === 'inbox') openInbox();
      if (type === 'call') calls.changed();
      if (type === 'inventory') openInventory();
      else inventory.changed();
    },
  });
}
