// All that the command executor knows of a chat service: one record of operations, the same for each.
import type { ConversationReadResult, MessageSendResult, SentBy } from '../../../shared/assistant/command-results';
import type { CommandType } from '../../../shared/assistant/command-types';
import type { ChatIdentity, ChatListReading, PersonsChat } from '../../../shared/assistant/page-operations';
import { sameName } from '../../../shared/assistant/same-name';
import type { Logger } from '../../base/logging/log';
import type { SendChatEvidence, SendGuardExec } from '../send-guard/send-ticket';
import type { DiagRecorder } from './diag-recorder';
import type { Summarize } from './inbox/unread-summary';
import type { PageDriver } from './page-driver';
import type { UnreadFound, UnreadRequest } from './unread-chats';

export type ChatTarget =
  { kind: 'phone'; digits: string } | { kind: 'username'; username: string } | { kind: 'name'; name: string };

export type VerifiedSend = { rawId: string; chatKey: string | null; chat: string };

/** What the command behind the work wants to hear of it, and its word on how far it may go. */
export type CommandPort = {
  /** Throws when the user has taken the permission back meanwhile. Asked at every step until the message is out. */
  requirePermission(): void;
  /** Holds the user's draft while the message stands in its place. */
  keepDraft(draft: string): void;
  forgetDraft(): void;
  onSentVerified(sent: VerifiedSend): void;
  /** Who had the message sent, if that is known. */
  sentByOf(rawId: string, chat: string): SentBy | null;
  /** When somebody last wrote in the chat that is read. */
  onLastIncoming(chat: string, at: number): void;
  /** The service shows a sign that the account is restricted. */
  onRestricted(reason: 'banner'): void;
};

const ignore = () => {};
/** For work that no command waits for; each command says only what it wants otherwise. */
export const NO_COMMAND: CommandPort = Object.freeze({
  requirePermission: ignore,
  keepDraft: ignore,
  forgetDraft: ignore,
  onSentVerified: ignore,
  sentByOf: () => null,
  onLastIncoming: ignore,
  onRestricted: ignore,
});

export type AutomationContext = {
  signal: AbortSignal;
  /** On the clock `now`. */
  deadline: number;
  now: () => number;
  homeUrl: string;
  instanceId: string;
  log: Logger;
  /** Absent while something is tidied up: it tells how far the command itself got. */
  diag?: DiagRecorder;
  command: CommandPort;
};

/** Filled by the adapter as it goes. With `fired` or `risky` the message may be out, however the command ends. */
export type SendProgress = { fired: boolean; risky: boolean; chat: SendChatEvidence | null; newContact: boolean };
export type SendRequest = { target: ChatTarget; text: string; guard: SendGuardExec; progress: SendProgress };
/** `text` is the message that was typed over the draft. */
export type DraftToReturn = { target: ChatTarget; draft: string; text: string };
export type ReadRequest = { target: ChatTarget; limit: number };

export type ServiceAdapter = {
  readonly type: string;
  readonly commands: readonly CommandType[];
  readonly selectorVersion?: string;
  /** It claims the send itself, once it sees the chat, and shows the send guard what stands there. */
  readonly guarded?: boolean;
  /** For sends of the assistant, which may not name a chat by its title. */
  parseSendTarget(to: string): ChatTarget;
  parseReadTarget(chat: string): ChatTarget;
  sendMessage(driver: PageDriver, request: SendRequest, context: AutomationContext): Promise<MessageSendResult>;
  readConversation(
    driver: PageDriver,
    request: ReadRequest,
    context: AutomationContext,
  ): Promise<ConversationReadResult>;
  currentChat?(driver: PageDriver, context: AutomationContext): Promise<PersonsChat | null>;
  restoreChat?(
    driver: PageDriver,
    chat: PersonsChat,
    context: AutomationContext,
    /** The chat is worth a load of the whole page. */
    mayReload: boolean,
  ): Promise<void>;
  listUnreadChats?(driver: PageDriver, request: UnreadRequest, context: AutomationContext): Promise<UnreadFound>;
  /** Only looks: the user may be working in the page. */
  readChatList?(driver: PageDriver, context: AutomationContext): Promise<ChatListReading | null>;
  summarizeUnread?: Summarize;
  /** After a crash: takes away what stands of the message, and types the draft again. */
  returnDraft?(driver: PageDriver, draft: DraftToReturn, context: AutomationContext): Promise<void>;
  closeChat?(driver: PageDriver, context: AutomationContext): Promise<void>;
  /** Only looks; null unless the open chat is certainly the target. */
  readIfOpen?(
    driver: PageDriver,
    request: ReadRequest,
    context: AutomationContext,
  ): Promise<ConversationReadResult | null>;
};

export function isUnderHome(url: string, homeUrl: string): boolean {
  if (!URL.canParse(url) || !URL.canParse(homeUrl)) return false;
  const [page, home] = [new URL(url), new URL(homeUrl)];
  return page.origin === home.origin && page.pathname.startsWith(home.pathname);
}

export const isSameChat = (a: ChatIdentity, b: ChatIdentity) =>
  a.key && b.key ? a.key === b.key : sameName(a.title, b.title);
