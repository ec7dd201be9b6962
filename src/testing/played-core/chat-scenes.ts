// The chat as a plain browser can show it: open it with ?scene=chat, or with the name of another one below.
import type { HvChatConversationView, HvChatIntegrityWarning, HvChatMessageView } from '../../shared/chat/chat-records';
import type { HvChatEvent, HvChatPendingItem } from '../../shared/chat/hvchat-events';
import type { HvChatAccountEntry, HvChatDisabledReason, HvChatState } from '../../shared/chat/hvchat-state';
import {
  BUDI,
  chatAccount,
  chatConversation,
  chatMessage,
  DEWI,
  hexId,
  ME,
  OTHER_SLOT,
  PEOPLE,
  readyState,
  SARI,
  SLOT,
} from './chat-samples';
import type { Scene } from './scenes';

const MINUTE = 60_000;
/**
 * The envelope in which the engine's answers travel; a request that has nothing to tell answers
 * with null.
 */
const ok = (value: unknown = null) => ({ ok: true, value });
/**
 * Looks up `standIn` only when an event is played, because the window gets it after this module
 * has been loaded. Events go to `SLOT`, whichever accounts a scene has.
 */
const push = (event: HvChatEvent) =>
  (window as unknown as { standIn: { push: (channel: string, payload: unknown) => void } }).standIn.push(
    'hvchat:event',
    { slot: SLOT, event },
  );

/**
 * Chosen in turn by index, so a long talk repeats them. They cover what a bubble must cope with: a
 * link with parentheses, an emoji, a long text and a mention, for which `pastMessage` looks by its
 * spelling.
 */
const TEXTS = [
  'Selamat pagi! Pesanan kemarin sudah sampai?',
  'Sudah, terima kasih 🙏',
  'Besok kita rapat jam 9, ya. Agendanya ada di https://contoh.example/agenda_(baru).',
  'Siap.',
  'Oh ya, tolong bawa contoh kain yang biru. Yang hijau sudah habis sejak minggu lalu, dan pemasoknya baru mengirim lagi bulan depan.',
  'Baik, @sari_w',
];

/**
 * Taken once, so that a message made later, when somebody scrolls, has the same time as when it
 * served as `last_message`.
 */
const startedAt = Date.now();

/** One of `count` messages, of which the last is from now. */
function pastMessage(index: number, count: number, people: readonly string[], conversationId: string) {
  // Messages lie seven minutes apart and end seven minutes before the start. With a count of 20,
  // index 19 is 7 minutes old and index 0 is 140.
  const time = startedAt - (count - index) * 7 * MINUTE;
  const text = TEXTS[index % TEXTS.length]!;
  // Sequence numbers are the index plus one. Senders take turns after two messages each: in a
  // direct talk 0 and 1 are the peer's, 2 and 3 one's own. Reactions fall on index 5, 16, 27 and
  // so on. Replies fall on 7, 20, 33 and point three messages back, which is never before the
  // first. The message ids repeat from talk to talk, so only together with the conversation do
  // they name one message.
  return chatMessage(index + 1, {
    conversation_id: conversationId,
    client_msg_id: hexId(1_000_000 + index),
    sender_account_id: people[Math.floor(index / 2) % people.length]!,
    text,
    sent_at_ms: time,
    server_time_ms: time,
    mentions: text.includes('@sari_w') ? [SARI] : [],
    ...(index % 11 === 5 && { reactions: [{ emoji: '👍', account_ids: [ME, SARI] }] }),
    ...(index % 13 === 7 && { reply_to: hexId(1_000_000 + index - 3) }),
  });
}

/** `messages` count from 1 without a gap. A long past is only made when somebody reads it. */
type Talk = { readonly conversation: HvChatConversationView; readonly messages: HvChatMessageView[] };

/**
 * The conversation's id is 100 plus `number`, so numbers must differ within a scene. By default
 * everything is read up to `count`; the facts come last and may set unread counters, which are
 * taken as given and not counted.
 */
function talk(number: number, count: number, facts: Partial<HvChatConversationView> = {}): Talk {
  const conversation_id = hexId(100 + number);
  const people = facts.kind === 'group' ? [SARI, ME, BUDI, DEWI] : [facts.peer_account_id ?? SARI, ME];
  // Both `last_message` and the full list use this, so the two agree on the same message.
  const past = (index: number) => pastMessage(index, count, people, conversation_id);
  let messages: HvChatMessageView[] | undefined;
  return {
    conversation: chatConversation({
      conversation_id,
      last_message: count > 0 ? past(count - 1) : null,
      last_seq: count,
      read_up_to_seq: count,
      created_at_ms: startedAt - 90 * 24 * 60 * MINUTE,
      ...facts,
    }),
    // Built at the first reading and then kept, so that messages added later stay in the same
    // array. Copying a talk with a spread would run this getter and build the whole past, which
    // for `chatLong` is 100,000 messages.
    get messages() {
      messages ??= Array.from({ length: count }, (_, index) => past(index));
      return messages;
    },
  };
}

