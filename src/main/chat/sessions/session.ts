// The chat of one account slot: it starts and stops, follows its account, and answers the page.
import { attempt, attemptAsync } from '../../../shared/base/attempt';
import { createEndings } from '../../../shared/base/endings';
import { errName } from '../../../shared/base/error-name';
import type { HvChatResult } from '../../../shared/chat/chat-result';
import type { HvChatPhase, HvChatState } from '../../../shared/chat/hvchat-state';
import type { HvChatSession, HvChatSessionDeps } from './contract';
import { INTERNAL } from './refusals';
import { assembleSessionParts } from './session-parts';
import { createSessionRequests } from './session-requests';

/** The page has drawn itself before it is shown an alert. */
const HELD_DEVICES_FLUSH_MS = 250;

/**
 * The session owns the subscriptions and the order of starting and stopping; the reconciler
 * decides which account's chat runs. Whatever begins or ends a chat goes through inTurn, while
 * flags and halts are set at once, so that waiting steps already see them.
 */
export function createHvChatSession(deps: HvChatSessionDeps): HvChatSession {
  const { account, lock, privacyScreen, owner, timers, log } = deps;
  const parts = assembleSessionParts(deps);
  const { life, screen, state, signedIn, beta, events, openRequests, ownProfile, steps, reconciler } = parts;
  const { current } = reconciler;
  const subscriptions = createEndings();
  // The last gate state acted upon, which lets onGateChange tell a real change from a mere call.
  let wasGated = false;
  // Holds the running stop, so that a second caller waits for the same one. It is cleared at the
  // end, as a session can start and stop again; `disposing` is not, because that end is final.
  let stopping: Promise<void> | null = null;
  let disposing: Promise<void> | null = null;

  const readState = (): HvChatState => ({ ...state.read(), pendingOpen: openRequests.pending() });
  const phase = (): HvChatPhase => state.read().phase;

  // Lock and privacy screen both lead here, so one can change while the gate stays as it was.
  // Closing is only recorded. On opening, the page gets the fresh state before the held alerts and
  // open requests that refer to it.
  function onGateChange() {
    const gated = screen.isGated();
    if (gated === wasGated) return;
    wasGated = gated;
    if (gated) return;
    state.raiseEpoch();
    state.pushNow();
    current()?.alerts.deliverHeld();
    current()?.alerts.arm();
    openRequests.deliver();
  }

  // A check that is missing or throws counts as not covered, so the beta access is then asked for
  // here. The alerts are armed in every case.
  function onWindowFocus() {
    const isCovered = attempt(
      () => deps.configCovers?.() === true,
      () => false,
    );
    if (signedIn() !== null && !isCovered) void beta.refresh(false).catch(() => {});
    current()?.alerts.arm();
  }

  async function wake() {
    const accountId = signedIn();
    // Asks only when nothing is known of this account's access yet, and without waiting, so that a
    // slow answer does not delay the chat's own waking.
    if (accountId !== null && !beta.isKnown(accountId)) void beta.refresh(true).catch(() => {});
    await attemptAsync(
      () => current()?.wake(),
      (error) => log.debug('proxy HV Chat gagal dibaca ulang', { err: errName(error) }),
    );
  }

  function follow() {
    const { reconcileSoon } = reconciler;
    subscriptions.add(
      account.onChange(reconcileSoon),
      lock.onChange(onGateChange),
      privacyScreen.onChange(onGateChange),
      owner.onChange(reconcileSoon),
      deps.onWake(() => void wake()),
    );
    // Not every host reports the window's focus, so this subscription is optional.
    if (deps.onWindowFocus) subscriptions.add(deps.onWindowFocus(onWindowFocus));
  }

  /** On the step chain, where nothing else begins or ends a chat. */
  const inTurn = (warning: string, step: () => void | Promise<void>) =>
    attemptAsync(
      () => steps.run(step),
      (error) => log.warn(warning, { err: errName(error) }),
    );

  function markUiReady() {
    if (!screen.markReady()) return;
    // The chat is looked up when the timer fires, not when it is set, so the alerts delivered are
    // those of the chat running by then.
    timers.after(HELD_DEVICES_FLUSH_MS, () => {
      current()?.alerts.deliverHeld();
      openRequests.deliver();
    });
  }

  /** After an identity reset elsewhere, this device is out for good. */
  const isOver = () => phase() === 'ended' && state.read().sessionEnded === 'identity_reset';

  // Resolves to the state in any case, since inTurn logs an error instead of passing it on.
  async function retryStart() {
    await inTurn('HV Chat gagal dicoba lagi', async () => {
      if (!life.isStarted()) return;
      parts.refreshAvailability();
      const chat = current();
      if (!chat) return reconciler.reconcile();
      // A chat that is ready is left alone. Only one that is disabled, has ended or waits for its
      // restart begins afresh, and not while it is already being brought up.
      const isWaiting = phase() === 'disabled' || phase() === 'ended' || chat.run.isRestartPending();
      if (isWaiting && !chat.run.isBringing() && !isOver()) await chat.run.startAfresh();
    });
    return readState();
  }

  // The flag is set as soon as the data is gone. An error while deleting leaves it false and gives
  // INTERNAL, while one in the reconcile afterwards still counts as deleted.
  async function resetLocalData(): Promise<HvChatResult<HvChatState>> {
    let isDeleted = false;
    await inTurn('penyelarasan HV Chat gagal', async () => {
      const accountId = current()?.core.accountId ?? deps.accountId;
      const done = 'data HV Chat akun ini dihapus atas permintaan pengguna';
      isDeleted = await reconciler.deleteData(accountId, done, 'data HV Chat gagal dihapus');
      await reconciler.reconcile();
    });
    return isDeleted ? { ok: true, value: readState() } : INTERNAL;
  }

  // Sends under way are given their chance first, whether the chat is then paused or ended. A
  // pause keeps the state as it is, so that resuming can go on from there.
  async function endForStop(pause: boolean) {
    const chat = current();
    if (chat) {
      await chat.finishSending('HV Chat keluar dengan kiriman yang belum pasti');
      if (pause) await chat.pause();
      else await reconciler.end({ forget: false });
    }
    if (!pause) state.resetSilently();
  }

  // Shared by stop and dispose. It runs outside the chain, so no new change of account or gate
  // comes in while the ending waits for its turn.
  function leave() {
    life.stop();
    subscriptions.endAll();
    state.stopPushing();
    beta.stopPoll();
  }

  const requests = createSessionRequests({
    primary: deps.primary,
    current,
    api: parts.api,
    beta,
    state,
    screen,
    ownProfile,
    forAccount: parts.forAccount,
    // The answer is built before take(), so that it still carries the open request that pending()
    // gives.
    readState() {
      markUiReady();
      const answer = readState();
      openRequests.take();
      return answer;
    },
    retryStart,
    resetLocalData,
    log,
  });

  return Object.freeze({
    slot: deps.slot,
    primary: deps.primary,
    requests,
    state: readState,
    onChange: state.onChange,
    onEvent: events.on,
    onOpenRequest: openRequests.onRequest,
    badgeCount: () => state.read().unread,
    onCount: state.onCount,

    // Tells whether the phase can be relied on. 'ready' is stable and 'starting' is not. 'off' and
    // 'no_access' are stable only without a candidate, or when the candidate's access is known and
    // no account is wanted.
    stable() {
      if (!life.isStarted()) return true;
      if (phase() !== 'off' && phase() !== 'no_access') return phase() !== 'starting';
      const candidate = parts.candidate();
      return candidate === null || (beta.isKnown(candidate) && reconciler.wantedAccount() === null);
    },

    start() {
      if (!life.start()) return;
      // Taken before subscribing, so that the first report of an unchanged gate does nothing.
      wasGated = screen.isGated();
      parts.refreshAvailability();
      follow();
      // A paused chat is taken up again on the chain, after a pause that may still be finishing.
      // If another account is wanted by now, the chat is told so. Life is checked again because a
      // stop can come in between.
      void inTurn('HV Chat gagal dilanjutkan sesudah jeda', () => {
        const chat = current();
        if (!chat?.core.isPaused || !life.isStarted()) return;
        chat.resume({ isWanted: reconciler.wantedAccount() === chat.core.accountId });
      });
      reconciler.reconcileSoon();
      state.pushNow();
    },

    async stop({ pause = false } = {}) {
      if (stopping) return stopping;
      const chat = current();
      // After a stop with pause the session no longer counts as started, yet its chat still
      // exists. A later stop without pause must get past the next check to end it.
      const endsPause = !pause && chat?.core.isPaused === true;
      if (!life.isStarted() && !endsPause) return;
      leave();
      chat?.halt({ pause });
      stopping = inTurn('HV Chat gagal berhenti rapi', () => endForStop(pause)).finally(() => {
        stopping = null;
      });
      return stopping;
    },

    // The first call decides about the queue, as later ones get its promise. Listeners are dropped
    // before the chat ends, so they hear nothing of the ending.
    dispose({ keepQueue = false } = {}) {
      if (disposing) return disposing;
      life.end();
      current()?.halt();
      leave();
      for (const drop of [state.dropListeners, events.clear, openRequests.dropListeners]) drop();
      openRequests.take();
      disposing = inTurn('sesi HV Chat gagal diakhiri rapi', async () => {
        if (keepQueue) await reconciler.rest();
        else {
          await reconciler.end({ forget: true });
          reconciler.forgetResting();
        }
        state.resetSilently();
      });
      return disposing;
    },

    // Works at once and past the chain, so a step that hangs can't hold it up.
    forceKill() {
      for (const engine of parts.engines) engine.kill();
    },

    restartLogin: () =>
      inTurn('HV Chat gagal dihidupkan ulang sesudah login diganti', async () => {
        const chat = current();
        if (!life.isStarted()) return;
        if (!chat) return reconciler.reconcile();
        // A resting chat is not woken by a new login, and one that is being brought up is not
        // started twice.
        const isResting = chat.core.isPaused || phase() === 'disabled' || phase() === 'no_access' || isOver();
        if (!chat.run.isBringing() && !isResting) await chat.run.startAfresh();
      }),

    async wipeHold() {
      life.beginWipe();
      await inTurn('HV Chat gagal berhenti untuk penghapusan data', async () => {
        await reconciler.end({ forget: true });
        reconciler.forgetResting();
        await reconciler.reconcile(); // tells the page that nothing runs
      });
    },
    async wipeRelease() {
      life.endWipe();
      await inTurn('penyelarasan HV Chat gagal', reconciler.reconcile);
    },

    openConversation: openRequests.open,
    markUiReady,
    ownProfile() {
      const chatId = current()?.core.chatId;
      const known = chatId ? current()?.peers.known(chatId) : null;
      const cached = known ? { username: known.username, displayName: known.display_name } : null;
      return ownProfile.read() ?? cached;
    },
    // The hint is taken only after the other conditions hold, because `&&` stops before it
    // otherwise. The names don't come back from here but through noteOwnProfile.
    loadProfileHint() {
      const isWanted = ownProfile.read() === null && parts.isApiAllowed();
      if (isWanted && current()?.takeHint()) void requests['hvchat:readProfile']().catch(() => {});
    },

    refreshBetaNow: () => void beta.refresh(true).catch(() => {}),
    noteQuotaOpen: beta.noteQuotaOpen,
    noteBetaAccess: (hasAccess: boolean) => void beta.noteAccess(hasAccess).catch(() => {}),
  });
}
