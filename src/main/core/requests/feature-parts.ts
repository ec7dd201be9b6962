// What the features that can be missing offer to the main window's page. A missing one is played by its substitute, so
// this list never asks which of them are there.

import type { EventChannel, RequestFeature } from '../../../shared/bridge/ui-messages';
import type { NetworkProfile } from '../../../shared/privacy/network-profile';
import type { EventSource } from '../../base/ui-parts/event-sources';
import type { RequestsOf } from '../../base/ui-parts/request-handlers';
import { type Answering, requestsFrom } from '../../base/ui-parts/requests-from';
import type { UiPartsOf } from '../../base/ui-parts/ui-parts';
import type { LockedServiceGuard } from '../../services/registry/locked-service-guard';

/**
 * An `onChange` typed as the source of `Event`, so it can stand in a part's `events` as it is. A
 * feature whose listener gets no value declares its own `onChange` instead.
 */
type Changing<Event extends EventChannel> = { readonly onChange: EventSource<Event> };
/**
 * The usual shape: operations that answer the requests of `Feature`, and one event for its
 * changes.
 */
type Plain<Feature extends RequestFeature, Event extends EventChannel> = Answering<Feature> & Changing<Event>;

/** Each feature answers the requests with operations of the same names, except where a comment says otherwise. */
export type OptionalFeatures = {
  /**
   * `logout` is not passed straight on: with `clearLocalData` it is refused while a service is
   * locked.
   */
  readonly account: Plain<'account', 'account:changed'>;
  /** Whose data this computer holds. */
  readonly owner: Changing<'owner:changed'> & {
    /**
     * `state` and `hint` reach the page together as one status, for "owner:status", after
     * `resolve` and with each change.
     */
    state(): unknown;
    hint(): unknown;
    resolve(choice: 'wipe' | 'signout'): unknown;
  };
  readonly hub: Plain<'hub', 'hub:statusChanged'>;
  readonly activity: Answering<'activity'> & { readonly onEntry: EventSource<'activity:entry'> };
  /** `onOpenWanted` asks for the update screen. */
  readonly updates: Plain<'updates', 'updates:statusChanged'> & {
    readonly onOpenWanted: EventSource<'ui:openUpdates'>;
  };
  /** `lockNow` without a reason: the person at the computer wants it. */
  readonly lock: Plain<'lock', 'lock:changed'> & { isLocked(): boolean; isServiceLocked(id: string): boolean };
  readonly privacyScreen: Plain<'privacyScreen', 'privacyScreen:changed'> & {
    isActive(): boolean;
    /**
     * The listener gets no value. The time in the page's message is added by `featureUiParts` from
     * `now`.
     */
    readonly onExitRequested: (listener: () => void) => () => void;
    readonly onMarketChange: EventSource<'privacyScreen:marketChanged'>;
  };
  /**
   * `Omit` takes out the `list` that `Answering` brings, so the one below, with its exact result,
   * stands alone and not as an overload beside it.
   */
  readonly network: Omit<Plain<'network', 'network:changed'>, 'list'> & {
    list(): readonly NetworkProfile[];
    readonly onStatusChange: EventSource<'network:statusChanged'>;
  };
  /**
   * It answers the requests of 'privacy', so its part has that name and not 'blocker'. The type
   * check at the end of `featureUiParts` therefore leaves out the one and adds the other.
   */
  readonly blocker: Answering<'privacy'> & Changing<'privacy:statsChanged'>;
  readonly sync: Plain<'sync', 'sync:statusChanged'>;
  /**
   * It has no event, so its part has no `events` at all, and whoever gathers the events of all
   * parts must allow for that.
   */
  readonly backup: Answering<'backup'>;
  readonly transfer: Plain<'transfer', 'transfer:changed'> & { readonly onProgress: EventSource<'transfer:progress'> };
  /** `stop` ends the feature itself, so the page's "liveView:stop" goes to `stopSession`. */
  readonly liveView: Plain<'liveView', 'liveView:changed'> & { stopSession: Answering<'liveView'>['stop'] };
  /** `onChange` tells that the status is to be read again. */
  readonly sendGuard: Answering<'sendGuard'> & {
    /**
     * The listener gets no value, so the part reads `status()` at each call and pushes the result.
     * The page gets the status as it is then.
     */
    readonly onChange: (listener: () => void) => () => void;
    readonly onApprovalRequest: EventSource<'sendGuard:approvalRequest'>;
  };
  readonly diagnostics: Plain<'diagnostics', 'diagnostics:changed'>;
  /** As with live view: the page's "screenShare:stop" goes to `stopSharing`. */
  readonly screenShare: Plain<'screenShare', 'screenShare:state'> & { stopSharing: Answering<'screenShare'>['stop'] };
  readonly calls: Plain<'calls', 'calls:state'>;
  readonly team: Plain<'team', 'team:changed'>;
  /** The chat has so many operations that they are called like the requests themselves. */
  readonly chat: RequestsOf<'chatSession' | 'chatAccounts'> & {
    /**
     * The chat object itself serves as `requests` of two parts, 'chatSession' and 'chatAccounts'.
     * Its first three events go with the session, and `onAccounts` goes with the accounts.
     */
    readonly onChange: EventSource<'hvchat:changed'>;
    readonly onEvent: EventSource<'hvchat:event'>;
    readonly onOpenRequest: EventSource<'hvchat:open'>;
    readonly onAccounts: EventSource<'hvchat:accounts'>;
  };
  readonly chatDrafts: Answering<'chatDrafts'>;
};