/**
 * Both bounds exclude the message they name. With neither, the newest page is asked for.
 */
type Page = { conversation_id: string; before_seq?: number; after_seq?: number; limit: number };
type Send = { conversation_id: string; text: string; client_msg_id: string; reply_to?: string };

/**
 * What a scene may change; anything left out falls back to the everyday chat, so `{}` is a
 * complete scene.
 */
type Make = {
  talks?: readonly Talk[];
  state?: Partial<HvChatState>;
  accounts?: readonly HvChatAccountEntry[];
  pending?: readonly HvChatPendingItem[];
};

/** Answers as a running engine would; what is sent arrives, is read, and gets an answer. */
export function chatAnswers({ talks = everydayTalks(), accounts = [chatAccount()], pending = [], ...scene }: Make) {
  const state = readyState(scene.state);
  // The assertion hides that an unknown id finds nothing. `readConversation` checks for that; the
  // other users rely on an id that is among the talks.
  const find = (id: string) => talks.find(({ conversation }) => conversation.conversation_id === id)!;

  function readMessages(_slot: string, { conversation_id: id, before_seq, after_seq = 0, limit }: Page) {
    // As sequence number n sits at index n - 1, `after_seq` is itself the index of the first
    // message wanted, and `before_seq - 1` is the end that `slice` leaves out. Without
    // `before_seq` the slice runs to the last message.
    const fits = find(id).messages.slice(after_seq, before_seq && before_seq - 1);
    // Reading forward takes the page next to `after_seq`, reading back the one next to
    // `before_seq`. Of 400 messages, `before_seq` 351 with a limit of 50 gives 301 to 350 and says
    // that there is more; `after_seq` 10 with a limit of 20 gives 11 to 30.
    return ok({ messages: after_seq > 0 ? fits.slice(0, limit) : fits.slice(-limit), has_more: fits.length > limit });
  }

  // Appends to the talk and tells the page, so that a later `readMessages` agrees with the event.
  // The default id starts from 2,000,000, apart from the ids of past and unsent messages; a sent
  // message brings its own instead.
  function add(id: string, facts: Partial<HvChatMessageView>) {
    const { messages } = find(id);
    // Continues without a gap, on which the slicing in `readMessages` depends; an empty talk
    // starts at 1.
    const seq = (messages.at(-1)?.seq ?? 0) + 1;
    const now = Date.now();
    const message = chatMessage(seq, {
      conversation_id: id,
      client_msg_id: hexId(2_000_000 + seq),
      sent_at_ms: now,
      server_time_ms: now,
      ...facts,
    });
    messages.push(message);
    push({ type: 'message', message });
    return message;
  }

  // Answers at once and plays the rest by timers. Counted from the request, the message arrives
  // after 250 ms, is read at 1,150, typing shows at 1,450 and the reply comes at 3,250. The cast
  // on `reply_to` lets null stand for a missing reply, as the message record wants it.
  function sendMessage(_slot: string, { conversation_id: id, text, client_msg_id, reply_to = null as never }: Send) {
    const own = { text, client_msg_id, reply_to, sender_account_id: ME };
    setTimeout(() => {
      const message = add(id, { ...own, status: 'sent' });
      // Sent as a second event with the same `client_msg_id` and `seq`, so it tells of the same
      // message and not of a new one.
      setTimeout(() => push({ type: 'message', message: { ...message, status: 'read' } }), 900);
      setTimeout(() => push({ type: 'typing', conversation_id: id, account_id: SARI, active: true }), 1_200);
      setTimeout(() => add(id, { text: `Oke: ${text}`, sender_account_id: SARI }), 3_000);
    }, 250);
    return ok({ client_msg_id });
  }

  // Functions are for answers that depend on the arguments or on what has been sent since; their
  // first argument is the slot. Plain values are made once, when the scene is built, so a link
  // code expires ten minutes after that. The search result is the third message of talk 1 and must
  // keep its id, number and words. With no talks, `pendingOpen` names a conversation that does not
  // exist. The cast is needed because a scene's type knows only functions without arguments.
  return {
    'hvchat:readAccounts': { accounts, max: 5, canAdd: true, adding: null },
    // As after a click on a notification, so that the area opens by itself.
    'hvchat:readState': () => ({ ...state, pendingOpen: talks[0]?.conversation.conversation_id ?? hexId(1) }),
    'hvchat:setViewing': () => undefined,
    'hvchat:keptDrafts': {},
    'hvchat:keepDrafts': () => undefined,
    'hvchat:readBeta': ok(),
    'hvchat:readConversations': () => ok({ conversations: talks.map(({ conversation }) => conversation) }),
    'hvchat:readConversation': (_slot: string, id: string) =>
      find(id) ? ok({ conversation: find(id).conversation }) : { ok: false, error: 'unknown_conversation' },
    'hvchat:readMessages': readMessages,
    'hvchat:readPending': (_slot: string, id: string) =>
      ok({ pending: pending.filter(({ conversation_id }) => conversation_id === id) }),
    'hvchat:sendMessage': sendMessage,
    'hvchat:resolveUsers': ok(PEOPLE),
    'hvchat:lookupUser': ok(PEOPLE[2]),
    'hvchat:readProfile': ok({
      account_id: ME,
      username: 'eka_p',
      display_name: 'Eka Pratama',
      suggested_display_name: null,
      discoverable: true,
      username_change_available_at: null,
    }),
    'hvchat:readBlocks': ok({ accounts: [DEWI] }),
    'hvchat:readPrivacy': ok({ read_receipts: true }),
    'hvchat:readDevices': ok({
      devices: [
        { device_id: hexId(1), label: 'PC Linux', is_self: true, added_at_ms: Date.now() - 9e9 },
        { device_id: hexId(2), label: 'HP E\u043aa', is_self: false, added_at_ms: Date.now() - 9e8 },
      ],
    }),
    'hvchat:readSafety': ok({
      digits: '123456789012345678901234567890123456789012345678901234567890',
      qr: 'HVCHAT-SAFETY:123456789012345678901234567890',
      verified: false,
      aik_fp: 'a'.repeat(64),
    }),
    'hvchat:searchMessages': ok({
      results: [
        {
          conversation_id: hexId(101),
          client_msg_id: hexId(1_000_002),
          seq: 3,
          snippet: 'Besok kita rapat jam 9, ya.',
          sent_at_ms: Date.now() - 9e7,
        },
      ],
    }),
    'hvchat:readResetStatus': ok({
      status: 'pending',
      requested_at: null,
      available_at: null,
      expires_at: null,
      code_expires_at: null,
      issued_at: null,
    }),
    ...Object.fromEntries(
      ['setTyping', 'markRead', 'reactMessage', 'setConversationLocal', 'editMessage', 'deleteMessage'].map((name) => [
        `hvchat:${name}`,
        ok(),
      ]),
    ),
    'hvchat:deleteMessageLocal': ok(),
    'hvchat:linkStartNew': ok({
      qr: 'HVCHAT-LINK:0123456789ABCDEFGHIJKLMNOPQRSTUVWXYZ0123456789ABCDEFGHIJKLMNOPQRSTUVWXYZ',
      code: '4821 0937 5516 2048 7730',
      expires_at_ms: Date.now() + 600_000,
    }),
    'hvchat:linkPreview': ok({ device_id: hexId(9), label: 'HV Chat Support', expires_at_ms: Date.now() + 600_000 }),
  } as unknown as Scene['answers'];
}

