// The chat of one account, from the moment it is wanted until it ends.
import { join } from 'node:path';
import type { EngineResult } from '../../../../shared/chat/engine-protocol';
import { HVCHAT_NO_UNSENT } from '../../../../shared/chat/hvchat-state';
import type { EngineHost } from '../../engine/contract';
import { DB_FILE } from '../data/chat-folder';
import { loadDbKey } from '../data/db-key';
import { setBetaMarker } from '../data/markers';
import { createAccountPeople } from '../people/account-people';
import { createAccountSends } from '../sending/account-sends';
import type { SlotParts } from '../slot/slot-parts';
import { createAccountCore } from './account-core';
import { createChatIdentity } from './chat-identity';
import { createDeviceAlerts } from './device-alerts';
import { createDeviceApproval } from './device-approval';
import { createEngineEvents, fateIn } from './engine-events';
import { createEngineRun, type EngineRun } from './engine-run';
import { createEngineStatus } from './engine-status';
import { createEnrolment } from './enrolment';
import { createOwnOffer } from './own-offer';
import { createTokenDesk } from './token-desk';

export type AccountChat = ReturnType<typeof createAccountChat>;
export type AccountChatDeps = {
  accountId: string;
  slot: SlotParts;
  readOwnProfile: () => ReturnType<SlotParts['api']['readProfile']>;
  /** Ends this chat, deletes its folder and begins anew. */
  startOver: () => Promise<void>;
  refreshAvailability: () => void;
};

export function createAccountChat({ accountId, slot, ...deps }: AccountChatDeps) {
  const { facts, state, index, api, beta, isGated, windowFocused, canShow } = slot;
  const { secrets, timers, now, random, log } = slot.deps;
  const folder = slot.folderOf(accountId);
  const core = createAccountCore({ accountId, folder, isGated, phase: () => state.read().phase });

  const sends = createAccountSends({ core, slot });
  const { queue, discarded } = sends;
  const { peers, notifier } = createAccountPeople({ core, slot });

  const identity = createChatIdentity({
    core,
    api,
    readOwnProfile: deps.readOwnProfile,
    run: () => run,
    steps: slot.steps,
    state,
    beta,
    noteProfile: slot.ownProfile.note,
    startOver: deps.startOver,
    secrets,
    timers,
    random,
    log,
  });
  const tokens = createTokenDesk({
    core,
    store: slot.tokens,
    api,
    signedIn: slot.signedIn,
    phase: () => state.read().phase,
    beta,
    onForeignToken: identity.checkSoon,
    timers,
    log,
  });

  async function loadConversations(host: EngineHost) {
    const read = await host.call('conversations.read', {});
    if (!read.ok || !core.runs(host)) return false;
    index.setAll(read.value.conversations);
    state.patch(index.totals());
    return true;
  }
  const status = createEngineStatus({
    core,
    state,
    userData: slot.deps.userData,
    loadConversations,
    onEnrolled: () => offer.forget(),
    onUnenrolled: () => approval.forget(),
    timers,
    now,
    log,
  });
  const offer = createOwnOffer({ core, state, identity, status, timers, now, log });
  const approval = createDeviceApproval({ core, state, isGated, now, log });
  const alerts = createDeviceAlerts({ core, deliver: slot.events.emit, canShow, windowFocused, timers, log });
  const enrolment = createEnrolment({ core, state, tokens, identity, status, beta, log });

  async function onReady(host: EngineHost, first: EngineResult<'status.read'>) {
    status.takeFirst(host, first);
    if (!first.enrolled) return;
    const isLoaded = await loadConversations(host);
    if (core.isHalted() || !core.runs(host)) return;
    if (isLoaded) queue.syncConversations(fateIn(index));
    queue.engineReady();
  }

  let isHintDue = true;
  const run: EngineRun = createEngineRun({
    core,
    state,
    engineFactory: slot.deps.engineFactory,
    endpoint: slot.deps.endpoint,
    dbPath: join(folder, DB_FILE),
    clientVersion: slot.deps.clientVersion,
    readProxy: slot.readProxy,
    loadKey() {
      const key = loadDbKey(folder, secrets, log);
      if (key.kind === 'ok' && beta.isGranted(accountId)) setBetaMarker(folder, true, log);
      isHintDue = true;
      return key;
    },
    ensureChatId: identity.ensure,
    startGate: slot.deps.startGate,
    isStarted: () => facts.isStarted,
    engines: slot.engines,
    onEvent: createEngineEvents({
      slot,
      core,
      notifier,
      queue,
      discarded,
      status,
      alerts,
      offer,
      approval,
      run: () => run,
    }),
    onTokenGet: tokens.answer,
    onFresh() {
      approval.forget();
      offer.forgetOffer();
    },
    onReady,
    onUnavailable() {
      deps.refreshAvailability();
      slot.reconcileSoon();
    },
    onDisabled: index.clear,
    timers,
    random,
    log,
  });

  function stopTimers() {
    run.stopTimers();
    status.stop();
    alerts.stopTimers();
  }

  async function end({ forget }: { forget: boolean }) {
    core.isCancelled = true;
    run.abortWait();
    sends.end({ forget });
    stopTimers();
    identity.stop();
    offer.forget();
    approval.forget();
    notifier.clear();
    if (forget) slot.closeNotifications();
    index.clear();
    facts.viewing = null;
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
    queue,
    discarded,
    peers,
    finishSending: sends.finish,
    end,

    /** The same chat goes on with `resume`. */
    async pause() {
      core.isPaused = true;
      run.abortWait();
      queue.suspend();
      stopTimers();
      offer.forget();
      const idle = { connection: 'offline', retryInMs: null, link: null } as const;
      state.patch({ phase: 'starting', reason: null, ...idle });
      await run.settle();
      peers.flush();
    },
    resume({ isWanted }: { isWanted: boolean }) {
      core.isPaused = false;
      sends.resume();
      if (isWanted) run.start();
    },

    /** The chat's own rule for where it may go on after the computer woke or the network came back. */
    async wake() {
      const { phase, reason } = state.read();
      if (core.isCancelled || run.isBringing()) return;
      if (phase === 'disabled') {
        if (reason === 'no_keyring' || reason === 'key_unavailable') run.start();
        return;
      }
      if (identity.isRetrying()) run.start();
      if (!core.host) return;
      void core.ask('network.nudge', {});
      await run.refreshProxy();
    },
    /** Once for each engine: the names of the account, for its label. */
    takeHint() {
      const isDue = isHintDue && !core.isCancelled && ['ready', 'needs_enroll'].includes(state.read().phase);
      if (isDue) isHintDue = false;
      return isDue;
    },
  });
}