/**
 * `isChatHidden` and `now` are functions because their answers change while the parts live on.
 * They are called anew for each request or event, and a value read once at the start would go
 * stale.
 */
export type FeaturePartsDeps = {
  features: OptionalFeatures;
  lockedServices: Pick<LockedServiceGuard, 'needAllUnlocked'>;
  /** Nobody may read what was typed in the chat now. */
  isChatHidden: () => boolean;
  showWindow: () => void;
  /** The time of day in milliseconds. */
  now: () => number;
};

/**
 * Builds one part for each feature, in most cases straight from its operations by `requestsFrom`.
 * Handlers are written out where something must happen around the call: a check for locked
 * services, a status put together, an operation of another name, or drafts held back. `satisfies`
 * checks that no part is absent but keeps the exact types, so a caller can use a single handler
 * such as `parts.account.requests['account:logout']` without a cast.
 */
export function featureUiParts(deps: FeaturePartsDeps) {
  const { features, lockedServices, isChatHidden, showWindow, now } = deps;
  const { account, owner, hub, activity, updates, lock, privacyScreen, network, blocker, sync, backup } = features;
  const { transfer, liveView, sendGuard, diagnostics, screenShare, calls, team, chat, chatDrafts } = features;
  // Read afresh at each call, so the answer to a request and the pushed event have the same form
  // and show the state of that moment.
  const ownerStatus = () => ({ state: owner.state(), hint: owner.hint() });

  // Where a part spreads `requestsFrom` and then names a handler, the order matters: the later
  // entry wins. With the spread last, "account:logout" would go straight to the feature without
  // the check, and "liveView:stop" would end live view itself instead of one session.
  return {
    account: {
      requests: {
        ...requestsFrom('account', account),
        'account:logout'(options) {
          // Throws while a service is locked, and so comes before the logout: a refusal leaves the
          // session and the data as they were. Without `clearLocalData` nothing is checked.
          if (options.clearLocalData) lockedServices.needAllUnlocked('clearLocal');
          return account.logout(options);
        },
      },
      events: { 'account:changed': account.onChange },
    },
    owner: {
      requests: {
        'owner:status': ownerStatus,
        // Waits for the choice to be carried out before it reads the status, or the page would be
        // told the old one. If `resolve` fails, the page gets the error and no status.
        async 'owner:resolve'(choice) {
          await owner.resolve(choice);
          return ownerStatus();
        },
      },
      events: { 'owner:changed': (push) => owner.onChange(() => push(ownerStatus())) },
    },
    hub: { requests: requestsFrom('hub', hub), events: { 'hub:statusChanged': hub.onChange } },
    activity: { requests: requestsFrom('activity', activity), events: { 'activity:entry': activity.onEntry } },
    updates: {
      requests: requestsFrom('updates', updates),
      events: {
        'updates:statusChanged': updates.onChange,
        'ui:openUpdates': (push) =>
          updates.onOpenWanted((request) => {
            // The window is called up before the page hears of the request, so the update screen
            // does not open unseen.
            showWindow();
            push(request);
          }),
      },
    },
    lock: { requests: requestsFrom('lock', lock), events: { 'lock:changed': lock.onChange } },
    privacyScreen: {
      requests: requestsFrom('privacyScreen', privacyScreen),
      events: {
        'privacyScreen:changed': privacyScreen.onChange,
        'privacyScreen:exitRequested': (push) =>
          privacyScreen.onExitRequested(() => push({ at: new Date(now()).toISOString() })),
        'privacyScreen:marketChanged': privacyScreen.onMarketChange,
      },
    },
    network: {
      requests: requestsFrom('network', network),
      events: { 'network:changed': network.onChange, 'network:statusChanged': network.onStatusChange },
    },
    privacy: { requests: requestsFrom('privacy', blocker), events: { 'privacy:statsChanged': blocker.onChange } },
    sync: { requests: requestsFrom('sync', sync), events: { 'sync:statusChanged': sync.onChange } },
    backup: {
      requests: {
        ...requestsFrom('backup', backup),
        'backup:import'(token, options) {
          // Unlike the logout, this is checked whatever the options say: a 'merge' is refused as
          // well while a service is locked. It throws before the feature sees the token.
          lockedServices.needAllUnlocked('restore');
          return backup.import(token, options);
        },
      },
    },
    transfer: {
      requests: requestsFrom('transfer', transfer),
      events: { 'transfer:changed': transfer.onChange, 'transfer:progress': transfer.onProgress },
    },
    liveView: {
      requests: {
        ...requestsFrom('liveView', liveView),
        'liveView:stop': (sessionId) => liveView.stopSession(sessionId),
      },
      events: { 'liveView:changed': liveView.onChange },
    },
    sendGuard: {
      requests: requestsFrom('sendGuard', sendGuard),
      events: {
        'sendGuard:changed': (push) => sendGuard.onChange(() => push(sendGuard.status())),
        'sendGuard:approvalRequest': sendGuard.onApprovalRequest,
      },
    },
    diagnostics: {
      requests: requestsFrom('diagnostics', diagnostics),
      events: { 'diagnostics:changed': diagnostics.onChange },
    },
    screenShare: {
      requests: {
        ...requestsFrom('screenShare', screenShare),
        'screenShare:stop': (target, options) => screenShare.stopSharing(target, options),
      },
      events: { 'screenShare:state': screenShare.onChange },
    },
    calls: { requests: requestsFrom('calls', calls), events: { 'calls:state': calls.onChange } },
    team: { requests: requestsFrom('team', team), events: { 'team:changed': team.onChange } },
    chatSession: {
      requests: chat,
      events: { 'hvchat:changed': chat.onChange, 'hvchat:event': chat.onEvent, 'hvchat:open': chat.onOpenRequest },
    },
    chatAccounts: { requests: chat, events: { 'hvchat:accounts': chat.onAccounts } },
    chatDrafts: {
      requests: {
        'hvchat:keepDrafts'(slot, drafts) {
          // While the chat is hidden the drafts are dropped without an error and are not saved up
          // for later. What was kept before stays in the feature, but the request below answers
          // with an empty object until the chat is visible again.
          if (!isChatHidden()) chatDrafts.keepDrafts(slot, drafts);
        },
        'hvchat:keptDrafts': () => (isChatHidden() ? {} : chatDrafts.keptDrafts()),
      },
    },
  } satisfies UiPartsOf<
    Exclude<keyof OptionalFeatures, 'blocker' | 'chat'> | 'privacy' | 'chatSession' | 'chatAccounts'
  >;
}
