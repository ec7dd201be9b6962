// What the core may ask of the page function of every chat service, and what it answers.

/** Selectors in the order in which they are tried. */
export type Candidates = string | readonly string[];
/** For each key of a selector table, the position of the candidate that found it; -1 when none did. */
export type CandidateIndex = Record<string, number>;

export type LoginState = 'logged_in' | 'logged_out' | 'loading';
/**
 * `key` is the service's own lasting name of the chat. Where the page shows none, `anchor` is the id of one of the
 * chat's messages: it tells the chat from another of the same title. A chat without messages has only its `pane`, a name
 * for the element that the page makes anew whenever it opens a chat.
 */
export type ChatIdentity = { title?: string | null; key?: string | null; anchor?: string; pane?: string };
/** The uppermost message in sight. */
export type ChatPlace = { id: string; topPx: number };
/** `place` is where the person reads, unless that is the chat's end. */
export type PersonsChat = ChatIdentity & { place?: ChatPlace | null };

export type ComposerAction =
  | 'read'
  | 'signature'
  | 'focus'
  | 'clear'
  | 'execInsert'
  | 'lineBreak'
  | 'paste'
  | 'clickSend'
  | 'enterKey'
  /** Answers once the page has drawn a frame, or with `handled` false when none comes. */
  | 'frame'
  /** Answers at once; the page pastes the text when it has gone on and sent what the box holds now. */
  | 'pasteOnceSent';
export type LineBreakMethod = 'key' | 'beforeinput' | 'execCommand';
export type ComposerRequest = {
  action: ComposerAction;
  text?: string;
  method?: LineBreakMethod;
  expectChat?: ChatIdentity;
};
export type ComposerReading = {
  ok: boolean;
  /** With the blanks at its ends. */
  text: string;
  /** Line breaks and paragraphs in the editor: a new line raises it. */
  sig: number;
  handled: boolean;
  /** The box belongs to what the person has begun: they change an old message, answer one or forward some. */
  inUse: boolean;
  reason?: 'chat_changed';
};

export type SendStatus = 'sent' | 'pending' | 'error' | 'unknown';
export type OutgoingBubble = { id: string | null; text: string; status: SendStatus };
export type OutgoingRequest = { knownId: string | null; knownCount: number; expectChat?: ChatIdentity };
export type OutgoingReading = { count: number; isNew: boolean; last: OutgoingBubble | null; chatChanged?: true };

export type PageClock = {
  /** UTC minus the page's local time. */
  tzOffsetMin: number | null;
  /** 31 January 2026, as the page's default locale writes it. */
  dateHint: string | null;
  /** The same day in the language of the page's document. */
  langHint: string | null;
};

export type PageMessage = {
  direction: 'in' | 'out';
  author: string | null;
  text: string;
  time: string | null;
  /** When it was sent, where the page tells exactly. */
  at?: number | null;
  id: string | null;
};
/** `messages` are the newest, oldest first; `total` counts all that the page shows. */
export type MessagesReading = { chat: string | null; messages: PageMessage[]; total: number };
export type ScrollInfo = { ok: boolean; atTop: boolean; loading: boolean; fits?: boolean; atBottom?: boolean };

/** `isGroup` is null where the row does not tell. */
export type UnreadRow = {
  chat: string;
  unread: number;
  preview: string | null;
  time: string | null;
  isGroup?: boolean | null;
};
export type ChatListRow = UnreadRow & { mine: boolean; muted: boolean; key?: string | null };
/** The list holds only rows near the screen. All is counted from its start, and `endPx` is where the drawn rows end. */
export type ChatListScroll = { topPx: number; viewPx: number; lengthPx: number; startPx: number; endPx: number };
/** Then the first rows of the list are not drawn. */
export const isScrolledDown = (scroll: ChatListScroll | null) =>
  scroll !== null && scroll.topPx > 0 && scroll.startPx > 0;
export type ChatListReading = {
  login: LoginState;
  searching: boolean;
  title: string;
  folderUnread: number | null;
  rows: ChatListRow[];
  rowsSeen: number;
  /** Rises with every change of the list; -1 while nobody has ever watched it. */
  gen: number;
  at: number;
  mono: number;
  /** Another token means another document. */
  doc: string;
  listShown: boolean;
  painted: boolean;
  /** Null where there is nothing to scroll. */
  scroll: ChatListScroll | null;
  clock: PageClock;
  idx: CandidateIndex;
};
/**
 * Asks to answer only when the list is newer than `gen`, at the latest after `ms`. Then a list that has not changed is
 * read all the same, unless that reading `isKnown`.
 */
export type ChatListWait = { ms: number; gen: number; isKnown?: boolean; settleMs?: number; token?: string };
export type ChatListRequest = { limit: number; wait?: ChatListWait };
export type ChatListAnswer = ChatListReading | { stopped: true } | { unchanged: true };
/** `key` is the service's own name of the only match, where the page shows one. */
export type FoundChat = { status: 'found' | 'not_found'; matches: number; key: string | null };
/** `place` tells a row from others of the same title. `isChat` is false for the hits inside messages. */
export type SearchRow = { title: string; place: string; isChat: boolean };
/** The rows are those that are drawn, from the top down. */
export type SearchReading = {
  query: string;
  rows: SearchRow[];
  /** The rows stand under a heading, as results do. */
  hasHeading: boolean;
  /** No more chats come below these rows. */
  isEnd: boolean;
  idx?: CandidateIndex;
};

/** Each operation is written as the function from the fields of its request to its answer. */
export type ComposerOperations = {
  composer(fields: ComposerRequest): ComposerReading | Promise<ComposerReading>;
  outgoing(fields: OutgoingRequest): OutgoingReading;
};
export type HistoryOperations = {
  scrollUp(): { ok: boolean; atTop: boolean };
  /** Answers whether the chat was at its end before. */
  scrollDown(): boolean;
  scrollInfo(): ScrollInfo;
  /** Null at the chat's end. */
  place(): ChatPlace | null;
  /** `ok` is false where the page no longer holds that message. */
  goTo(fields: { place: ChatPlace }): { ok: boolean };
};
export type ChatListOperations = {
  chatList(fields: ChatListRequest): ChatListAnswer | Promise<ChatListAnswer>;
  chatListStop(fields: { token?: string }): { ok: true };
  scrollChatList(fields: { topPx: number }): { ok: boolean };
};
export type SearchOperations = {
  search(fields: { text: string }): { ok: boolean };
  clearSearch(): { ok: boolean };
  searchRows(): SearchReading;
  scrollToRow(fields: { place: string }): { ok: boolean };
  /** `index` counts as in `searchRows`. The row must still have the title. */
  clickRow(fields: { index: number; title: string }): { ok: boolean };
  /** Looks at the rows of the chat list that are drawn. Clicks only the only match. */
  findChat(fields: { name: string; click: boolean }): FoundChat;
};
export type CommonOperations = ComposerOperations & HistoryOperations & ChatListOperations & SearchOperations;
