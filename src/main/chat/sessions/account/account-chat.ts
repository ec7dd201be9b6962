// The chat of one account, from the moment it is wanted until it ends.
import { join } from 'node:path';
import type { HvChatResult } from '../../../../shared/chat/chat-result';
import type { EngineResult } from '../../../../shared/chat/engine-protocol';
import type { HvChatEvent } from '../../../../shared/chat/hvchat-events';
import { HVCHAT_NO_UNSENT } from '../../../../shared/chat/hvchat-state';
import type { HvChatProfile } from '../../../../shared/chat/server-answers';
import type { StepChain } from '../../../base/timing/step-chain';
import type { EngineHost } from '../../engine/contract';
import type { ChatApi } from '../api/chat-api';
import type { HvChatSessionDeps } from '../contract';
import { DB_FILE } from '../data/chat-folder';
import { createConversationIndex } from '../data/conversation-index';
import { loadDbKey } from '../data/db-key';
import { setBetaMarker } from '../data/markers';
import { createAccountPeople } from '../people/account-people';
import { createAccountSends } from '../sending/account-sends';
import type { BetaAccess } from '../slot/beta-access';
import type { ChatScreen } from '../slot/chat-screen';
import type { SlotState } from '../slot/slot-state';
import type { TokenStore } from '../slot/token-store';
import { createAccountConversations } from './account-conversations';
import { createAccountCore } from './account-core';
import { createChatIdentity } from './chat-identity';
import { createDeviceAlerts } from './device-alerts';
import { createDeviceApproval } from './device-approval';
import { createEngineEvents, fateIn } from './engine-events';
import { createEngineRun, type EngineRun } from './engine-run';
import { createEngineStatus } from './engine-status';
import { createEnrolment } from './enrolment';
import { createOwnOffer } from './own-offer';
import type { SystemProxy } from './system-proxy';
import { createTokenDesk } from './token-desk';

/**
 * Builds the parts that make up one account's chat, wires them together and returns them with the
 * steps of its life. The parts share `core`, which says whether the chat may go on, the slot's
 * `state` and the conversation `index`. `run` brings up the engine; its events and readiness are
 * passed from there to the sending queue, the status and the alerts. `pause` keeps the chat for a
 * later `resume`, while `end` clears what it showed and disposes of it. Either may be announced by
 * `halt`, so that waits are cut short early.
 */
export type AccountChat = ReturnType<typeof createAccountChat>;
export type AccountChatDeps = {
  accountId: string;
  folder: string;
  surroundings: Pick<
    HvChatSessionDeps,
    | 'userData'
    | 'clientVersion'
    | 'endpoint'
    | 'engineFactory'
    | 'startGate'
    | 'secrets'
    | 'lang'
    | 'notify'
    | 'previewAllowed'
    | 'showSystemNotification'
    | 'showWindow'
    | 'timers'
    | 'now'
    | 'random'
    | 'log'
  >;
  isStarted: () => boolean;
  signedIn: () => string | null;
  state: SlotState;
  screen: ChatScreen;
  api: ChatApi;
  beta: BetaAccess;
  tokenStore: TokenStore;
  steps: StepChain;
  /** Every engine of the slot that still runs. */
  engines: Set<EngineHost>;
  readProxy: SystemProxy;
  /** While nobody may read it, an event is lost: the page reads everything again afterwards. */
  tellPage: (event: HvChatEvent) => void;
  openConversation: (id: string) => void;
  readOwnProfile: () => Promise<HvChatResult<HvChatProfile>>;
  noteOwnProfile: (profile: HvChatProfile) => void;
  /** Ends this chat, deletes its folder and begins anew. */
  startOver: () => Promise<void>;
  /** The engine's program is gone. */
  onEngineMissing: () => void;
};

/**
 * The order of construction matters: a part can be handed over directly only if it was created
 * further up. Where two parts need each other, the earlier one gets a function that looks the
 * later one up when called.
 */
