// People, conversations and messages of the chat, as its engine might show them.
import type { HvChatConversationView, HvChatMessageView } from '../../shared/chat/chat-records';
import { type HvChatAccountEntry, type HvChatState, hvChatStateOff } from '../../shared/chat/hvchat-state';

/**
 * Always 32 digits for the small numbers used here: `hexId(100)` is 64 with thirty zeros before
 * it. Equal numbers give equal ids, which lets samples refer to each other.
 */
export const hexId = (number: number) => number.toString(16).padStart(32, '0');
/**
 * Shaped as a UUID, with the number in hexadecimal as its last twelve digits.
 */
const accountId = (number: number) => `00000000-0000-4000-8000-${number.toString(16).padStart(12, '0')}`;
export const ME = accountId(1);
export const SARI = accountId(2);
export const BUDI = accountId(3);
export const DEWI = accountId(4);
export const SLOT = 'aaaaaaaaaaaa';
export const OTHER_SLOT = 'bbbbbbbbbbbb';

/**
 * The order counts: the chat scenes take the third person as the answer to a lookup.
 */
export const PEOPLE = [
  { account_id: ME, username: 'eka_p', display_name: 'Eka Pratama' },
  { account_id: SARI, username: 'sari_w', display_name: 'Sari Wulandari' },
  { account_id: BUDI, username: 'budi_s', display_name: 'Budi Santoso' },
  { account_id: DEWI, username: 'dewi_l', display_name: 'Dewi Lestari' },
];

/**
 * Starts from the state of a chat that is off and lays a working one over it, signed in as `ME`.
 * Facts come last and replace whole fields, so a nested object must be given completely.
 */
export const readyState = (facts: Partial<HvChatState> = {}): HvChatState => ({
  ...hvChatStateOff(),
  available: true,
  phase: 'ready',
  connection: 'connected',
  accountId: ME,
  deviceId: hexId(1),
  holdsAik: true,
  epoch: 1,
  ...facts,
});

/**
 * The default slot is the one to which the chat scenes push their events; a second account needs
 * another slot.
 */
export const chatAccount = (facts: Partial<HvChatAccountEntry> = {}): HvChatAccountEntry => ({
  slot: SLOT,
  role: 'primary',
  label: '@eka_p',
  customLabel: null,
  username: 'eka_p',
  displayName: 'Eka Pratama',
  emailHint: 'e•••@example.com',
  monogram: 'EP',
  hue: 0,
  login: 'active',
  notify: true,
  ...facts,
});

/**
 * `number` is the sequence number and also sets the id, the text and the time, at one minute for
 * each: number 3 is stamped 180,000 ms and says "Pesan 3".
 */
export function chatMessage(number: number, facts: Partial<HvChatMessageView> = {}): HvChatMessageView {
  // Settled before the record is built, because `outgoing` and `status` follow from the sender.
  // With `ME` the message is outgoing and read, otherwise incoming and delivered, unless the facts
  // say differently.
  const sender = facts.sender_account_id ?? SARI;
  return {
    conversation_id: hexId(100),
    client_msg_id: hexId(1_000 + number),
    seq: number,
    sender_account_id: sender,
    sender_device_id: hexId(2),
    outgoing: sender === ME,
    sent_at_ms: 60_000 * number,
    server_time_ms: 60_000 * number,
    kind: 'text',
    text: `Pesan ${number}`,
    reply_to: null,
    mentions: [],
    edited_at_ms: null,
    reactions: [],
    status: sender === ME ? 'read' : 'delivered',
    failure: null,
    read_by: [],
    system: null,
    identity_pending: false,
    from_blocked: false,
    ...facts,
  };
}

/**
 * A conversation is direct and with Sari unless the facts tell otherwise. Counters and
 * `last_message` are not worked out from any messages, so a caller sets them to match.
 */
export function chatConversation(facts: Partial<HvChatConversationView> = {}): HvChatConversationView {
  // A group has no peer, even if the facts name one for the members to be chosen from.
  const peer = facts.kind === 'group' ? null : (facts.peer_account_id ?? SARI);
  // Members get devices by their place in the list, so `ME` comes first and has `hexId(1)`, the
  // device of `readyState`.
  const members = peer === null ? [ME, SARI, BUDI, DEWI] : [ME, peer];
  return {
    conversation_id: hexId(100),
    kind: 'direct',
    title: null,
    creator_account_id: ME,
    peer_account_id: peer,
    members: members.map((account_id, index) => ({ account_id, device_ids: [hexId(index + 1)], unavailable: false })),
    last_message: null,
    unread: 0,
    mention_unread: 0,
    last_seq: 0,
    read_up_to_seq: 0,
    muted: false,
    pinned: false,
    archived: false,
    state: 'active',
    problem: null,
    warnings: [],
    created_at_ms: 0,
    ...facts,
  };
}
