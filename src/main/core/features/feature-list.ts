// All features of the application, and the orders that hold between them. None is ever missing, so nothing asks which
// of them are there.
import { wireAccount } from './account';
import { wireActivity } from './activity';
import { wireBackup } from './backup';
import { wireBlocker } from './blocker';
import { wireCalls } from './calls';
import { wireChat } from './chat';
import { wireChatDrafts } from './chat-drafts';
import { wireCommands } from './commands';
import { wireDiagnostics } from './diagnostics';
import { wireHub } from './hub';
import { wireInboxObserver } from './inbox-observer';
import { wireLiveView } from './live-view';
import { wireLock } from './lock';
import { wireNetwork } from './network';
import { wireOwner } from './owner';
import { wireAppearance, wireSiteIcons, wireSiteNames } from './page-integration';
import { wirePrivacyScreen } from './privacy-screen';
import { wireRemoteConfig } from './remote-config';
import { wireScreenShare } from './screen-share';
import { wireSendGuard } from './send-guard';
import { wireSync } from './sync';
import { wireTeam } from './team';
import { wireTransfer } from './transfer';
import { wireUpdates } from './updates';

/** They start in this order. */
export const FEATURES = {
  // Around the services' pages.
  network: wireNetwork,
  blocker: wireBlocker,
  appearance: wireAppearance,
  siteIcons: wireSiteIcons,
  siteNames: wireSiteNames,

  // What the others ask at any time.
  lock: wireLock,
  owner: wireOwner,
  activity: wireActivity,
  backup: wireBackup,
  inboxObserver: wireInboxObserver,

  updates: wireUpdates,
  diagnostics: wireDiagnostics,

  // What guards access from elsewhere, and then the link that it guards.
  team: wireTeam,
  sendGuard: wireSendGuard,
  liveView: wireLiveView,
  screenShare: wireScreenShare,
  commands: wireCommands,
  hub: wireHub,

  sync: wireSync,
  account: wireAccount,
  privacyScreen: wirePrivacyScreen,
  transfer: wireTransfer,
  calls: wireCalls,
  chatDrafts: wireChatDrafts,
  chat: wireChat,
  remoteConfig: wireRemoteConfig,
};

export type FeatureName = keyof typeof FEATURES;
/** What the features offer to each other and to the core. */
export type Features = { readonly [Name in FeatureName]: ReturnType<(typeof FEATURES)[Name]>['service'] };

/** They join each service view in this order, the way of its requests first. Those not named here come after them. */
export const VIEW_HOOK_ORDER: readonly FeatureName[] = ['network', 'blocker', 'appearance', 'calls'];
