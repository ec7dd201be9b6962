// Puts together what the desktop tells the hub unasked: inventory, events, inboxes and calls.
import type { InboxObserver } from '../../../shared/assistant/inbox-observation';
import { attempt } from '../../../shared/base/attempt';
import { HUB_FEATURE_EVENTS, HUB_FEATURE_INBOX } from '../../../shared/online/hub-contract';
import { type CallFrame, callFrameProblems } from '../../../shared/sharing/call-frame';
import { uuidv7 } from '../../base/ids/uuidv7';
import type { QuietLog } from '../../base/limits/quiet-log';
import type { AiLockGate } from './ai-lock-gate';
import { CallsHubSync } from './calls/calls-hub-sync';
import { EventOutbox } from './events/event-outbox';
import { createIncomingMessages } from './events/incoming-messages';
import type { Forwarding } from './forwarding/forwarding';
import type { AccessGates } from './gates/access-gates';
import type { HandledFeatures } from './gates/handled-features';
import type { HubFeatures } from './gates/hub-features';
import type { HubClientDeps } from './hub-deps';
import { InboxWatchManager } from './inbox/inbox-watch';
import { buildInventoryFrame } from './inventory/inventory-frame';
import type { InventoryParts } from './inventory/inventory-parts';
import { type InventorySources, inventoryServices, inventoryUnreadUnit } from './inventory/inventory-services';
import { InventorySync } from './inventory/inventory-sync';
import type { HubClock } from './link/hub-clock';
import type { HubLink } from './link/hub-link';
import type { OptionalFrameType } from './link/suppressions';
import type { HubTiming } from './timing';

export type HubStreamParts = {
  link: Pick<HubLink, 'linkId' | 'sendFrame'>;
  hub: HubFeatures;
  handled: HandledFeatures;
  gates: AccessGates;
  aiGate: AiLockGate;
  config: Forwarding['config'];
  isPaired(): boolean;
  inboxObserver(): InboxObserver;
  clock: HubClock;
  timing: HubTiming;
  quiet: QuietLog;
};
export type HubStreams = ReturnType<typeof createHubStreams>;

export function createHubStreams(deps: HubClientDeps, parts: HubStreamParts) {
  const { appInfo, registry, runtime, commands, neighbours, now, timers, log } = deps;
  const { link, hub, handled, gates, aiGate, config, isPaired, clock, timing, quiet } = parts;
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

  function readPart<Part>(read: () => Part, failure: string): Part | null {
    return attempt(read, (err) => {
      quiet.warn(failure, failure, { err });
      return null;
    });
  }

  function optionalInventoryParts(): InventoryParts {
    const applied = config.appliedVersions();
    const team =
      handled.teamHandled() &&
      readPart(() => neighbours.team.inventoryTeam(), 'inventory tim tidak terbaca; tidak dikirim');
    const live =
      hub.liveViewSupported() &&
      handled.liveViewHandled() &&
      readPart(() => neighbours.liveView.inventory(), 'inventory Tampilan Langsung tidak terbaca; dilaporkan mati');
    const guardExtras = (id: string) =>
      readPart(() => neighbours.sendGuard.inventoryExtras(id), 'field pagar kirim inventory tidak terbaca') ?? {};
    return {
      features: handled.appFeatures(),
      ...(applied && { config: applied }),
      ...(hub.lists(HUB_FEATURE_INBOX) && { unreadUnit: (id) => inventoryUnreadUnit(sources, id) }),
      ...(team && { team }),
      ...(live !== false && live?.liveView
        ? { liveView: { record: live.liveView, permission: (id) => live.permissions[id] } }
        : {}),
      ...(hub.automationPolicySupported() && handled.guardActive() && { sendGuard: guardExtras }),
    };
  }

  const inventory = new InventorySync({
    build() {
      const web = { supported: hub.webSupported(), webControl: gates.effectiveWebControl() };
      const isPaused = !aiGate.get().ai.enabled;
      return buildInventoryFrame(sources, hub.limits().maxInventoryServices, isPaused, web, optionalInventoryParts());
    },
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
      return isWanted && isPaired() && !gates.versionUnsupported();
    },
    aiBlockedFor,
    eventsAllowed: gates.eventsAllowed,
    observeIncoming: (id, chat, atMs) => neighbours.sendGuard.observeIncoming(id, chat, atMs),
    now,
    log,
  });

  const inbox = new InboxWatchManager({
    send,
    observer: parts.inboxObserver,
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
    if (link.linkId() === null || !handled.callsHandled()) return false;
    const problems = callFrameProblems(frame).slice(0, 3);
    if (problems.length > 0) quiet.warn('call-out', 'frame call tidak sah tidak dikirim', { problems });
    return problems.length === 0 && send(frame);
  }
  const calls = new CallsHubSync({
    send: sendCallFrame,
    enabled: handled.callsHandled,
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
