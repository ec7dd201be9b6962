// Carries out the hub's commands in WhatsApp Web.
import { MAX_CHAT_CHARS } from '../../../../shared/assistant/command-payloads';
import { WA_SELECTORS } from '../../../../shared/assistant/whatsapp-selectors';
import { type ChatTarget, isUnderHome, type ServiceAdapter } from '../adapter';
import { AutomationError } from '../errors';
import { summarizeWhatsApp } from '../inbox/unread-summary';
import { normalizePhone, tryNormalizePhone } from '../phone';
import { findUnreadChats } from '../unread-chats';
import { WHATSAPP_AGENT } from './agent';
import { ensureApp } from './ensure-app';
import { sendGuarded } from './guarded-send';
import { call } from './page-calls';
import { closeChat, currentChat, restoreChat } from './persons-chat';
import { readConversation, readIfOpen } from './read-conversation';
import { returnDraft } from './return-draft';

const LIST_ROWS_MAX = 200;

export const whatsappAdapter = Object.freeze({
  type: 'whatsapp',
  commands: ['message.send', 'conversation.read', 'unread.list'],
  selectorVersion: WA_SELECTORS.version,
  guarded: true,

  parseSendTarget: (to): ChatTarget => ({ kind: 'phone', digits: normalizePhone(to) }),

  parseReadTarget(chat): ChatTarget {
    const name = chat.trim();
    const digits = tryNormalizePhone(name);
    if (digits) return { kind: 'phone', digits };
    if (name === '' || name.length > MAX_CHAT_CHARS) throw new AutomationError('invalid_payload', 'chatNameInvalid');
    return { kind: 'name', name };
  },

  sendMessage: sendGuarded,
  readConversation,
  currentChat,
  restoreChat,

  summarizeUnread: summarizeWhatsApp,

  async listUnreadChats(driver, request, ctx) {
    await ensureApp(driver, ctx);
    ctx.diag?.step('unread_list');
    const service = { summarize: summarizeWhatsApp, type: 'whatsapp' };
    return findUnreadChats({ driver, agent: WHATSAPP_AGENT, context: ctx, service }, request);
  },

  async readChatList(driver, ctx) {
    if (!isUnderHome(driver.url(), ctx.homeUrl)) return null;
    ctx.diag?.step('unread_list');
    const answer = await call(driver, { op: 'chatList', limit: LIST_ROWS_MAX }, ctx);
    return 'rows' in answer ? answer : null;
  },

  returnDraft,
  closeChat,
  readIfOpen,
} satisfies ServiceAdapter);