/**
 * A function, so that each scene without talks of its own gets fresh ones and a message sent in
 * one does not show in another. In talk 2 the numbers fit together: 90 messages, read up to 78,
 * leave 12 unread. The others bring a counter above a hundred, a blank title without messages, and
 * the archived, blocked, broken and left states.
 */
const everydayTalks = () => [
  talk(1, 400),
  talk(2, 90, { kind: 'group', title: 'Toko Batik', unread: 12, mention_unread: 1, read_up_to_seq: 78, pinned: true }),
  talk(3, 20, { peer_account_id: BUDI, muted: true, unread: 120, read_up_to_seq: 1 }),
  talk(4, 6, { peer_account_id: DEWI, state: 'blocked_identity' }),
  talk(5, 0, { kind: 'group', title: '  ' }),
  talk(6, 30, { kind: 'group', title: 'Arisan', archived: true }),
  talk(7, 8, { kind: 'group', title: 'Panitia', state: 'broken' }),
  talk(8, 8, { kind: 'group', title: 'Lama', state: 'left' }),
];

/**
 * The first account keeps `SLOT`, for which events are played. In the second label the last letter
 * of the first word is a Cyrillic one that looks like a Latin o, so the name mixes two scripts.
 */
const SEVERAL = [
  chatAccount(),
  chatAccount({
    slot: OTHER_SLOT,
    role: 'extra',
    label: 'Tok\u043e Batik',
    customLabel: 'Tok\u043e Batik',
    username: 'toko_batik',
    monogram: 'TB',
    hue: 3,
  }),
];
/**
 * `betaRevoked` sets both the flag of the state and `beta.revoked`, so that the two agree; `beta`
 * comes last and can still change the inner one.
 */
