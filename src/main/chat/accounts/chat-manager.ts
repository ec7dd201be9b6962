// All that the rest of the application sees of the chat: it finds the account that a request names, passes on what the
// accounts have to tell, and adds them up.
import type { Platform } from '../../../shared/app/app-info';
import { attemptAsync } from '../../../shared/base/attempt';
import { createEndings } from '../../../shared/base/endings';
import { createEvent } from '../../../shared/base/event';
import { bindingsOf } from '../../../shared/bridge/key-bindings';
import type { ChatEvents } from '../../../shared/bridge/requests/chat';
import { type RequestOf, requestsOf } from '../../../shared/bridge/ui-messages';
import { HVCHAT_NOTIFY_TAG_PREFIX } from '../../../shared/chat/chat-notify-tags';
import { type HvChatUnsent, hvChatStateOff } from '../../../shared/chat/hvchat-state';
import type { OsActivationRouter } from '../../desktop/notifications/os-activation-router';
import type { Keyboard } from '../../desktop/shortcuts/keyboard';
import type { AccountService } from '../../online/account/contract';
import type { LockService } from '../../privacy/lock/contract';
import type { ChatLogins } from '../logins/chat-logins';
import { chatFolderOf, errorCodeOf } from '../sessions/data/chat-folder';
import { hasHvChatLocalData } from '../sessions/data/chat-traces';
import { INTERNAL, UNAVAILABLE } from '../sessions/refusals';
import { createGate } from '../sessions/slot/chat-screen';
import { createAccountData } from './account-data';
import { type AccountSlot, type AccountSlotsDeps, createAccountSlots } from './account-slots';
import { createAccountsView } from './accounts-view';
import type { HvChatManager } from './contract';
import { type ChatRoute, parseHvChatTag } from './notification-tags';
import { createInstallHold } from './unsent-quit-guard';

export type ChatManagerDeps = Omit<AccountSlotsDeps, 'labelOf' | 'follow' | 'changed' | 'logins' | 'lock'> & {
  account: Pick<AccountService, 'signedInAs' | 'openPortal'>;
  logins: ChatLogins;
  lock: Pick<LockService, 'isLocked' | 'onChange' | 'status' | 'unlock'>;
  activations: Pick<OsActivationRouter, 'register'>;
  keyboard: Pick<Keyboard, 'bind'>;
  platform: Platform;
  /** The portal then does not know yet who the user is. */
  isPortalGuarded: () => boolean;
  /** Of the portal. */
  appUrl: string;
  openExternal: (address: string) => Promise<void>;
  onWindowFocus: (tell: () => void) => () => void;
};

type News = { [Name in keyof ChatEvents]: ReturnType<typeof createEvent<ChatEvents[Name]>> };
const ROUTE_LIFE_MS = 60_000;
const MAX_ROUTES = 8;

