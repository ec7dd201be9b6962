// What follows from each thing that the engine reports.

import { hvChatServerProblem } from '../../../../shared/chat/chat-records';
import { DETAIL_PATTERN } from '../../../../shared/chat/chat-result';
import type { EngineEventName, EngineEventParams } from '../../../../shared/chat/engine-protocol';
import type { HvChatEvent } from '../../../../shared/chat/hvchat-events';
import type { Logger } from '../../../base/logging/log';
import type { EngineEvent } from '../../engine/contract';
import type { ConversationIndex } from '../data/conversation-index';
import type { createChatNotifier } from '../notices/chat-notifier';
import type { DiscardedView } from '../sending/discarded-view';
import type { PendingQueue } from '../sending/pending-queue';
import type { BetaAccess } from '../slot/beta-access';
import type { SlotState } from '../slot/slot-state';
import type { AccountCore } from './account-core';
import type { DeviceAlerts } from './device-alerts';
import type { DeviceApproval } from './device-approval';
import type { EngineRun } from './engine-run';
import type { EngineStatus } from './engine-status';
import type { OwnOffer } from './own-offer';

export type EngineEventsDeps = {
  core: AccountCore;
  state: Pick<SlotState, 'read' | 'patch'>;
  index: Pick<ConversationIndex, 'upsert' | 'remove'>;
  beta: Pick<BetaAccess, 'refresh'>;
  tellPage: (event: HvChatEvent) => void;
  notifier: ReturnType<typeof createChatNotifier>;
  queue: PendingQueue;
  discarded: DiscardedView;
  status: Pick<EngineStatus, 'refreshStatusSoon'>;
  alerts: DeviceAlerts;
  offer: OwnOffer;
  approval: DeviceApproval;
  /**
   * A function, so the engine run is looked up only when an event needs it and may be created
   * after this object.
   */
  run: () => Pick<EngineRun, 'cancelRestart' | 'noteFatal'>;
  log: Logger;
};

export function createEngineEvents(deps: EngineEventsDeps) {
  const { core, state, index, tellPage, notifier, queue, discarded, status, alerts, offer, approval, log } = deps;

  function onMessage({ message, notify }: EngineEventParams<'event.message'>) {
    if (message.outgoing) {
      // A message of our own goes to the queue first, because its answer decides whether anything
      // else happens. Incoming messages skip this step.
      const fate = queue.stored(message.conversation_id, message.client_msg_id);
      // A message that the user has discarded and that is not shown ends here: no status refresh,
      // no notice and nothing for the page.
      if (fate === 'discarded' && !discarded.isShown(message)) return;
      status.refreshStatusSoon();
    }
    notifier.onMessage(message, notify);
    tellPage({ type: 'message', message });
  }

  function onConversation({ conversation }: EngineEventParams<'event.conversation'>) {
    // Renamed because state already means the slot's state in this scope.
    const { conversation_id: id, state: condition } = conversation;
    // The index comes first and takes the engine's own record, so lookups made by the following
    // steps find the new facts. The page gets the version adjusted for discarded messages.
    index.upsert(conversation);
    tellPage({ type: 'conversation', conversation: discarded.conversation(conversation) });
    // The queue hears of 'active', 'left' and 'removed' only. Any other condition changes just the
    // index and the page.
    if (condition === 'active') queue.conversationActive(id);
    if (condition === 'left' || condition === 'removed') queue.conversationLeft(id);
  }

  function onSessionEnded({ reason }: EngineEventParams<'event.sessionEnded'>) {
    // Set before anything else: from now on takeExit() in engine-run.ts does not count the
    // engine's exit as a failure, and showReady() would choose the phase 'ended'.
    core.isEnded = true;
    deps.run().cancelRestart();
    // Neither a previewed device nor an offer of our own can be completed in an ended session, so
    // neither is kept.
    approval.forget();
    offer.forgetOffer();
    if (reason === 'identity_reset') log.warn('HV Chat berhenti: server melaporkan reset identitas akun sendiri');
    // Not awaited and its failure ignored: the phase changes at once, whatever comes of the
    // refresh.
    if (reason === 'account_suspended') void deps.beta.refresh(true).catch(() => {});
    const idle = { connection: 'offline', retryInMs: null, link: null } as const;
    state.patch({ phase: 'ended', sessionEnded: reason, ...idle });
  }

  // The mapped type demands a handler for every event name, so a name added to the protocol does
  // not compile until it is handled here.
  const handlers: { readonly [Name in EngineEventName]: (params: EngineEventParams<Name>) => void } = {
    'event.connection'({ state: connection, retry_in_ms }) {
      state.patch({ connection, retryInMs: retry_in_ms ?? null });
      status.refreshStatusSoon();
    },
    'event.message': onMessage,
    'event.conversation': onConversation,
    'event.conversationRemoved'(params) {
      // Removed from the index before the queue and the page are told, so neither can still look
      // up the old facts there.
      index.remove(params.conversation_id);
      queue.conversationRemoved(params.conversation_id);
      tellPage({ type: 'conversationRemoved', ...params });
    },
    'event.typing': (params) => tellPage({ type: 'typing', ...params }),
    'event.integrity': (params) => tellPage({ type: 'integrity', ...params }),
    'event.identityChanged': (params) => tellPage({ type: 'identityChanged', ...params }),
    'event.devices'({ devices, added }) {
      if (state.read().phase === 'needs_enroll') status.refreshStatusSoon(); // this computer may have been let in
      alerts.take(devices, added);
    },
    'event.link': offer.onLinkEvent,
    'event.sessionEnded': onSessionEnded,
    'event.fatal'({ class: given }) {
      // The text comes from the engine, so it is logged only when it has the expected form;
      // otherwise 'lain' is logged. noteFatal gets it unchanged, because fail() compares it with
      // 'store_damaged'.
      log.warn('engine HV Chat melapor fatal', { class: DETAIL_PATTERN.test(given) ? given : 'lain' });
      // Must come before the stop, since the exit leads to fail(), which reads it. The host is
      // stopped directly and not by stopEngine(), which would raise the run number and make
      // takeExit() ignore this exit.
      deps.run().noteFatal(given);
      void core.host?.stop(); // its exit counts as a failure
    },
  };
  // Looking a handler up by name loses the tie between name and params for the type checker. The
  // cast restores the call; the tie itself rests on the EngineEvent given.
  return ({ name, params }: EngineEvent) => (handlers[name] as (params: unknown) => void)(params);
}

/** For the sends that wait, once the engine has told all its conversations. */
export const fateIn = (index: Pick<ConversationIndex, 'info'>) => (conversationId: string) => {
  // A conversation that the index does not know gives state null and no server problem, so the
  // caller can tell it apart from one that was left.
  const facts = index.info(conversationId);
  return { state: facts?.state ?? null, hasServerProblem: facts !== null && hvChatServerProblem(facts) };
};
