// What the parts of one slot share, whichever account it holds.
import { attempt } from '../../../../shared/base/attempt';
import { errName } from '../../../../shared/base/error-name';
import { createEvent } from '../../../../shared/base/event';
import type { HvChatEvent } from '../../../../shared/chat/hvchat-events';
import { ownerBlocks } from '../../../online/owner/contract';
import type { EngineHost } from '../../engine/contract';
import { createSystemProxy } from '../account/system-proxy';
import { createChatApi } from '../api/chat-api';
import type { HvChatSessionDeps } from '../contract';
import { chatFolderOf } from '../data/chat-folder';
import { createConversationIndex } from '../data/conversation-index';
import { createBetaAccess } from './beta-access';
import { createOpenRequests } from './open-requests';
import { createOwnProfile } from './own-profile';
import { createSlotState } from './slot-state';
import { createStepChain } from './step-chain';
import { createTokenStore } from './token-store';

export type SlotParts = ReturnType<typeof createSlotParts>;

export function createSlotParts(deps: HvChatSessionDeps, reconcileSoon: () => void) {
  const { account, lock, privacyScreen, owner, timers, now, log } = deps;
  /** Changed by the session's lifecycle and by the page. */
  const facts = {
    isStarted: false,
    isDisposed: false,
    /** The page has read a state, so it can show alerts. */
    isUiReady: false,
    /** The conversation on the screen. */
    viewing: null as string | null,
    /** Wipes of chat data that are under way. */
    wipes: 0,
  };

  const isStarted = () => facts.isStarted;
  const isGated = () =>
    attempt(
      () => lock.isLocked() || privacyScreen.isActive(),
      () => true,
    );
  const windowFocused = () => attempt(deps.windowFocused, () => false);
  const signedIn = () =>
    attempt(
      () => account.state().signedInId || null,
      () => null,
    );
  const ownerBlocked = () => ownerBlocks(owner);
  const isSuspended = () =>
    facts.isStarted &&
    !facts.isDisposed &&
    facts.wipes === 0 &&
    signedIn() === null &&
    !ownerBlocked() &&
    attempt(
      () => deps.suspended?.() === true,
      () => false,
    );
  const canShow = () => facts.isUiReady && !isGated();
  const folderOf = (accountId: string) => chatFolderOf(deps.userData, accountId);

  const state = createSlotState({ isStarted, isGated, timers, log });
  const isApiAllowed = () => state.read().available && facts.isStarted && signedIn() !== null;
  const { apiUrl, fetch } = deps;
  const api = createChatApi({ apiUrl, fetch, account, timers, now, log: log.child('api') });
  const beta = createBetaAccess({
    api,
    state,
    isStarted,
    isApiAllowed,
    signedIn,
    isSuspended,
    folderOf,
    windowFocused,
    onApplied: reconcileSoon,
    onBeta: deps.onBeta,
    onPrimaryDenied: deps.onPrimaryDenied,
    timers,
    now,
    log,
  });
  const events = createEvent<HvChatEvent>((error) =>
    log.warn('pendengar event HV Chat melempar error', { err: errName(error) }),
  );
  const { notify, closeNotifications } = deps;

  return Object.freeze({
    deps,
    facts,
    isGated,
    windowFocused,
    signedIn,
    ownerBlocked,
    isSuspended,
    canShow,
    isApiAllowed,
    folderOf,
    state,
    api,
    beta,
    events,
    /** While nobody may read it, an event is lost: the page reads everything again afterwards. */
    forward(event: HvChatEvent) {
      if (!isGated()) events.emit(event);
    },
    index: createConversationIndex(),
    tokens: createTokenStore({ now, log }),
    ownProfile: createOwnProfile({ onChange: deps.onProfile, log }),
    openRequests: createOpenRequests({ showWindow: deps.showWindow, canShow, now, log }),
    readProxy: createSystemProxy({ endpoint: deps.endpoint, resolveProxy: deps.resolveProxy, timers, log }),
    steps: createStepChain(),
    /** Every engine of this slot that still runs. */
    engines: new Set<EngineHost>(),
    reconcileSoon,
    closeNotifications() {
      for (const group of [notify.group, notify.legacyGroup]) {
        if (group === null) continue;
        attempt(
          () => closeNotifications(notify.tagPrefix, group),
          (error) => log.warn('notifikasi HV Chat gagal ditutup', { err: errName(error) }),
        );
      }
    },
  });
}
