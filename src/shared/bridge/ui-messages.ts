// The names of all messages between the main window's page and the core, with the small records some of them carry.
// The bridge script in the page refuses every name that is not listed here. It loads before everything else, so this
// file stays free of the schema library: what the arguments must look like is said in request-arguments.ts.

/** What a message is called on the wire, in both directions. */
export const ipcChannel = <Name extends string>(channel: Name) => `hv:${channel}` as const;

/** Requests of the page that the core answers, by feature. */
export const REQUESTS_BY_FEATURE = {
  app: ['app:info', 'app:openExternal', 'app:quit', 'app:relaunch'],
  window: [
    'window:minimize',
    'window:toggleMaximize',
    'window:close',
    'window:isMaximized',
    'window:isShown',
    'window:isSeen',
  ],
  settings: ['settings:get', 'settings:update'],
  services: [
    'services:catalog',
    'services:list',
    'services:states',
    'services:active',
    'services:add',
    'services:update',
    'services:remove',
    'services:reorder',
    'services:activate',
    'services:reload',
    'services:goBack',
    'services:goForward',
    'services:goHome',
    'services:hibernate',
    'services:wake',
    'services:openDevTools',
    'services:clearData',
    'services:openCurrentExternal',
    'services:prewarm',
    'services:sessionInfo',
  ],
  view: ['view:setOverlay', 'view:switchSnapshot', 'view:switchTargetSnapshot', 'view:switchDone'],
  hub: ['hub:status', 'hub:pair', 'hub:unpair', 'hub:reconnect'],
  activity: ['activity:list', 'activity:clear'],
  updates: ['updates:status', 'updates:check', 'updates:install', 'updates:markSeen', 'updates:remoteRespond'],
  workspaces: [
    'workspaces:list',
    'workspaces:add',
    'workspaces:update',
    'workspaces:remove',
    'workspaces:reorder',
    'workspaces:activate',
  ],
  lock: [
    'lock:status',
    'lock:configure',
    'lock:disable',
    'lock:unlock',
    'lock:lockNow',
    'lock:biometricStatus',
    'lock:setBiometric',
    'lock:unlockWithBiometric',
    'lock:setServiceLocked',
    'lock:lockService',
    'lock:unlockService',
  ],
  find: ['find:start', 'find:stop'],
  system: ['system:metrics'],
  downloads: ['downloads:list', 'downloads:open', 'downloads:showInFolder', 'downloads:cancel', 'downloads:clear'],
  network: [
    'network:list',
    'network:create',
    'network:update',
    'network:remove',
    'network:test',
    'network:testDraft',
    'network:statuses',
    'network:importWireguard',
  ],
  privacy: ['privacy:stats'],
  sync: ['sync:status', 'sync:create', 'sync:join', 'sync:now', 'sync:leave', 'sync:resolveHold', 'sync:recreate'],
  backup: ['backup:export', 'backup:inspect', 'backup:import', 'backup:unlock'],
  account: [
    'account:status',
    'account:loginStart',
    'account:loginCancel',
    'account:logout',
    'account:refresh',
    'account:openPortal',
    'account:setWebControl',
  ],
  privacyScreen: [
    'privacyScreen:status',
    'privacyScreen:enter',
    'privacyScreen:exit',
    'privacyScreen:toggle',
    'privacyScreen:market',
  ],
  transfer: [
    'transfer:status',
    'transfer:peers',
    'transfer:trustPeer',
    'transfer:send',
    'transfer:incoming',
    'transfer:accept',
    'transfer:reject',
    'transfer:cancel',
    'transfer:history',
  ],
  liveView: [
    'liveView:status',
    'liveView:setEnabled',
    'liveView:changePin',
    'liveView:resetPin',
    'liveView:setServicePermission',
    'liveView:setAllPermissions',
    'liveView:setOptions',
    'liveView:stop',
    'liveView:pauseRemote',
    'liveView:history',
    'liveView:clearHistory',
  ],
  sendGuard: [
    'sendGuard:status',
    'sendGuard:consent',
    'sendGuard:setOptions',
    'sendGuard:pause',
    'sendGuard:resume',
    'sendGuard:decide',
  ],
  diagnostics: ['diagnostics:status', 'diagnostics:setEnabled', 'diagnostics:exportReport', 'diagnostics:openLogs'],
  owner: ['owner:status', 'owner:resolve'],
  screenShare: ['screenShare:status', 'screenShare:stop'],
  calls: ['calls:status', 'calls:open'],
  media: ['media:permissions:list', 'media:permissions:revoke', 'media:devices:names'],
  team: [
    'team:status',
    'team:setEnabled',
    'team:setMemberPin',
    'team:clearMemberPin',
    'team:open',
    'team:closePanel',
    'team:refresh',
  ],
  chatDrafts: ['hvchat:keepDrafts', 'hvchat:keptDrafts'],
  /** These go to one chat account; its slot is always the first argument. */
  chatSession: [
    'hvchat:readState',
    'hvchat:retryStart',
    'hvchat:resetLocalData',
    'hvchat:setViewing',
    'hvchat:readProfile',
    'hvchat:setDiscoverable',
    'hvchat:setDisplayName',
    'hvchat:claimUsername',
    'hvchat:lookupUser',
    'hvchat:resolveUsers',
    'hvchat:readBeta',
    'hvchat:joinBeta',
    'hvchat:enrollFirst',
    'hvchat:readDevices',
    'hvchat:revokeDevice',
    'hvchat:linkStartNew',
    'hvchat:linkCancel',
    'hvchat:linkPreview',
    'hvchat:linkApprove',
    'hvchat:readResetStatus',
    'hvchat:cancelReset',
    'hvchat:identityReset',
    'hvchat:readConversations',
    'hvchat:readConversation',
    'hvchat:createConversation',
    'hvchat:setConversationTitle',
    'hvchat:addMembers',
    'hvchat:removeMember',
    'hvchat:leaveConversation',
    'hvchat:recreateConversation',
    'hvchat:setConversationLocal',
    'hvchat:markRead',
    'hvchat:setTyping',
    'hvchat:readMessages',
    'hvchat:sendMessage',
    'hvchat:editMessage',
    'hvchat:deleteMessage',
    'hvchat:deleteMessageLocal',
    'hvchat:reactMessage',
    'hvchat:retryMessage',
    'hvchat:readPending',
    'hvchat:discardPending',
    'hvchat:ackLostSends',
    'hvchat:ackDiscardedSent',
    'hvchat:ackStorageWarning',
    'hvchat:searchMessages',
    'hvchat:readSafety',
    'hvchat:setVerified',
    'hvchat:acceptIdentity',
    'hvchat:readBlocks',
    'hvchat:setBlocked',
    'hvchat:readPrivacy',
    'hvchat:setPrivacy',
    'hvchat:sendReport',
  ],
  chatAccounts: [
    'hvchat:readAccounts',
    'hvchat:addAccountStart',
    'hvchat:addAccountCancel',
    'hvchat:removeAccount',
    'hvchat:setAccountPrefs',
    'hvchat:openSecurity',
  ],
} as const satisfies Record<string, readonly string[]>;

