// What the server and its own pages tell each other under /web.
import type { Account, Notice } from '../account/accounts';
import type { ResetView } from '../chat/resets';
import type { InboxCopy } from '../hub/inbox-copy';
import type { Inventory } from '../hub/inventories';
import type { Failure } from '../hub/outcome';
import type { WatchableComputer } from '../live-view/live-view-service';
import type { PastSession } from '../live-view/past-sessions';

export type { AssistantToken } from '../assistant/assistant-tokens';
export type { InventoryService } from '../hub/inventories';
export type { Wish } from '../live-view/live-view-service';
export type { ViewerNews, ViewerSignal } from '../live-view/signals';
export type { InboxCopy, PastSession, WatchableComputer };

export type Visitor = { account: Account; hasPassword: boolean; notices: Notice[] };
/** The page keeps `key` and sends it in `X-HV-Session`. */
export type SignedIn = { key: string; path?: string };

/** A desktop: its login, its device at the hub, or both. */
export type ComputerView = {
  id: string;
  deviceId: string | null;
  name: string;
  isSignedIn: boolean;
  isOnline: boolean;
  since: number;
  inventory: Inventory | null;
};
/** One line of the live stream. `inbox` is the one that the stream was opened for. */
export type LiveState = { computers: ComputerView[]; inbox: InboxCopy | null };

export type LiveViewOverview = { computers: WatchableComputer[]; past: PastSession[] };

export type CodeView =
  { state: 'pending'; name: string; platform: string; appVersion: string } | { state: 'approved' | 'denied' };

export type CommandAnswer<Result> = { ok: true; result: Result } | { ok: false; error: Failure; maybeSent: boolean };

/** Null for an account that has never used the chat. */
export type ChatSecurity = {
  username: string | null;
  renameAvailableAt: string | null;
  reset: ResetView;
  resetWaitHours: number;
} | null;
