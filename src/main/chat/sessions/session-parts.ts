// Puts the parts of one slot's chat together.
import { attempt } from '../../../shared/base/attempt';
import { errName } from '../../../shared/base/error-name';
import { createEvent } from '../../../shared/base/event';
import type { HvChatResult } from '../../../shared/chat/chat-result';
import type { HvChatEvent } from '../../../shared/chat/hvchat-events';
import { createStepChain } from '../../base/timing/step-chain';
import type { EngineHost } from '../engine/contract';
import { createSystemProxy } from './account/system-proxy';
import { createChatApi } from './api/chat-api';
import type { HvChatSessionDeps } from './contract';
import { chatFolderOf } from './data/chat-folder';
import { UNAVAILABLE } from './refusals';
import { createBetaAccess } from './slot/beta-access';
import { createChatScreen } from './slot/chat-screen';
import { createOpenRequests } from './slot/open-requests';
import { createOwnProfile } from './slot/own-profile';
import { createReconciler } from './slot/reconciler';
import { createSlotAccount } from './slot/slot-account';
import { createSlotLife } from './slot/slot-life';
import { createSlotState } from './slot/slot-state';
import { createTokenStore } from './slot/token-store';

/**
 * The order of the calls follows what each part needs: life and screen come first, the state reads
 * both, and the account view reads life and state. The reconciler comes last, as it takes nearly
 * all the others. Parts that need it earlier reach it through a function that runs later.
 */
export function assembleSessionParts(deps: HvChatSessionDeps) {
  const { account, owner, suspended, lock, privacyScreen, windowFocused, showWindow, endpoint, timers, now, log } =
    deps;
  const life = createSlotLife();
  const screen = createChatScreen({ lock, privacyScreen, windowFocused });
  const state = createSlotState({ isStarted: life.isStarted, isGated: screen.isGated, timers, log });
  const { signedIn, dataVersion, candidate, isSuspended, isApiAllowed } = createSlotAccount({
    account,
    owner,
    suspended,
    life,
    state,
  });
  const folderOf = (accountId: string) => chatFolderOf(deps.userData, accountId);

  const api = createChatApi({ apiUrl: deps.apiUrl, fetch: deps.fetch, account, timers, now, log: log.child('api') });
  const beta = createBetaAccess({
    api,
    state,
    isStarted: life.isStarted,
    isApiAllowed,
    signedIn,
    dataVersion,
    isSuspended,
    folderOf,
    windowFocused: screen.isFocused,
    // Wrapped in a function because `reconciler` is a const declared further down: reading it
    // here, while the parts are still being made, would throw. The callback may therefore only run
    // once the assembly is done.
    onApplied: () => reconciler.reconcileSoon(),
    onBeta: deps.onBeta,
    onPrimaryDenied: deps.onPrimaryDenied,
    timers,
    now,
    log,
  });
  // A listener that throws ends up here, and only the name of its error is logged, not its
  // message.
  const events = createEvent<HvChatEvent>((error) =>
    log.warn('pendengar event HV Chat melempar error', { err: errName(error) }),
  );
  const openRequests = createOpenRequests({ showWindow, canShow: screen.canShow, now, log });
  const ownProfile = createOwnProfile({ onChange: deps.onProfile, log });
  const tokenStore = createTokenStore({ now, log });
  const readProxy = createSystemProxy({ endpoint, resolveProxy: deps.resolveProxy, timers, log });
  // One chain for the reconciler, the chats and the session, so that starts and ends of a chat
  // take turns instead of overlapping.
  const steps = createStepChain();
  // Shared with each account chat that is made, and handed out with the parts so that the session
  // can kill the engines without going through a chat.
  const engines = new Set<EngineHost>();

  // loadChat and closeNotifications are function declarations, so they can be passed here although
  // they stand below.
  const reconciler = createReconciler({
    life,
    account: { signedIn, candidate, isSuspended },
    state,
    beta,
    steps,
    openRequests,
    tokenStore,
    folderOf,
    loadChat,
    closeNotifications,
    log,
  });

  /** Only computers whose account may chat need its code. */
  async function loadChat() {
    // Imported when the reconciler calls for it, not when the slot is assembled. What comes back
    // is a factory that takes the account id, so one load can serve more than one account.
    const { createAccountChat } = await import('./account/account-chat');
    return (accountId: string) =>
      createAccountChat({
        accountId,
        folder: folderOf(accountId),
        surroundings: deps,
        isStarted: life.isStarted,
        signedIn,
        state,
        screen,
        api,
        beta,
        tokenStore,
        steps,
        engines,
        readProxy,
        // While the screen is gated the event is dropped here and not kept for later. When the
        // gate opens, the session pushes the state anew.
        tellPage(event) {
          if (!screen.isGated()) events.emit(event);
        },
        openConversation: openRequests.open,
        // Goes through forAccount, so a profile that arrives after a change of account is not
        // taken for the new one's.
        readOwnProfile: () => forAccount(api.readProfile),
        noteOwnProfile: ownProfile.noteOwnProfile,
        startOver: reconciler.startOver,
        // Availability is read again first, so that the reconcile that follows is asked for with
        // the state already corrected.
        onEngineMissing() {
          refreshAvailability();
          reconciler.reconcileSoon();
        },
      });
  }

  /** For calls to the account API: the answer counts only while the same account is there. */
  async function forAccount<Value>(ask: () => Promise<HvChatResult<Value>>): Promise<HvChatResult<Value>> {
    // The chat and the account id are noted before the call and compared after it. Without a chat
    // both sides are null, and the account id alone decides.
    if (!isApiAllowed()) return UNAVAILABLE;
    const accountId = signedIn();
    const chat = reconciler.current();
    const answer = await ask();
    if (reconciler.current() !== chat || chat?.core.isCancelled || signedIn() !== accountId) return UNAVAILABLE;
    // Stands after the comparison, so that a late denial for the previous account does not count
    // against the one now signed in.
    if (!answer.ok && answer.error === 'beta_required') beta.betaDenied(accountId, answer.detail === 'primary');
    return answer;
  }

  function refreshAvailability() {
    // A binary lookup that throws counts as no engine. An engine alone is not enough either: the
    // endpoint must be usable too.
    const hasEngine = attempt(
      () => deps.binary().available,
      () => false,
    );
    const available = hasEngine && endpoint.usable;
    if (state.read().available !== available) state.patch({ available });
  }

  function closeNotifications() {
    const { tagPrefix, group, legacyGroup } = deps.notify;
    // Each group has its own attempt, so a failure in one does not keep the other's notifications
    // open. A null group is skipped.
    for (const each of [group, legacyGroup]) {
      if (each === null) continue;
      attempt(
        () => deps.closeNotifications(tagPrefix, each),
        (error) => log.warn('notifikasi HV Chat gagal ditutup', { err: errName(error) }),
      );
    }
  }

  return Object.freeze({
    life,
    screen,
    state,
    signedIn,
    candidate,
    isApiAllowed,
    api,
    beta,
    events,
    openRequests,
    ownProfile,
    steps,
    engines,
    reconciler,
    forAccount,
    refreshAvailability,
  });
}
