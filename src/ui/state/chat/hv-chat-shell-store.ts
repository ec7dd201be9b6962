// What the shell always knows of HV Chat, whose own screens load only when they are needed: whether it is offered, its
// accounts and unread count, and whether its stage covers the content area.
import type { HvChatDeviceView } from '../../../shared/chat/chat-records';
import type { HvChatAccounts, HvChatState } from '../../../shared/chat/hvchat-state';
import { createUiStore } from '../store/ui-store';

/** A device that has just joined an account, as the user must hear of it. */
export type HvChatDeviceAlert = HvChatDeviceView & { readonly slot: string };
export type HvChatDialog =
  /** `relogin`: the slot of an account that signs in again; without it a new one is added. */
  | { readonly type: 'add'; readonly relogin: string | null }
  | { readonly type: 'remove'; readonly slot: string }
  | { readonly type: 'manage'; readonly slot: string | null };

export type HvChatShellState = {
  available: boolean;
  open: boolean;
  /** Rises each time somebody opens it, also while it is open. */
  openings: number;
  /** Rises with each wish to search the conversations. */
  searches: number;
  unread: number;
  /** The conversation to show when the stage opens. */
  target: string | null;
  /** Of the active account. */
  state: HvChatState | null;
  /** The first of `alerts`, which lie together by account. */
  deviceAlert: HvChatDeviceAlert | null;
  alerts: readonly HvChatDeviceAlert[];
  /** Null until the core has told them. */
  accounts: HvChatAccounts | null;
  states: Readonly<Record<string, HvChatState>>;
  /** The slot of the active account. */
  active: string | null;
  dialog: HvChatDialog | null;
  /** Rises when the accounts extension arrives, so that what shows its texts is drawn again. */
  texts: number;
};

export const useHvChatShellStore = createUiStore<HvChatShellState>({
  available: false,
  open: false,
  openings: 0,
  searches: 0,
  unread: 0,
  target: null,
  state: null,
  deviceAlert: null,
  alerts: [],
  accounts: null,
  states: {},
  active: null,
  dialog: null,
  texts: 0,
});

const { getState, setState } = useHvChatShellStore;

const NO_ACCOUNTS: HvChatAccounts['accounts'] = [];
export const selectHvChatAccounts = ({ accounts }: HvChatShellState) => accounts?.accounts ?? NO_ACCOUNTS;
export const selectHasSeveralHvChatAccounts = (state: HvChatShellState) => selectHvChatAccounts(state).length > 1;
export const selectHvChatSlotStates = (state: HvChatShellState) =>
  selectHvChatAccounts(state).flatMap(({ slot }) => state.states[slot] ?? []);

/** Before the accounts are known, every slot may turn out to be one. */
export function isKnownHvChatSlot(slot: string): boolean {
  const { accounts } = getState();
  return accounts === null || accounts.accounts.some((account) => account.slot === slot);
}

/** Somebody without access still sees HV Chat while a place in the beta is open, or after one was taken away. */
export const hvChatVisible = ({ available, phase, betaRevoked, beta }: HvChatState) =>
  available && (phase !== 'no_access' || betaRevoked || beta?.quota_open === true);

const CHOICE_KEY = 'hv.hvchat.active';
let lastChosenSlot: string | null = null;

/** The slot that the user chose last in this window, also before a reload of the page. */
export function lastChosenHvChatSlot(): string | null {
  if (lastChosenSlot !== null) return lastChosenSlot;
  try {
    return sessionStorage.getItem(CHOICE_KEY);
  } catch {
    return null;
  }
}

export function selectHvChatSlot(slot: string) {
  if (!isKnownHvChatSlot(slot) || getState().active === slot) return;
  lastChosenSlot = slot;
  setState(({ states, dialog }) => ({
    active: slot,
    state: states[slot] ?? null,
    target: null,
    dialog: dialog?.type === 'add' ? dialog : null, // adding an account goes on
  }));
  try {
    sessionStorage.setItem(CHOICE_KEY, slot);
  } catch {
    // Then a reload forgets it.
  }
}

let beforeOpen = () => {};
/** Set while the page starts: the stage takes the place of the service that is shown. */
export const setBeforeHvChatOpens = (step: () => void) => {
  beforeOpen = step;
};

/** Answers false for an account that does not exist. */
export function openHvChat(slot?: string | null, target: string | null = null): boolean {
  if (slot && !isKnownHvChatSlot(slot)) return false;
  beforeOpen();
  if (slot) selectHvChatSlot(slot);
  setState(({ openings }) => ({ open: true, openings: openings + 1, target }));
  return true;
}

export const searchHvChat = () => setState(({ searches }) => ({ searches: searches + 1 }));

export const closeHvChat = () => setState((state) => (state.open ? { open: false } : state));

export function switchHvChatAccount(index: number) {
  const account = selectHvChatAccounts(getState())[index];
  if (account) openHvChat(account.slot);
}
