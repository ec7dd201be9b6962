// What the server and its own pages tell each other under /web.
import type { Account, Notice } from '../account/accounts';
import type { ResetView } from '../chat/resets';
import type { OwnCall } from '../hub/calls';
import type { InboxCopy } from '../hub/inbox-copy';
import type { Inventory } from '../hub/inventories';
import type { Failure } from '../hub/outcome';
import type { WatchableComputer } from '../live-view/live-view-service';
import type { PastSession } from '../live-view/past-sessions';
import type { ChannelAccess, HiddenReason } from '../team/channel-access';
import type { Share } from '../team/shares';
import type { SharedComputer } from '../team/team-access';
import type { Invitation, Member } from '../team/teams';

export type { Account } from '../account/accounts';
export type { AssistantToken } from '../assistant/assistant-tokens';
export type { InventoryService } from '../hub/inventories';
export type { Wish } from '../live-view/live-view-service';
export type { ViewerNews, ViewerSignal } from '../live-view/signals';
export type { ChannelAccess, HiddenReason, InboxCopy, OwnCall, PastSession, Share, WatchableComputer };

export type Visitor = { account: Account; hasPassword: boolean; notices: Notice[] };
/** The page keeps `key` and sends it in `X-HV-Session`. */
export type SignedIn = { key: string; path?: string };

/** The newest release: `file` lies in `/desktop/`. */
export type ReleaseView = { version: string; file: string };

/** A desktop: its login, its device at the hub, or both. */
export type ComputerView = {
  id: string;
  deviceId: string | null;
  name: string;
  isSignedIn: boolean;
  isOnline: boolean;
  since: number;
  inventory: Pick<Inventory, 'web_control' | 'ai_paused' | 'services'> | null;
  /** Why a team's computer shows none of its services. */
  hiddenReason?: HiddenReason | null;
};
/** A desktop that is signed in; `isForChat`: to the chat alone, beside an account of its own. */
export type LoginView = { id: string; name: string; since: number; isForChat: boolean };
/** One line of the live stream. `inbox` is the one that the stream was opened for. */
export type LiveState = {
  computers: ComputerView[];
  /** On one's own computers; a team learns of none. */
  calls: OwnCall[];
  inbox: InboxCopy | null;
  /** The names of those who may have sent a message from the dashboard, by their ids. */
  people: Record<string, string>;
  /** Null for one's own computers. */
  team: { name: string; ownerName: string } | null;
};

export type LiveViewOverview = { computers: WatchableComputer[]; past: PastSession[] };

export type TeamMemberView = Member & {
  shares: Share[];
  /** What reaches the member now: the owner's computers may allow less than was shared. */
  sees: SharedComputer[];
};
export type TeamPage = {
  own: { name: string; members: TeamMemberView[]; invitations: Invitation[] } | null;
  /** The account's own, with the services that can be shared now. */
  computers: Array<{ deviceId: string; name: string; services: Array<{ account: string; name: string }> }>;
  memberOf: Array<Pick<Member, 'teamId' | 'role' | 'status'> & { name: string; ownerName: string }>;
};
export type InvitationView = { role: Member['role']; name: string; ownerName: string };
export type CodeView =
  | { state: 'pending'; name: string; platform: string; appVersion: string; isForChat: boolean }
  | { state: 'approved' | 'denied' };

export type CommandAnswer<Result> = { ok: true; result: Result } | { ok: false; error: Failure; maybeSent: boolean };

/** Null for an account that has never used the chat. */
export type ChatSecurity = {
  username: string | null;
  renameAvailableAt: string | null;
  /** Until then they can go back to this one. */
  formerUsername: string | null;
  reset: ResetView;
  resetWaitHours: number;
} | null;
