// Gives the built-in chat a place in the application.
import { createEndings } from '../../../shared/base/endings';
import type { HvChatManager } from '../../chat/accounts/contract';
import { createPrimaryAccountPort } from '../../chat/accounts/primary-port';
import { createSingleAccount } from '../../chat/accounts/single-account';
import { chatUiPart } from '../../chat/accounts/ui-part';
import { embeddedEngineSha256, PRODUCTION_CHAT_PINS, PRODUCTION_CHAT_URL } from '../../chat/engine/build-settings';
import { resolveChatEndpoint } from '../../chat/engine/chat-endpoint';
import { createEngineFactory } from '../../chat/engine/engine-factory';
import { resolveEngineBinary } from '../../chat/engine/engine-location';
import { pauseHvChatForInstall } from '../../chat/sessions/pause-for-install';
import { resolveAccountUrls } from '../../online/account/account-urls';
import type { Feature, FeatureDeps } from './feature';

/** Less than the installation waits for each feature, so that engines are ended in time. */
const PAUSE_LIMIT_MS = 1_400;

export function wireChat(deps: FeatureDeps): Feature<HvChatManager, 'chatSession' | 'chatAccounts'> {
  const { host, environment, userData, core, desktop, features, mainWindow, showWindow, lang, now, timers } = deps;
  const { app, power } = host;
  const log = deps.log.child('hvchat');
  const { account, lock, privacyScreen, owner } = features;
  const session = () => host.session('');
  const window = () => mainWindow()?.window() ?? null;
  const embeddedSha256 = embeddedEngineSha256();
  const binary = () => resolveEngineBinary({ app, environment, embeddedSha256 });
  const builtIn = { url: PRODUCTION_CHAT_URL, pins: PRODUCTION_CHAT_PINS };

  const chat = createSingleAccount({
    userData,
    clientVersion: app.version,
    lang,
    previewAllowed: () => core.settings.get().notifications.showPreview,
    secrets: host.secrets,
    apiUrl: resolveAccountUrls(app.isPackaged, environment).api,
    fetch: (address, options) => session().fetch(address, options),
    resolveProxy: (address) => session().resolveProxy(address),
    lock,
    privacyScreen,
    owner,
    windowFocused: () => window()?.isFocused === true,
    showWindow,
    closeNotifications: desktop.notifications.closeSystemByTagPrefix,
    binary,
    endpoint: resolveChatEndpoint(app.isPackaged, environment, (message) => log.warn(message), builtIn),
    now,
    random: Math.random,
    timers,

    account: createPrimaryAccountPort(account),
    log: log.child('utama'),
    engineFactory: createEngineFactory({ binary, log: log.child('utama').child('engine'), timers }),
    showSystemNotification: desktop.notifications.showSystem,
    onWake: (tell) =>
      createEndings([app.onNetworkReturned(tell), power.onResumed(tell), power.onScreenUnlocked(tell)]).endAll,
    onWindowFocus: (tell) => app.onWindowFocused((focused) => void (focused === window() && tell())),
    openSecurity: async () => void (await account.openPortal('security', undefined)),
  });
  const { start, stop, clearLocalData } = chat;
  return {
    service: chat,
    ui: chatUiPart(chat),
    start,
    stop: () => stop(),
    pauseForUpdate: () => pauseHvChatForInstall(chat, PAUSE_LIMIT_MS, timers),
    resumeAfterUpdate: start,
    clearLocalData,
  };
}
