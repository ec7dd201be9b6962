// What the chat screens show of one account: the one whose slot the shell has active. Screens read it through selectors;
// the functions beside this file change it. `resetChatData` in generation.ts empties it.
import type { HvChatConversationView, HvChatDeviceView, HvChatMessageView } from '../../../../shared/chat/chat-records';
import type { EngineResult } from '../../../../shared/chat/engine-protocol';
import { type HvChatState, hvChatStateOff } from '../../../../shared/chat/hvchat-state';
import type { HvChatProfile } from '../../../../shared/chat/server-answers';
import { createUiStore } from '../../../state/store/ui-store';
import type { ChatUsers } from '../format/chat-names';
import type { ChatDialogDescriptor } from './chat-dialog';

export type ChatMessage = HvChatMessageView & {
  /** Of a message that began as a send of this computer: its row stays the same when the engine's copy comes. */
  readonly localKey?: string;
  /** Only this page knows it, or the core's queue of sends. */
  readonly localOnly?: boolean;
  /** The core's queue holds it. */
  readonly mainOwned?: boolean;
  /** Nobody knows yet whether the server has it. */
  readonly uncertain?: boolean;
  /** It waits until the server's trouble with this conversation is over. */
  readonly held?: boolean;
  /** The server may have it already. */
  readonly maybeStored?: boolean;
};

export type Arrival = { readonly number: number; readonly message: ChatMessage };

/** A window on the messages of one conversation, oldest first. */
export type ChatThread = {
  readonly messages: readonly ChatMessage[];
  readonly hasOlder: boolean;
  /** Only after a jump into the history. */
  readonly hasNewer: boolean;
  readonly loading: 'initial' | 'older' | 'newer' | null;
  readonly failed: boolean;
  /** The end whose next page could not be read. It is tried again when the user scrolls. */
  readonly stalled: 'older' | 'newer' | null;
  /** Grows whenever the window is to be replaced; pages of an earlier one are dropped. */
  readonly window: number;
  /** Where the line "Unread" goes. */
  readonly firstUnreadSeq: number | null;
  /** A wish to show a row. Its nonce tells a repeated wish from the first. */
  readonly jump: { readonly key: string; readonly nonce: number } | null;
  /** The newest message that was ever here; what comes behind it has just arrived. */
  readonly newestSeq: number;
  /** The latest messages of others that arrived while the thread was cached. */
  readonly arrivals: readonly Arrival[];
};

export type ComposerMode = { readonly mode: 'reply' | 'edit'; readonly targetId: string };
export type Draft = { readonly text: string; readonly replyTo: string | null };
export type SearchHit = EngineResult<'messages.search'>['results'][number];
export type LinkOffer = Omit<EngineResult<'link.startNew'>, 'sig_pub'>;
export type ListFilter = 'all' | 'unread' | 'mentions' | 'archived';
type ByConversation<Value> = Readonly<Record<string, Value>>;

/** What goes with the account. */
export type ChatData = {
  conversations: ByConversation<HvChatConversationView>;
  listLoaded: boolean;
  /** It has never been read, and the last try failed. */
  listFailed: boolean;
  threads: ByConversation<ChatThread>;
  users: ChatUsers;
  /** By conversation and account: until when somebody counts as typing. */
  typing: ByConversation<Readonly<Record<string, number>>>;
  blocks: readonly string[];
  privacy: { readonly read_receipts: boolean } | null;
  devices: readonly HvChatDeviceView[] | null;
  drafts: ByConversation<string>;
  composer: ByConversation<ComposerMode>;
  /** Usernames of the members who were picked to be mentioned in the draft, by account. */
  picked: ByConversation<Readonly<Record<string, string>>>;
  /** Drafts that make room while a sent message is edited. */
  displacedDrafts: ByConversation<Draft>;
  query: string;
  searching: boolean;
  results: readonly SearchHit[];
  dialog: ChatDialogDescriptor | null;
  /** Keys of notices that the user has put away. */
  dismissed: Readonly<Record<string, true>>;
  /** New identity keys of people, by account. */
  identityFp: Readonly<Record<string, string>>;
  rejectedIdentity: Readonly<Record<string, { readonly aik_fp: string; readonly conversations: readonly string[] }>>;
  profile: HvChatProfile | null;
};

export type ChatView = {
  slot: string | null;
  status: HvChatState;
  selectedId: string | null;
  /** Whether the user wants to see the details; null follows the width of the window. */
  detailsPref: boolean | null;
  filter: ListFilter;
  /** Grows to ask the composer to take the keyboard focus. */
  composerFocus: number;
  /** The code that this computer shows to be linked. */
  linkOffer: LinkOffer | null;
};

export type HvChatClientState = ChatView & ChatData;

export const noChatData = (): ChatData => ({
  conversations: {},
  listLoaded: false,
  listFailed: false,
  threads: {},
  users: {},
  typing: {},
  blocks: [],
  privacy: null,
  devices: null,
  drafts: {},
  composer: {},
  picked: {},
  displacedDrafts: {},
  query: '',
  searching: false,
  results: [],
  dialog: null,
  dismissed: {},
  identityFp: {},
  rejectedIdentity: {},
  profile: null,
});

export const useHvChatClientStore = createUiStore<HvChatClientState>({
  slot: null,
  status: hvChatStateOff(),
  selectedId: null,
  detailsPref: null,
  filter: 'all',
  composerFocus: 0,
  linkOffer: null,
  ...noChatData(),
});

export const chatState = useHvChatClientStore.getState;
export const setChatState = useHvChatClientStore.setState;