const noAccess = (beta: Partial<NonNullable<HvChatState['beta']>>, betaRevoked = false): Make => ({
  state: {
    phase: 'no_access',
    betaRevoked,
    beta: {
      access: false,
      source: null,
      quota_open: true,
      waitlisted: false,
      position: null,
      revoked: betaRevoked,
      ...beta,
    },
  },
});
const disabled = (reason: HvChatDisabledReason): Make => ({ state: { phase: 'disabled', reason } });

/**
 * Belongs to conversation 101, which is talk 1, so it shows only in scenes that have that talk.
 * `number` sets the id and shifts the time by that many milliseconds, which keeps the items
 * distinct and in order.
 */
const unsent = (number: number, text: string, facts: Partial<HvChatPendingItem>): HvChatPendingItem => ({
  conversation_id: hexId(101),
  client_msg_id: hexId(3_000_000 + number),
  text,
  reply_to: null,
  mentions: [],
  sent_at_ms: startedAt + number,
  state: 'sending',
  failure: null,
  maybe_stored: false,
  ...facts,
});

/**
 * The ranges count sequence numbers and must lie within the talk that shows them: 30 to 33 and 36
 * fit the 40 messages of `chatWarnings`. The first two concern no range.
 */
const WARNINGS: readonly HvChatIntegrityWarning[] = [
  { kind: 'order_violation', at_ms: 1 },
  { kind: 'roster_mismatch', at_ms: 2 },
  { kind: 'sender_gap', account_id: SARI, from: 30, to: 33, at_ms: startedAt - 20 * MINUTE },
  { kind: 'undecryptable', from: 36, to: 36, at_ms: startedAt - 10 * MINUTE },
];

/** What is the matter with the chat, by the scene's name. */
export const CHAT_SCENES = {
  chat: {},
  chatGroup: { talks: [talk(2, 90, { kind: 'group', title: 'Toko Batik' }), talk(1, 10)] },
  chatEmpty: { talks: [] },
  chatShort: { talks: [talk(9, 9, { peer_account_id: BUDI }), talk(1, 100)] },
  chatLong: { talks: [talk(9, 9, { peer_account_id: BUDI }), talk(1, 100_000)] },
  chatAccounts: { accounts: SEVERAL },
  chatSignedOut: { accounts: [{ ...SEVERAL[1]!, slot: SLOT, login: 'ended' }, SEVERAL[0]!] },
  chatUnsent: {
    pending: [
      unsent(1, 'Sedang dikirim', {}),
      unsent(2, 'Belum tentu sampai', { state: 'uncertain', maybe_stored: true }),
      unsent(3, 'Menunggu', { state: 'held' }),
      unsent(4, 'Tidak terkirim', { state: 'failed', failure: 'too_large' }),
      unsent(5, 'Mungkin terkirim', { state: 'failed', failure: 'timeout', maybe_stored: true }),
    ],
  },
  chatWarnings: { talks: [talk(1, 40, { warnings: [...WARNINGS] })] },
  chatOffline: { state: { connection: 'offline', outbox: 3, storageWarning: 'wal_quarantined' } },
  chatStarting: { state: { phase: 'starting' } },
  chatWelcome: { state: { phase: 'needs_enroll', accountId: null, deviceId: null, holdsAik: null } },
  chatLinking: {
    state: { phase: 'needs_enroll', accountId: null, holdsAik: null, link: { state: 'waiting', class: null } },
  },
  chatBeta: noAccess({}),
  chatWaiting: noAccess({ waitlisted: true, position: 1_204 }),
  chatRevoked: noAccess({}, true),
  chatKeyMissing: disabled('key_missing'),
  chatNoKeyring: disabled('no_keyring'),
  chatRemoved: { state: { phase: 'ended', sessionEnded: 'device_revoked' } },
  chatIdentityReset: { state: { phase: 'ended', sessionEnded: 'identity_reset' } },
} satisfies Record<string, Make>;
