// Carries out the hub's commands in Telegram Web K.
import { MAX_CHAT_CHARS } from '../../../../shared/assistant/command-payloads';
import type { ChatListReading } from '../../../../shared/assistant/page-operations';
import { type TelegramPageState, TG_SELECTORS } from '../../../../shared/assistant/telegram-page';
import { type ChatTarget, isSameChat, type ServiceAdapter } from '../adapter';
import { sendInOpenChat } from '../composer/send';
import { giveDraftBack } from '../composer/tidy-up';
import { conversationResult } from '../conversation-result';
import { AutomationError } from '../errors';
import { summarizeTelegram } from '../inbox/unread-summary';
import type { Purpose } from '../open-by-name';
import { readOpenChat, readRendered } from '../read-history';
import { cleanString } from '../text-rules';
import { findUnreadChats } from '../unread-chats';
import { pollUntil, stepTimeout, unlessTimedOut } from '../waits';
import { TELEGRAM_AGENT } from './agent';
import { openTarget, showsTarget, uncertainChat } from './open-by-address';
import { openByName, showsRow } from './open-by-name';
import { identityText, type TelegramPage, telegramPageOf } from './page';
import { parseReadTarget, parseSendTarget } from './targets';

const identityOf = ({ chatTitle, peerId }: TelegramPageState) => ({ title: chatTitle, key: peerId });
const historyOf = ({ call, context }: TelegramPage, limit: number) => ({
  call,
  context,
  read: () => call('messages', { limit }),
});
const open = (page: TelegramPage, target: ChatTarget, purpose: Purpose) =>
  target.kind === 'name' ? openByName(page, target.name, purpose) : openTarget(page, target);

async function openForSend(page: TelegramPage, target: ChatTarget) {
  const { diag } = page.context;
  diag?.step(target.kind === 'name' ? 'search' : 'open_chat');
  const state = await open(page, target, 'send');
  diag?.step('open_chat');
  if (state.composer) return state;
  // The editor may come a little after the top bar, and the buttons of a blocked chat may show meanwhile.
  if (!(await page.tryWaitState(({ composer }) => composer, state.inputBlocked ? 2_000 : 10_000))) {
    throw new AutomationError('unsupported', 'chatOrChannelBlocked');
  }
  return state;
}

/** A chat opens where the user left it, or at its first unread message. */
async function goToEnd({ call, context }: TelegramPage) {
  const { signal } = context;
  const wait = pollUntil(() => call('scrollDown'), { timeoutMs: stepTimeout(context, 5_000), intervalMs: 150, signal });
  await unlessTimedOut(wait, signal);
}

const isStillOpen = async (page: TelegramPage, state: TelegramPageState) =>
  identityText(await page.call('state')) === identityText(state);

async function isCertainlyTarget(page: TelegramPage, target: ChatTarget, state: TelegramPageState) {
  if (target.kind !== 'name') return showsTarget(page, target, state);
  const { matches, key } = await page.call('findChat', { name: target.name, click: false });
  return matches === 1 && showsRow(state, target.name, key);
}

export const telegramAdapter = Object.freeze({
  type: 'telegram',
  commands: ['message.send', 'conversation.read', 'unread.list'],
  selectorVersion: TG_SELECTORS.version,
  parseSendTarget,
  parseReadTarget,

  async sendMessage(driver, { target, text, progress }, context) {
    const page = telegramPageOf(driver, context);
    await page.ensureApp();
    const identity = identityOf(await openForSend(page, target));
    return sendInOpenChat({
      driver,
      agent: TELEGRAM_AGENT,
      context,
      text,
      chat: cleanString(identity.title, MAX_CHAT_CHARS) || 'Telegram',
      messageIdOf: (rawId) => (/^\d{1,20}$/.test(rawId) ? rawId : null), // "123.0001" is not confirmed yet
      guard: {
        identity,
        async reopen(ownContext) {
          const again = telegramPageOf(driver, { ...ownContext, diag: undefined });
          await again.ensureApp();
          return isSameChat(identity, identityOf(await open(again, target, 'send')));
        },
      },
      onFire: () => (progress.fired = true),
      onRisk: () => (progress.risky = true),
    });
  },

  async readConversation(driver, { target, limit }, context) {
    const page = telegramPageOf(driver, context);
    await page.ensureApp();
    context.diag?.step('open_chat');
    const state = await open(page, target, 'read');
    context.diag?.step('read_messages');
    await goToEnd(page);
    const reading = await readOpenChat(historyOf(page, limit), limit);
    if (!(await isStillOpen(page, state))) throw uncertainChat();
    await page.call('scrollDown'); // the page would remember the place to which we scrolled
    return conversationResult(reading, limit, state.chatTitle ?? '', context);
  },

  async returnDraft(driver, { target, ...leftovers }, context) {
    const page = telegramPageOf(driver, context);
    await page.ensureApp();
    const identity = identityOf(await openForSend(page, target));
    await giveDraftBack({ driver, agent: TELEGRAM_AGENT, identity }, context, leftovers);
  },

  async currentChat(driver, context) {
    const page = telegramPageOf(driver, context);
    const state = page.isAtHome() ? await page.call('state') : null;
    return state?.chatOpen ? { ...identityOf(state), place: await page.call('place') } : null;
  },

  async restoreChat(driver, { key, place }, context) {
    const page = telegramPageOf(driver, context);
    if (!key || !/^-?\d{1,20}$/.test(key)) return;
    if ((await page.call('state')).peerId === key) {
      if (place) await page.call('goTo', { place });
      return;
    }
    await page.closeChats(); // or the command's chat would stay below the user's
    if ((await page.call('state')).peerId === key) return;
    await page.goTo(`#${key}`, 5_000);
    await page.tryWaitState(({ peerId }) => peerId === key, 5_000);
  },

  summarizeUnread: summarizeTelegram,

  async listUnreadChats(driver, request, context) {
    const page = telegramPageOf(driver, context);
    await page.ensureApp();
    context.diag?.step('unread_list');
    const service = { summarize: summarizeTelegram, type: 'telegram' };
    return findUnreadChats({ driver, agent: TELEGRAM_AGENT, context, service }, request);
  },

  async readChatList(driver, context) {
    const page = telegramPageOf(driver, context);
    if (!page.isAtHome()) return null;
    context.diag?.step('unread_list');
    return (await page.call('chatList', { limit: 200 })) as ChatListReading; // only a waiting call can be stopped
  },

  async closeChat(driver, context) {
    const page = telegramPageOf(driver, context);
    if (!page.isAtHome() || (await page.closeChats()) || (await page.call('state')).inUse) return;
    if (await driver.press('Escape', context)) await page.tryWaitState(({ chatOpen }) => !chatOpen, 1_500);
  },

  async readIfOpen(driver, { target, limit }, context) {
    const page = telegramPageOf(driver, context);
    if (!page.isAtHome()) return null;
    const state = await page.call('state');
    // Away from its end, a chat may not hold its newest messages.
    if (state.login !== 'logged_in' || !state.atEnd || !(await isCertainlyTarget(page, target, state))) return null;
    context.diag?.step('read_messages');
    const reading = await readRendered(historyOf(page, limit));
    return (await isStillOpen(page, state)) ? conversationResult(reading, limit, state.chatTitle ?? '', context) : null;
  },
} satisfies ServiceAdapter);
