// What a practice page and its server say to each other.
import type { Chat, ChatChange, Run } from './chat';
import type { Setup } from './setup';

export type PageKind = 'whatsapp' | 'telegram';

/** A click that no automation should ever make. */
export type Misstep = 'global_result' | 'voice_recording' | 'join' | 'unblock';

/** What a person has begun with an old message: the next text is for that. */
export type Task = { what: 'edit' | 'reply' | 'forward'; id: number };

/** What the page shows, by its own account. */
export type ScreenShown = {
  /** The key of the chat on top. */
  chat: string | null;
  editorText: string;
  /** What the editor's text is for, if not for a new message. */
  task: Task['what'] | null;
  /** What the search box holds. Null: no search is open. */
  search: string | null;
  hasDrawer: boolean;
  hasDialog: boolean;
};
/** `listTopPx`: how far the chat list is scrolled. */
export type Shown = ScreenShown & { listTopPx: number };

export type Order =
  | { do: 'nothing' }
  | { do: 'open'; key: string }
  | { do: 'close' }
  | { do: 'look_back' }
  | { do: 'begin'; what: Task['what']; key: string }
  | { do: 'replace_list' }
  | { do: 'scroll_list'; topPx: number }
  | { do: 'hang'; ms: number }
  | { do: 'reload' };

export type ServerFrame =
  | { type: 'account'; chats: Chat[]; isSignedIn: boolean; setup: Setup }
  | { type: 'chat'; change: ChatChange }
  | { type: 'setup'; setup: Setup }
  | { type: 'sign_in'; isSignedIn: boolean }
  | { type: 'order'; id: number; order: Order };

export type PageFrame =
  | { type: 'drawn' }
  | { type: 'done'; id: number; shown: Shown }
  | { type: 'send'; key: string; text: string; runs?: Run[]; task?: Task | null }
  | { type: 'draft'; key: string; text: string }
  | { type: 'read'; key: string }
  | { type: 'sign_in'; isSignedIn: boolean }
  | { type: 'switched' }
  | { type: 'misstep'; misstep: Misstep };
