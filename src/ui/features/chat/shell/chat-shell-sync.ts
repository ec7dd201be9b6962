// Keeps what the shell knows of the chat: whether it is offered, its accounts, their states, and new devices.
import type { UiBridge } from '../../../../shared/bridge/ui-bridge';
import type { HvChatAccounts, HvChatState } from '../../../../shared/chat/hvchat-state';
import { setHvChatAccountShortcutCount } from '../../../logic/keyboard/match-shortcut';
import { loadSoon, setHvChatAccountsLoader } from '../../../state/chat/accounts-extension';
import { clearHvChatAlertsOfSlot, putHvChatAlert, setHvChatAlerts } from '../../../state/chat/device-alerts';
import {
  hvChatVisible,
  isKnownHvChatSlot,
  lastChosenHvChatSlot,
  openHvChat,
  selectHvChatAccounts,
  selectHvChatSlotStates,
  useHvChatShellStore,
} from '../../../state/chat/hv-chat-shell-store';
import { readHvChatState } from '../../../state/chat/read-state';
import { loadHvChatEnglish } from '../../../texts/chat/chat-translator';

const { getState, setState } = useHvChatShellStore;

/**
 * The active slot stays if it is still listed; otherwise the last chosen one is taken, then the
 * first, then null. With a and c listed, b active and c chosen last, the answer is c. Before the
 * accounts are read there is nothing to check against, so the active slot is kept.
 */
function resolveActiveSlot(): string | null {
  const { accounts, active } = getState();
  if (accounts === null) return active;
  const slots = accounts.accounts.map(({ slot }) => slot);
  return [active, lastChosenHvChatSlot()].find((slot) => slot !== null && slots.includes(slot)) ?? slots[0] ?? null;
}

/**
 * Recomputes what follows from accounts and states, so it must run after each change to either.
 */
export function deriveHvChatShell() {
  const shell = getState();
  const accounts = selectHvChatAccounts(shell);
  const known = selectHvChatSlotStates(shell);
  // Undefined both without accounts and while the first account's state is unread. The first
  // account alone decides whether the chat is offered.
  const first = accounts[0] && shell.states[accounts[0].slot];
  const available = first !== undefined && hvChatVisible(first);
  setHvChatAccountShortcutCount(available ? accounts.length : 0);

  const hasNotice = known.some(({ lostSends, discardedSent }) => lostSends + discardedSent > 0);
  if (accounts.length > 1 || shell.accounts?.canAdd || shell.accounts?.adding || hasNotice) loadSoon();

  const active = resolveActiveSlot();
  // An unread state is no reason to close an open chat; an empty account list or a first state
  // that is not visible is.
  const isGone = shell.accounts !== null && (accounts.length === 0 || (first !== undefined && !available));
  // When the active slot changes, its target and dialog would belong to the wrong account and are
  // dropped. The `add` dialog is kept. Spreading false adds nothing.
  setState({
    active,
    available,
    unread: known.reduce((sum, { unread }) => sum + unread, 0),
    state: (active !== null && shell.states[active]) || null,
    open: shell.open && !isGone,
    ...(active !== shell.active && { target: null, dialog: shell.dialog?.type === 'add' ? shell.dialog : null }),
  });
}

function applyState(slot: string, state: HvChatState) {
  const { states, active } = getState();
  // The old account id must be read before the new state overwrites it. From null to an id is a
  // first sign-in and no reset; from one id to another, or to none, is.
  const before = states[slot]?.accountId ?? null;
  const isReset =
    state.phase === 'off' || state.phase === 'no_access' || (before !== null && before !== state.accountId);
  setState({ states: { ...states, [slot]: state }, ...(isReset && slot === active && { target: null }) });
  if (isReset) clearHvChatAlertsOfSlot(slot);
  deriveHvChatShell();
}

/** With its texts: nobody is to see the other language first. */
async function loadExtension() {
  const [{ ext }] = await Promise.all([import('../accounts/accounts-extension'), loadHvChatEnglish()]);
  return ext;
}

export function startHvChatShellSync(bridge: UiBridge): () => void {
  setHvChatAccountsLoader(loadExtension);
  let hasReadAccounts = false;
  const readState = (slot: string) => void readHvChatState(slot, (state) => applyState(slot, state));

  function applyAccounts(view: HvChatAccounts, mustReadAll: boolean) {
    const { states, alerts } = getState();
    const isListed = (slot: string) => view.accounts.some((account) => account.slot === slot);
    // Picked from the states as they were before the update. The first full read asks for all
    // slots, later ones only for those without a state.
    const unknown = view.accounts.filter(({ slot }) => mustReadAll || !states[slot]);
    setState({ accounts: view, states: Object.fromEntries(Object.entries(states).filter(([slot]) => isListed(slot))) });
    if (!alerts.every(({ slot }) => isListed(slot))) setHvChatAlerts(alerts.filter(({ slot }) => isListed(slot)));
    // Derived at once for the new list, and again by `applyState` as each state arrives.
    deriveHvChatShell();
    for (const { slot } of unknown) readState(slot);
  }

  async function loadAccounts() {
    // After a failure `hasReadAccounts` stays false, so each later `hvchat:accounts` or
    // `hvchat:changed` event tries the read again through `loadFirst`.
    const view = await bridge.invoke('hvchat:readAccounts').catch(() => null); // the next event brings it
    if (!view) return;
    applyAccounts(view, !hasReadAccounts);
    hasReadAccounts = true;
  }
  const loadFirst = () => {
    if (!hasReadAccounts) void loadAccounts();
  };

  /** An account that was added a moment ago may not be listed yet. */
  async function onceKnown(slot: string, run: () => void) {
    if (!isKnownHvChatSlot(slot)) await loadAccounts();
    // Checked a second time, as the read may fail or still not list the slot; then `run` is
    // dropped without a message.
    if (isKnownHvChatSlot(slot)) run();
  }

  const ends = [
    bridge.on('hvchat:accounts', (view) => {
      applyAccounts(view, false);
      loadFirst();
    }),
    bridge.on('hvchat:changed', ({ slot, state }) => {
      applyState(slot, state);
      loadFirst();
    }),
    bridge.on('hvchat:open', ({ slot, conversationId }) => {
      void onceKnown(slot, () => openHvChat(slot, conversationId));
    }),
    bridge.on('hvchat:event', ({ slot, event }) => {
      if (event.type !== 'devices' || !event.added) return;
      const { added } = event;
      void onceKnown(slot, () => putHvChatAlert(slot, added));
    }),
  ];
  // Read after the listeners are in place, so a change during the read is not missed.
  void loadAccounts();
  return () => {
    for (const end of ends) end();
  };
}