export function createAccountChat(deps: AccountChatDeps) {
  const { accountId, folder, surroundings, state, screen, api, beta, steps, tellPage } = deps;
  const { userData, endpoint, notify, secrets, timers, now, random, log } = surroundings;
  const { isGated } = screen;
  // The phase is read anew on each call, since a value taken here would stay at what it was during
  // construction.
  const core = createAccountCore({ accountId, folder, isGated, phase: () => state.read().phase });

  const index = createConversationIndex(state.patch);
  const sends = createAccountSends({ core, state, index, tellPage, secrets, timers, now, log });
  const { queue, discarded } = sends;
  const conversations = createAccountConversations({ core, index, discarded, isGated });
  const { peers, notifier } = createAccountPeople({
    core,
    api,
    beta,
    index,
    conversations,
    screen,
    openConversation: deps.openConversation,
    lang: surroundings.lang,
    notify,
    previewAllowed: surroundings.previewAllowed,
    showSystemNotification: surroundings.showSystemNotification,
    showWindow: surroundings.showWindow,
    secrets,
    timers,
    now,
    log,
  });

  const identity = createChatIdentity({
    core,
    api,
    readOwnProfile: deps.readOwnProfile,
    // `run` is declared further down. Reading it here directly would throw, so `identity` gets a
    // function and must not call it while it is being created.
    run: () => run,
    steps,
    state,
    beta,
    noteOwnProfile: deps.noteOwnProfile,
    startOver: deps.startOver,
    secrets,
    timers,
    random,
    log,
  });
  const tokens = createTokenDesk({
    core,
    store: deps.tokenStore,
    api,
    signedIn: deps.signedIn,
    phase: () => state.read().phase,
    beta,
    onForeignToken: identity.checkSoon,
    timers,
    log,
  });

  const status = createEngineStatus({
    core,
    state,
    userData,
    loadConversations: conversations.load,
    // `offer` and `approval` are created after `status`, because `offer` needs it. These arrows
    // put off the access until enrolment really changes.
    onEnrolled: () => offer.forget(),
    onUnenrolled: () => approval.forget(),
    timers,
    now,
    log,
  });
  const offer = createOwnOffer({ core, state, identity, status, timers, now, log });
  const approval = createDeviceApproval({ core, state, isGated, now, log });
  const alerts = createDeviceAlerts({
    core,
    deliver: tellPage,
    canShow: screen.canShow,
    windowFocused: screen.isFocused,
    timers,
    log,
  });
  const enrolment = createEnrolment({ core, state, tokens, identity, status, beta, log });

  // Takes over the first status of a new engine. A device that is not enrolled stops after that;
  // otherwise the conversations are loaded before the queue is told that it may work with this
  // engine.
  async function onReady(host: EngineHost, first: EngineResult<'status.read'>) {
    status.takeFirst(host, first);
    if (!first.enrolled) return;
    const isLoaded = await conversations.load(host);
    // Loading took time. The chat may have been halted or another engine may have taken over, and
    // the queue must not be started for the old one.
    if (core.isHalted() || !core.runs(host)) return;
    // What becomes of queued messages is judged by the index, so this is skipped if the list
    // failed to load. The queue is told that the engine is ready in both cases.
    if (isLoaded) queue.syncConversations(fateIn(index));
    queue.engineReady();
  }

  // Set again with each key load and cleared by `takeHint`, so the hint is given at most once in
  // between.
  let isHintDue = true;
  // The type is written out because the initializer refers to `run` itself, and inference would go
  // round in a circle.
  const run: EngineRun = createEngineRun({
    core,
    state,
    engineFactory: surroundings.engineFactory,
    endpoint,
    dbPath: join(folder, DB_FILE),
    clientVersion: surroundings.clientVersion,
    readProxy: deps.readProxy,
    loadKey() {
      const key = loadDbKey(folder, secrets, log);
      // The marker is written only when the key could be read and this very account has been
      // granted access; a failed key load leaves the folder's marker as it is.
      if (key.kind === 'ok' && beta.isGranted(accountId)) setBetaMarker(folder, true, log);
      isHintDue = true;
      return key;
    },
    ensureChatId: identity.ensure,
    startGate: surroundings.startGate,
    isStarted: deps.isStarted,
    engines: deps.engines,
    onEvent: createEngineEvents({
      core,
      state,
      index,
      beta,
      tellPage,
      notifier,
      queue,
      discarded,
      status,
      alerts,
      offer,
      approval,
      run: () => run,
      log,
    }),
    onTokenGet: tokens.tokenFor,
    // Drops a pending approval and the offer, using `forgetOffer` here rather than the `forget`
    // that `pause` and `end` call.
    onFresh() {
      approval.forget();
      offer.forgetOffer();
    },
    onReady,
    onUnavailable: deps.onEngineMissing,
    onDisabled: index.clear,
    timers,
    random,
    log,
  });

  // Shared by `pause` and `end`. The identity is not covered: `end` stops it separately.
  function stopTimers() {
    run.stopTimers();
    status.stop();
    alerts.stopTimers();
  }

  // The core is cancelled first, so that `wake` and `takeHint` already refuse while the rest is
  // being taken down. `forget` is handed on to the sends alone; the other parts are cleared either
  // way.
  async function end({ forget }: { forget: boolean }) {
    core.cancel();
    run.abortWait();
    sends.end({ forget });
    stopTimers();
    identity.stop();
    offer.forget();
    approval.forget();
    notifier.clear();
    index.clear();
    screen.setOpen(null);
    // Resets the counters and the connection, so that nothing of this account stays on show. Phase
    // and reason are left alone here, unlike in `pause`.
    state.patch({
      unread: 0,
      mentionUnread: 0,
      outbox: 0,
      unsent: HVCHAT_NO_UNSENT,
      lostSends: 0,
      discardedSent: 0,
      deviceId: null,
      connection: 'offline',
      retryInMs: null,
      link: null,
      holdsAik: null,
      storageWarning: null,
    });
    // The people are flushed only after the run has settled, so that what they took in until then
    // is included, and are disposed of last.
    await run.settle();
    peers.flush();
    peers.dispose();
  }

  return Object.freeze({
    core,
    run,
    identity,
    tokens,
    status,
    offer,
    approval,
    alerts,
    enrolment,
    conversations,
    queue,
    discarded,
    peers,
    finishSending: sends.finish,
    end,

    /** For a pause or the end, which follow: nothing is begun any more, and waits end early. */
    halt({ pause = false } = {}) {
      // A paused core can go on with `resume`, so the caller must say which of the two will
      // follow. Timers and the engine are left to that following step.
      if (pause) core.pause();
      else core.halt();
      run.abortWait();
    },
    /** The same chat goes on with `resume`. */
    async pause() {
      // Like `end`, but the chat is kept: the queue is suspended, not ended, the index stays
      // filled, and the people are flushed without being disposed of.
      core.pause();
      run.abortWait();
      queue.suspend();
      stopTimers();
      offer.forget();
      const idle = { connection: 'offline', retryInMs: null, link: null } as const;
      // Patched before the wait below, so the page shows the chat as starting while the old engine
      // is still closing.
      state.patch({ phase: 'starting', reason: null, ...idle });
      await run.settle();
      peers.flush();
    },
    resume({ isWanted }: { isWanted: boolean }) {
      // The core must be resumed before the run is started. Without `isWanted`, sending is
      // released but no engine is started.
      core.resume();
      sends.resume();
      if (isWanted) run.start();
    },

    /** The chat's own rule for where it may go on after the computer woke or the network came back. */
    async wake() {
      const { phase, reason } = state.read();
      // An engine that is already being brought up needs no second start.
      if (core.isCancelled || run.isBringing()) return;
      if (phase === 'disabled') {
        // Only trouble with the key can have passed by waking. With `no_keyring` the start is
        // tried again; a chat disabled for another reason stays off.
        if (reason === 'no_keyring' || reason === 'key_unavailable') run.start();
        return;
      }
      // Starts at once instead of waiting for the identity's next retry.
      if (identity.isRetrying()) run.start();
      if (!core.host) return;
      // Nobody waits for the answer to the nudge; the proxy is read again right after it.
      void core.ask('network.nudge', {});
      await run.refreshProxy();
    },
    /** Once for each engine: the names of the account, for its label. */
    takeHint() {
      // A call that comes too early uses nothing up: in phase `starting` it answers false, the
      // first call in `ready` answers true, and the next one false until a key is loaded again.
      const isDue = isHintDue && !core.isCancelled && ['ready', 'needs_enroll'].includes(state.read().phase);
      if (isDue) isHintDue = false;
      return isDue;
    },
  });
}
