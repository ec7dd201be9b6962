// Gives the built-in chat a place in the application.
import type { Session } from '../../../host/api';
import { createChatManager } from '../../chat/accounts/chat-manager';
import type { HvChatManager } from '../../chat/accounts/contract';
import { createPrimaryAccountPort } from '../../chat/accounts/primary-port';
import { chatUiPart } from '../../chat/accounts/ui-part';
import { createUnsentQuitGuard } from '../../chat/accounts/unsent-quit-guard';
import { embeddedEngineSha256 } from '../../chat/engine/build-settings';
import { createEngineFactory } from '../../chat/engine/engine-factory';
import { resolveEngineBinary } from '../../chat/engine/engine-location';
import { createChatLogins } from '../../chat/logins/chat-logins';
import { pauseHvChatForInstall } from '../../chat/sessions/pause-for-install';
import { isPortalGuarded } from '../../online/account/portal/portal';
import { withdrawnOnHiding } from '../guards/hiding';
import { onWakeUp } from '../recovery/wake-ups';
import type { Feature, FeatureDeps } from './feature';

/** Less than the installation waits for each feature, so that engines are ended in time. */
const PAUSE_LIMIT_MS = 1_400;

/**
 * Wires two parts that live together: the logins, and the chat manager, which receives them.
 * Account, lock, privacy screen, owner and hub are read during wiring and so are made first;
 * remote config and the drafts are read only at the moment of use.
 */
export function wireChat(deps: FeatureDeps): Feature<HvChatManager, 'chatSession' | 'chatAccounts'> {
  const {
    host,
    servers: urls,
    environment,
    userData,
    core,
    desktop,
    features,
    mainWindow,
    showWindow,
    lang,
    now,
    timers,
  } = deps;
  const { app } = host;
  const log = deps.log.child('hvchat');
  const { account, lock, privacyScreen, owner } = features;
  // Session and window are looked up at every use. At wiring the browser does not run and the main
  // window is still null, so a value kept from now would be of no use later.
  const session = () => host.session('');
  const window = () => mainWindow()?.window() ?? null;
  const embeddedSha256 = embeddedEngineSha256();
  // The embedded hash is taken once, but the engine's location is resolved again at each call. The
  // manager and the engine factory share this one function, so both go by the same rule.
  const binary = () => resolveEngineBinary({ app, environment, embeddedSha256 });
  const fetch: Session['fetch'] = (address, options) => session().fetch(address, options);
  // Tells only when the window that gained the focus is the main one; other windows of the
  // application do not count.
  const onWindowFocus = (tell: () => void) => app.onWindowFocused((focused) => void (focused === window() && tell()));

  const logins = createChatLogins({
    userData,
    app,
    secrets: host.secrets,
    fetch,
    urls,
    account,
    owner,
    hub: features.hub,
    openPrivately: host.shell.openPrivately,
    onWindowFocus,
    onWake: (tell) => onWakeUp(host, tell),
    now,
    random: Math.random,
    timers,
    log: log.child('logins'),
  });
  const chat = createChatManager({
    userData,
    clientVersion: app.version,
    lang,
    previewAllowed: () => core.settings.get().notifications.showPreview,
    secrets: host.secrets,
    apiUrl: urls.api,
    fetch,
    resolveProxy: (address) => session().resolveProxy(address),
    lock,
    privacyScreen,
    owner,
    windowFocused: () => window()?.isFocused === true,
    showWindow,
    closeNotifications: desktop.notifications.closeSystemByTagPrefix,
    binary,
    endpoint: urls.chat,
    now,
    random: Math.random,
    timers,

    account,
    primaryAccount: createPrimaryAccountPort(account),
    logins,
    log,
    // Each call builds a factory that writes to the log it was given, while all of them share the
    // same `binary` resolver.
    engineFactoryFor: (engineLog) => createEngineFactory({ binary, log: engineLog, timers }),
    showSystemNotification: desktop.notifications.showSystem,
    onWake: (tell) => onWakeUp(host, tell, features.hub),
    onWindowFocus,
    activations: desktop.activations,
    keyboard: desktop.keyboard,
    platform: app.platform,
    isPortalGuarded: () => isPortalGuarded({ lock: () => lock, settings: core.settings }),
    appUrl: urls.app,
    openExternal: host.shell.openExternal,
    configCovers: () => features.remoteConfig.covers('chat_beta'),
  });
  const messageBox = withdrawnOnHiding(features, host.dialogs.messageBox);
  // Added during wiring and not in `start`, so the gate knows the question even if somebody quits
  // before the features have started.
  deps.gate.addQuestion(createUnsentQuitGuard({ unsent: chat.unsent, lang, messageBox }));

  function start() {
    logins.start();
    chat.start();
  }
  return {
    service: chat,
    ui: chatUiPart(chat),
    start,
    async stop() {
      // Features stop all at once, so this wait is what puts the drafts before the end of the
      // chat: their keeper asks the chat for its folders. Only then do chat and logins stop, side
      // by side.
      await features.chatDrafts.saveLast();
      await Promise.all([chat.stop(), logins.stop()]);
    },
    // Only the chat is handed over for the pause, not the logins. That is why resuming calls
    // `chat.start` and not the `start` above, which would start the logins a second time.
    pauseForUpdate: () => pauseHvChatForInstall(chat, PAUSE_LIMIT_MS, timers),
    resumeAfterUpdate: chat.start,
    clearLocalData: chat.clearLocalData,
  };
}
