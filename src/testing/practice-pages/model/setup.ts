// All that a test can choose about a practice page.

/** What the pages do late. `worker` is the wait inside a send of today's Telegram. */
export type Step = 'start' | 'open' | 'search' | 'drawer' | 'history' | 'bubble' | 'ticks' | 'worker';

/** How the page is built. A change of these loads an open page anew. */
export type Look = {
  layout: 'today' | 'older';
  language: 'en' | 'id';
  /** 17/10/2026, 10/17/2026 or 17.10.2026 */
  dates: 'day_first' | 'month_first' | 'dots';
  hours: 12 | 24;
  /** Null: on WhatsApp an input today, and an editable element in the older layout; Telegram always has an input. */
  searchBox: 'input' | 'editable' | 'none' | null;
  /** Telegram: whether the folder tab counts the unread chats. */
  folderBadge: boolean;
  /** Breaks `JSON`, `Promise` and `querySelector` in the page's own world. */
  spoilsBuiltIns: boolean;
  /** The loading screen stays for ever. */
  neverLoads: boolean;
  /** Of the chance that chooses the delays and the rows' order in the document. */
  seed: number;
};

/** How the page behaves. A change of these holds at once. */
export type Behaviour = {
  /** Each step takes between a third of this and all of it. */
  delayMs: number;
  /** The exact time of single steps. */
  stepMs: Partial<Record<Step, number>>;
  /** The editor drops typed and inserted text. */
  takesOnlyPaste: boolean;
  sendsBy: 'both' | 'button' | 'enter' | 'nothing';
  shiftEnterSends: boolean;
  /** What becomes of a sent message's bubble. `late` is 3 s, or `stepMs.bubble`. */
  bubble: 'ticks' | 'late' | 'never' | 'clock' | 'fails';
  /** Once: as soon as the editor holds so many characters, the page goes to another chat. */
  switchAfter: { characters: number; to: string } | null;
  ignoresEscape: boolean;
  /** An incoming message shows a notification, unless its chat is muted or open in a page that has the focus. */
  notifies: boolean;
  untitledRows: boolean;
  /** WhatsApp: search results never come to rest. */
  shiftingResults: boolean;
  /** WhatsApp: what `send?phone=` shows in place of the chat. */
  phoneDialog: 'use_here' | 'nameless' | null;
  /** WhatsApp: where the restriction sentence stands. The landing page shows only after `signOut`. */
  restriction: 'banner' | 'landing' | null;
};

/** What the account holds at first. */
export type Contents = {
  /** "chat-1" and so many after it have one unread message each. */
  unreadChats: number;
};

export type Setup = Look & Behaviour & Contents;

export const DEFAULT_LOOK: Look = {
  layout: 'today',
  language: 'en',
  dates: 'day_first',
  hours: 24,
  searchBox: null,
  folderBadge: true,
  spoilsBuiltIns: true,
  neverLoads: false,
  seed: 1,
};

export const DEFAULT_SETUP: Setup = {
  ...DEFAULT_LOOK,
  delayMs: 150,
  stepMs: {},
  takesOnlyPaste: false,
  sendsBy: 'both',
  shiftEnterSends: false,
  bubble: 'ticks',
  switchAfter: null,
  ignoresEscape: false,
  notifies: false,
  untitledRows: false,
  shiftingResults: false,
  phoneDialog: null,
  restriction: null,
  unreadChats: 0,
};

/** Numbers from 0 up to 1, the same for the same seed. */
export function createChance(seed: number) {
  let state = seed;
  return () => {
    state = (Math.imul(state, 1_664_525) + 1_013_904_223) >>> 0;
    return state / 2 ** 32;
  };
}

export const decideDelayMs = (setup: Setup, step: Step, chance: number) =>
  setup.stepMs[step] ?? (setup.delayMs * (1 + 2 * chance)) / 3;
