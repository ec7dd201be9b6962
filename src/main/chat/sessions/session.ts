// The chat of one account slot: it starts and stops, follows its account, and answers the page.
import { attempt, attemptAsync } from '../../../shared/base/attempt';
import { createEndings } from '../../../shared/base/endings';
import { errName } from '../../../shared/base/error-name';
import type { HvChatResult } from '../../../shared/chat/chat-result';
import type { HvChatPhase, HvChatState } from '../../../shared/chat/hvchat-state';
import type { HvChatSession, HvChatSessionDeps } from './contract';
import { INTERNAL, UNAVAILABLE } from './refusals';
import { createSessionRequests } from './session-requests';
import { createReconciler } from './slot/reconciler';
import { createSlotParts } from './slot/slot-parts';

/** The page has drawn itself before it is shown an alert. */
const UI_READY_DELAY_MS = 250;

export function createHvChatSession(deps: HvChatSessionDeps): HvChatSession {
  const { account, lock, privacyScreen, owner, timers, log } = deps;
  const slot = createSlotParts(deps, () => reconciler.reconcileSoon());
  const { facts, state, beta, steps, openRequests, isGated, signedIn } = slot;
  const reconciler = createReconciler({
    slot,
    readOwnProfile: () => forAccount(slot.api.readProfile),
    refreshAvailability,
  });
  const { current } = reconciler;
  const subscriptions = createEndings();
  let wasGated = false;
  let stopping: Promise<void> | null = null;
  let disposing: Promise<void> | null = null;

  const readState = (): HvChatState => ({ ...state.read(), pendingOpen: openRequests.pending() });
  const phase = (): HvChatPhase => state.read().phase;

  async function forAccount<Value>(ask: () => Promise<HvChatResult<Value>>): Promise<HvChatResult<Value>> {
    if (!slot.isApiAllowed()) return UNAVAILABLE;
    const accountId = signedIn();
    const chat = current();
    const answer = await ask();
    if (current() !== chat || chat?.core.isCancelled || signedIn() !== accountId) return UNAVAILABLE;
    if (!answer.ok && answer.error === 'beta_required') beta.denied(accountId, answer.detail === 'primary');
    return answer;
  }

  function refreshAvailability() {
    const hasEngine = attempt(
      () => deps.binary().available,
      () => false,
    );
    const available = hasEngine && deps.endpoint.usable;
    if (state.read().available !== available) state.patch({ available });
  }

  function onGateChange() {
    const gated = isGated();
    if (gated === wasGated) return;
    wasGated = gated;
    if (gated) return;
    state.raiseEpoch();
    state.pushNow();
    current()?.alerts.deliverHeld();
    current()?.alerts.arm();
    openRequests.deliver();
  }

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
    if (deps.onWindowFocus) subscriptions.add(deps.onWindowFocus(onWindowFocus));
  }

  /** On the step chain, where nothing else begins or ends a chat. */
  const inTurn = (warning: string, step: () => void | Promise<void>) =>
    attemptAsync(
      () => steps.run(step),
      (error) => log.warn(warning, { err: errName(error) }),
    );

  function markUiReady() {
    if (facts.isUiReady) return;
    facts.isUiReady = true;
    timers.after(UI_READY_DELAY_MS, () => {
      current()?.alerts.deliverHeld();
      openRequests.deliver();
    });
  }

  /** After an identity reset elsewhere, this device is out for good. */
  const isOver = () => phase() === 'ended' && state.read().sessionEnded === 'identity_reset';

  async function retryStart() {
    await inTurn('HV Chat gagal dicoba lagi', async () => {
      if (!facts.isStarted) return;
      refreshAvailability();
      const chat = current();
      if (!chat) return reconciler.reconcile();
      const isWaiting = phase() === 'disabled' || phase() === 'ended' || chat.run.isRestartPending();
      if (isWaiting && !chat.run.isBringing() && !isOver()) await chat.run.startAfresh();
    });
    return readState();
  }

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

  async function endForStop(pause: boolean) {
    const chat = current();
    if (chat) {
      await chat.finishSending('HV Chat keluar dengan kiriman yang belum pasti');
      if (pause) await chat.pause();
      else await reconciler.end({ forget: false });
    }
    if (!pause) state.resetSilently();
  }

  function leave() {
    facts.isStarted = false;
    subscriptions.endAll();
    state.stopPushing();
    beta.stopPoll();
  }

  const requests = createSessionRequests({
    slot,
    current,
    forAccount,
    readState() {
      markUiReady();
      return readState();
    },
    retryStart,
    resetLocalData,
  });

  return Object.freeze({
    slot: deps.slot,
    primary: deps.primary,
    requests,
    state: readState,
    onChange: state.onChange,
    onEvent: slot.events.on,
    onOpenRequest: openRequests.onRequest,
    badgeCount: () => state.read().unread,
    onCount: state.onCount,

    stable() {
      if (facts.isDisposed || !facts.isStarted) return true;
      if (phase() !== 'off' && phase() !== 'no_access') return phase() !== 'starting';
      const accountId = signedIn();
      const isOut = accountId === null || !state.read().available || facts.wipes > 0 || slot.ownerBlocked();
      return isOut || (beta.isKnown(accountId) && reconciler.wantedAccount() === null);
    },

    start() {
      if (facts.isStarted || facts.isDisposed) return;
      facts.isStarted = true;
      wasGated = isGated();
      refreshAvailability();
      follow();
      void inTurn('HV Chat gagal dilanjutkan sesudah jeda', () => {
        const chat = current();
        if (!chat?.core.isPaused || !facts.isStarted) return;
        chat.resume({ isWanted: reconciler.wantedAccount() === chat.core.accountId });
      });
      reconciler.reconcileSoon();
      state.pushNow();
    },

    async stop({ pause = false } = {}) {
      if (stopping) return stopping;
      const chat = current();
      const endsPause = !pause && chat?.core.isPaused === true;
      if (!facts.isStarted && !endsPause) return;
      leave();
      if (chat && pause) chat.core.isPaused = true;
      if (chat && !pause) chat.core.isHalting = true;
      chat?.run.abortWait();
      stopping = inTurn('HV Chat gagal berhenti rapi', () => endForStop(pause)).finally(() => {
        stopping = null;
      });
      return stopping;
    },

    dispose({ keepQueue = false } = {}) {
      if (disposing) return disposing;
      facts.isDisposed = true;
      const chat = current();
      if (chat) chat.core.isHalting = true;
      chat?.run.abortWait();
      leave();
      for (const drop of [state.dropListeners, slot.events.clear, openRequests.dropListeners]) drop();
      openRequests.take();
      disposing = inTurn('sesi HV Chat gagal diakhiri rapi', async () => {
        if (keepQueue && current()) await reconciler.suspend();
        else if (keepQueue) slot.closeNotifications();
        else {
          await reconciler.end({ forget: true });
          reconciler.forgetResting();
        }
        state.resetSilently();
      });
      return disposing;
    },

    forceKill() {
      for (const engine of slot.engines) engine.kill();
    },

    restartLogin: () =>
      inTurn('HV Chat gagal dihidupkan ulang sesudah login diganti', async () => {
        const chat = current();
        if (!facts.isStarted || facts.isDisposed) return;
        if (!chat) return reconciler.reconcile();
        const isResting = chat.core.isPaused || phase() === 'disabled' || phase() === 'no_access' || isOver();
        if (!chat.run.isBringing() && !isResting) await chat.run.startAfresh();
      }),

    async wipeHold() {
      facts.wipes++;
      await inTurn('HV Chat gagal berhenti untuk penghapusan data', async () => {
        await reconciler.end({ forget: true });
        reconciler.forgetResting();
        await reconciler.reconcile(); // tells the page that nothing runs
      });
    },
    async wipeRelease() {
      facts.wipes = Math.max(0, facts.wipes - 1);
      if (!facts.isDisposed) await inTurn('penyelarasan HV Chat gagal', reconciler.reconcile);
    },

    openConversation: openRequests.open,
    markUiReady,
    ownProfile() {
      const chatId = current()?.core.chatId;
      const known = chatId ? current()?.peers.known(chatId) : null;
      const cached = known ? { username: known.username, displayName: known.display_name } : null;
      return slot.ownProfile.read() ?? cached;
    },
    loadProfileHint() {
      const isWanted = slot.ownProfile.read() === null && !facts.isDisposed && slot.isApiAllowed();
      if (isWanted && current()?.takeHint()) void requests['hvchat:readProfile']().catch(() => {});
    },

    refreshBetaNow: () => void beta.refresh(true).catch(() => {}),
    noteQuotaOpen(isOpen: boolean) {
      if (!facts.isDisposed) beta.noteQuotaOpen(isOpen);
    },
    noteBetaAccess(hasAccess: boolean) {
      if (!facts.isDisposed) void beta.noteAccess(hasAccess).catch(() => {});
    },
  });
}
