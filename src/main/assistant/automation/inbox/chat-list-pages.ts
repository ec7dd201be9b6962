// The types of service whose chat list can be watched.
import type { ChatListPage } from './chat-list-page';

export const CHAT_LIST_PAGES: ReadonlyMap<string, ChatListPage> = new Map();
