// What the core may ask of WhatsApp's page function, and what it answers.
import type {
  CandidateIndex,
  ChatIdentity,
  CommonOperations,
  LoginState,
  MessagesReading,
  PageClock,
} from './page-operations';

export type WhatsAppPageState = {
  login: LoginState;
  dialog: 'none' | 'invalid_number' | 'conflict' | 'other';
  dialogButtons: number;
  dialogBusy: boolean;
  chatOpen: boolean;
  chatTitle: string | null;
  /** The chat's address, such as "<digits>@c.us". Today's page shows none. */
  chatKey: string | null;
  /** The id of the newest message. */
  chatAnchor: string | null;
  /** Another one each time that a chat is opened. */
  chatPane: string | null;
  /** As far as the bubbles tell: only a group's have authors. */
  chatKind: 'person' | 'group' | null;
  /** Whether the open chat is the request's `expectChat`. */
  isExpected: boolean;
  composer: boolean;
  footerBlocked: boolean;
  restricted: boolean;
  idx: CandidateIndex;
};

export type EvidenceBubble = { dir: 'in' | 'out'; stamp: string | null };
/** `orderStamps` come from the bubbles before these, and may prove the order of day and month. */
export type Evidence = { bubbles: EvidenceBubble[]; orderStamps: string[]; clock: PageClock; idx: CandidateIndex };
export type WhatsAppMessages = MessagesReading & { clock: PageClock };
export type DrawerReading = {
  open: boolean;
  group: boolean;
  phones: string[];
  isExpected: boolean;
  idx: CandidateIndex;
};

export type WhatsAppOperations = CommonOperations & {
  state(fields: { expectChat?: ChatIdentity }): WhatsAppPageState;
  messages(fields: { limit: number }): WhatsAppMessages;
  evidence(fields: { limit: number }): Evidence;
  dismissDialog(): { ok: boolean };
  /** `ok`: there was something to click. The reading is the one from before the click. */
  infoDrawer(fields: { action: 'open' | 'close' | 'read'; expectChat?: ChatIdentity }): DrawerReading & { ok: boolean };
  closeChat(): { ok: true; open: boolean };
};