export type RequestFeature = keyof typeof REQUESTS_BY_FEATURE;
export type RequestOf<Feature extends RequestFeature> = (typeof REQUESTS_BY_FEATURE)[Feature][number];

export type InvokeChannel = RequestOf<RequestFeature>;
// Marked as pure, so that a script which only takes a limit from this file is built without all the names.
export const INVOKE_CHANNELS: readonly InvokeChannel[] = /* @__PURE__ */ Object.values(REQUESTS_BY_FEATURE).flat();

/** One-way notices of the page to the core. */
export const SEND_CHANNELS = [
  'view:bounds',
  'badge:overlay',
  'view:prefetchSnapshot',
  'view:typeThrough',
  'diagnostics:noticeShown',
  'ui:logError',
] as const;
export type SendChannel = (typeof SEND_CHANNELS)[number];

/** What the core pushes to the page; each event carries exactly one value. */
export const EVENT_CHANNELS = [
  'settings:changed',
  'services:listChanged',
  'services:statesChanged',
  'services:activeChanged',
  'hub:statusChanged',
  'activity:entry',
  'updates:statusChanged',
  'window:maximizedChanged',
  'window:shownChanged',
  'window:seenChanged',
  'shortcut',
  'toast',
  'ui:openActivity',
  'workspaces:changed',
  'workspaces:activeChanged',
  'lock:changed',
  'find:result',
  'downloads:changed',
  'network:changed',
  'network:statusChanged',
  'privacy:statsChanged',
  'sync:statusChanged',
  'account:changed',
  'ui:openUpdates',
  'privacyScreen:changed',
  'privacyScreen:exitRequested',
  'privacyScreen:marketChanged',
  'transfer:changed',
  'transfer:progress',
  'liveView:changed',
  'sendGuard:changed',
  'sendGuard:approvalRequest',
  'owner:changed',
  'diagnostics:changed',
  'screenShare:state',
  'calls:state',
  'team:changed',
  'hvchat:changed',
  'hvchat:event',
  'hvchat:open',
  'hvchat:accounts',
] as const;
export type EventChannel = (typeof EVENT_CHANNELS)[number];

/** The longest text that a toast offers to copy, in UTF-16 units; cut it only between whole characters. */
export const TOAST_COPY_TEXT_MAX = 512;

/** Payload of "toast": a short notice, already in the user's language. */
export type ToastMessage = {
  kind: 'error' | 'success' | 'info';
  message: string;
  copyText?: string;
};

export const PLAIN_SHORTCUT_KINDS = [
  'palette',
  'settings',
  'toggle-sidebar',
  'next-service',
  'prev-service',
  'reload-service',
  'find',
  'lock',
  'shortcuts-help',
  'task-manager',
  'downloads',
  'privacy-screen',
] as const;

/** Payload of "shortcut": a keyboard command. An index counts from 0; workspace -1 stands for all services. */
export type ShortcutCommand =
  | { kind: (typeof PLAIN_SHORTCUT_KINDS)[number] }
  | { kind: 'switch-service' | 'switch-workspace' | 'hvchat-account'; index: number }
  | { kind: 'zoom'; action: 'in' | 'out' | 'reset' };

/** Payload of "find:result". */
export type FindResult = {
  requestId: number;
  activeMatchOrdinal: number;
  matches: number;
  finalUpdate: boolean;
};