export function createChatManager(deps: ChatManagerDeps): HvChatManager {
  const { userData, account, logins, lock, privacyScreen, owner, activations, keyboard, showWindow } = deps;
  const { secrets, lang, now, timers, log } = deps;
  const newsOf = <Name extends keyof ChatEvents>() =>
    createEvent<ChatEvents[Name]>((err) => log.warn('pendengar HV Chat melempar error', { err }));
  const news: News = {
    'hvchat:changed': newsOf<'hvchat:changed'>(),
    'hvchat:event': newsOf<'hvchat:event'>(),
    'hvchat:open': newsOf<'hvchat:open'>(),
    'hvchat:accounts': newsOf<'hvchat:accounts'>(),
  };
  const counted = createEvent<void>((err) => log.warn('pendengar HV Chat melempar error', { err }));
  const subscriptions = createEndings();
  let isUiReady = false;
  let isTelling = false;
  let lastTold = '';
  let wasGated = false;
  /** An account that was just added, to be shown as soon as somebody may look. */
  let slotToShow: string | null = null;
  let waitingRoutes: ReadonlyArray<{ route: ChatRoute; atMs: number }> = [];

  const isGated = createGate({ lock, privacyScreen });

  const slots = createAccountSlots({
    ...deps,
    labelOf: (slot) => view.labelOf(slot),
    follow(record) {
      const { slot, session } = record;
      if (isUiReady) session.markUiReady();
      return createEndings([
        session.onChange((state) => {
          news['hvchat:changed'].emit({ slot, state });
          if (slots.list().length > 1) session.loadProfileHint();
        }),
        session.onCount(changed),
        session.onEvent((event) => news['hvchat:event'].emit({ slot, event })),
        session.onOpenRequest(({ conversationId }) => news['hvchat:open'].emit({ slot, conversationId })),
      ]).endAll;
    },
    changed,
  });
  const view = createAccountsView({ slots: slots.list, logins, account, owner, secrets, lang });
  const data = createAccountData({ userData, slots, logins, lock, now, log });

  /** The list goes out once for all changes of a moment, and only when it looks different. */
  function changed() {
    if (isTelling) return;
    isTelling = true;
    queueMicrotask(() => {
      isTelling = false;
      tell();
    });
  }
  function tell() {
    counted.emit();
    bindKeys();
    openWaiting();
    if (isGated()) return;
    const accounts = view.read();
    if (JSON.stringify(accounts) !== lastTold) {
      lastTold = JSON.stringify(accounts);
      news['hvchat:accounts'].emit(accounts);
    }
    if (slotToShow === null || !data.find(slotToShow)) return;
    news['hvchat:open'].emit({ slot: slotToShow, conversationId: null });
    slotToShow = null;
  }

  let boundKeys = 0;
  function bindKeys() {
    const isUsable = !isGated() && slots.primary()?.session.state().available === true;
    const count = isUsable && slots.list().length > 1 ? slots.list().length : 0;
    if (count === boundKeys) return;
    boundKeys = count;
    const all = bindingsOf('hvchat-account', deps.platform);
    keyboard.bind(
      'hvchat-accounts',
      all.filter(({ command }) => 'index' in command && command.index < count),
    );
  }

  function followGate() {
    if (isGated() === wasGated) return;
    wasGated = isGated();
    lastTold = '';
    changed();
  }

  function open({ slot, conversationId }: ChatRoute): boolean {
    const record = slot === null ? slots.primary() : data.find(slot);
    record?.session.openConversation(conversationId);
    return record !== undefined;
  }
  /** A click can come before its account is there. */
  function openWaiting() {
    const isFresh = ({ atMs }: { atMs: number }) => timers.monotonicMs() - atMs <= ROUTE_LIFE_MS;
    waitingRoutes = waitingRoutes.filter((waiting) => isFresh(waiting) && !open(waiting.route));
  }
  function onActivation({ tag }: { tag: string }) {
    const route = parseHvChatTag(tag);
    if (route && open(route)) return;
    showWindow();
    if (route) waitingRoutes = [...waitingRoutes, { route, atMs: timers.monotonicMs() }].slice(-MAX_ROUTES);
  }

  function onAdded(slot: string) {
    const before = data.find(slot);
    slots.sync();
    if (before && data.find(slot) === before) void before.session.restartLogin(); // it has a new login
    slotToShow = slot;
    changed();
  }

  /** Whatever comes from an account that has gone meanwhile counts for nothing. */
  async function ask<Answer>(slot: string, work: (record: AccountSlot) => Promise<Answer>, otherwise: Answer) {
    const record = data.find(slot);
    const answer = record ? await work(record) : otherwise;
    return record && data.find(slot) === record ? answer : otherwise;
  }
  const FALLBACKS: Partial<Record<RequestOf<'chatSession'>, () => unknown>> = {
    'hvchat:retryStart': hvChatStateOff,
    'hvchat:ackLostSends': () => null,
    'hvchat:ackDiscardedSent': () => null,
  };
  const routed = Object.fromEntries(
    requestsOf('chatSession').map((channel) => [
      channel,
      (slot: string, ...args: unknown[]) =>
        ask(
          slot,
          ({ session }) => (session.requests[channel] as (...args: unknown[]) => Promise<unknown>)(...args),
          (FALLBACKS[channel] ?? (() => UNAVAILABLE))(),
        ),
    ]),
  ) as unknown as Pick<HvChatManager, RequestOf<'chatSession'>>;

  async function openSecurity(slot: string) {
    const record = data.find(slot);
    if (!record) return UNAVAILABLE;
    const mode = record.role === 'extra' || deps.isPortalGuarded() ? 'plain' : 'handoff';
    return attemptAsync(
      async () => {
        if (record.role === 'primary') await account.openPortal('security', undefined);
        else await deps.openExternal(new URL('/account/security', deps.appUrl).href);
        return { ok: true, mode } as const;
      },
      (error) => {
        log.warn('halaman Keamanan akun gagal dibuka', { errorCode: errorCodeOf(error) });
        return INTERNAL;
      },
    );
  }

  const sum = (read: (record: AccountSlot) => number) =>
    slots.list().reduce((total, record) => total + read(record), 0);

  function unsent(): HvChatUnsent | null {
    if (slots.list().length === 0) return null;
    const count = (kind: keyof HvChatUnsent) => sum(({ session }) => session.state().unsent[kind]);
    return { confirming: count('confirming'), held: count('held'), failed: count('failed') };
  }

  return Object.freeze({
    ...routed,
    async 'hvchat:readState'(slot: string) {
      isUiReady = true;
      for (const { session } of slots.list()) if (session.slot !== slot) session.markUiReady();
      return ask(slot, ({ session }) => session.requests['hvchat:readState'](), hvChatStateOff());
    },
    /** At most one conversation of all accounts is being looked at. */
    async 'hvchat:setViewing'(slot: string, conversationId: string | null) {
      const target = data.find(slot);
      for (const record of slots.list()) {
        await record.session.requests['hvchat:setViewing'](record === target ? conversationId : null);
      }
    },
    'hvchat:resetLocalData': data.resetLocalData,

    async 'hvchat:readAccounts'() {
      slots.sync();
      return view.read();
    },
    'hvchat:addAccountStart': logins.addStart,
    async 'hvchat:addAccountCancel'() {
      logins.addCancel();
      return null;
    },
    'hvchat:removeAccount': data.removeAccount,
    'hvchat:setAccountPrefs': async (slot: string, prefs: { label?: string | null; notify?: boolean }) =>
      data.find(slot) ? logins.setPrefs(slot, prefs) : UNAVAILABLE,
    'hvchat:openSecurity': ({ slot }: { slot: string }) => openSecurity(slot),

    state: (slot: string) => slots.find(slot)?.session.state() ?? null,
    folders: () =>
      slots.list().map(({ slot, accountId, session }) => ({
        slot,
        chatId: session.state().accountId,
        folder: chatFolderOf(userData, accountId),
      })),
    unsent,
    holdsInstall: createInstallHold(unsent, timers.monotonicMs),
    badgeCount: () => sum(({ session }) => session.badgeCount()),
    noticePending: () => sum(({ session }) => session.state().lostSends + session.state().discardedSent) > 0,
    onCount: counted.on,
    hasLocalData: () => hasHvChatLocalData(userData),
    clearLocalData: data.clearLocalData,

    applyConfigChatBeta({ accountsMax, quotaOpen }: { accountsMax: number; quotaOpen: boolean }) {
      logins.noteAccountsMax(accountsMax);
      for (const { session } of slots.list()) session.noteQuotaOpen(quotaOpen);
      changed();
    },
    validateLogins: logins.validateAll,

    onChange: news['hvchat:changed'].on,
    onEvent: news['hvchat:event'].on,
    onOpenRequest: news['hvchat:open'].on,
    onAccounts: news['hvchat:accounts'].on,

    start() {
      wasGated = isGated();
      subscriptions.endAll();
      subscriptions.add(
        deps.primaryAccount.onChange(slots.syncSoon),
        logins.onChange(slots.syncSoon),
        logins.onAdded(onAdded),
        logins.onSlotBeta(({ slot, access }) => slots.find(slot)?.session.noteBetaAccess(access)),
        owner.onChange(slots.syncSoon),
        lock.onChange(followGate),
        privacyScreen.onChange(followGate),
        deps.onWake(slots.lookAgain),
        deps.onWindowFocus(slots.lookAgain),
      );
      slots.start();
      subscriptions.add(activations.register(HVCHAT_NOTIFY_TAG_PREFIX, onActivation));
    },
    async stop(options: { pause?: boolean } = {}) {
      subscriptions.endAll();
      keyboard.bind('hvchat-accounts', []);
      boundKeys = 0;
      await slots.stop(options);
    },
    forceKill: slots.forceKill,
  });
}
