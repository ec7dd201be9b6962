// The chats that tests know by name. Both pages have all of them, but for the channel.
import { type Chat, writePhone } from './chat';

type Facts = Partial<Chat> & { title: string };

/** A chat without messages. Its ids follow from `number`, which no other chat may have. */
export function makeChat(key: string, number: number, facts: Facts): Chat {
  const isPerson = (facts.kind ?? 'person') === 'person';
  const phone = facts.phone ?? (isPerson ? phoneOf(number) : '');
  return {
    key,
    kind: 'person',
    phone,
    username: '',
    peerId: `${isPerson ? '' : '-'}${700_000 + number}`,
    address: isPerson ? `${phone}@c.us` : `120363${700_000 + number}@g.us`,
    isListed: true,
    movedAt: 0,
    unread: 0,
    unreadSign: null,
    isMuted: false,
    isBlocked: false,
    hidesPhone: false,
    community: null,
    members: [],
    draft: '',
    messages: [],
    ...facts,
  };
}

const phoneOf = (number: number) => `62812${String(number).padStart(8, '0')}`;

const LISTED_PHONE = '6281277770001';
const BORROWED_PHONE = '6281277770002';

/** Neither has an account. */
export const UNKNOWN = { phone: '6281299999999', username: 'nobody_at_all' } as const;

/** In the order of the list. */
const FACTS = {
  /** The ordinary case: a saved contact whose number is only in the drawer, and who wrote last. */
  saved: { title: 'Sari Wulandari', username: 'sari_w' },
  /** A group with authors, a notice, a reply, a forward, emoji, formatting and a text that is cut. */
  team: { title: 'Tim Toko Melati', kind: 'group', members: [phoneOf(101), phoneOf(102)] },
  unread3: { title: 'Dewi Lestari', username: 'dewi_l', unread: 3 },
  /** Titled with its number. The person wrote last. */
  unsaved: { title: writePhone('6281277770003'), phone: '6281277770003' },
  /** WhatsApp shows its community's name above its own. */
  community: { title: 'Ronda Malam', kind: 'group', community: 'Warga RT 05' },
  muted: { title: 'Alumni 2014', kind: 'group', unread: 5, isMuted: true },
  twinA: { title: 'Budi Santoso', username: 'budi_one' },
  twinB: { title: 'Budi Santoso', username: 'budi_two' },
  /** "99+" on WhatsApp. */
  unread120: { title: 'Pasar Pagi', kind: 'group', unread: 120 },
  /** "1.234" on WhatsApp, "1.2K" on Telegram. */
  unread1234: { title: 'Info Lalu Lintas', kind: 'group', unread: 1_234 },
  /** A badge without a number. */
  marked: { title: 'Rina Kartika', unreadSign: 'marked' },
  /** "@" on Telegram, 1 on WhatsApp. */
  mentioned: { title: 'Panitia Bazar', kind: 'group', unread: 1, unreadSign: 'mention' },
  /** "Message 1" to "Message 120", an hour apart; every third is the person's own. */
  long: { title: 'Agus Pratama', username: 'agus_p' },
  /** "Message 1" to "Message 80", the last 40 unread: today's Telegram opens it far from its end. */
  backlog: { title: 'Maya Anggraini', username: 'maya_a', unread: 40 },
  drafted: { title: 'Hendra Wijaya', username: 'hendra_w', draft: 'I was just writing\nthese two lines, ' },
  /** A search for this contact's number also finds `groupOfMember`. */
  member: { title: 'Lina Marlina', phone: LISTED_PHONE },
  groupOfMember: { title: 'Arisan Keluarga', kind: 'group', members: [LISTED_PHONE, phoneOf(103)] },
  /** Titled with the number of `numberOwner`. */
  groupLikeNumber: { title: writePhone(BORROWED_PHONE), kind: 'group', members: [phoneOf(104)] },
  /** The drawer shows no number. */
  hiddenNumber: { title: 'Yusuf Hakim', hidesPhone: true },
  empty: { title: 'Nadia Putri', username: 'nadia_p' },
  blocked: { title: 'Promo Kilat', username: 'promo_kilat', isBlocked: true },
  /** Wrote the restriction sentence in a message. */
  prankster: { title: 'Joko Susilo' },
  /** Telegram only: shows a join button. */
  channel: { title: 'Kabar Kota', kind: 'channel', username: 'kabar_kota' },
  /** The last of the list, which only a search finds. On Telegram that also finds `namesake`. */
  farDown: { title: 'Wayan Sudarma', username: 'wayan_s' },

  // These have an account, but no chat with the person yet. Telegram's search shows them as global results.
  stranger: { title: 'Citra Maharani', username: 'citra_m', isListed: false },
  namesake: { title: 'Wayan Sudarma', username: 'wayan_other', isListed: false },
  numberOwner: { title: 'Eko Nugroho', phone: BORROWED_PHONE, isListed: false },
  /** The number stands in messages of three other chats, so WhatsApp's search finds those. */
  talkedAbout: { title: 'Tukang Ledeng', isListed: false },
} satisfies Record<string, Facts>;

export type ChatName = keyof typeof FACTS;

export const CHATS: Readonly<Record<ChatName, Readonly<Omit<Chat, 'messages' | 'movedAt'>>>> = Object.fromEntries(
  Object.entries(FACTS).map(([key, facts], index) => [key, makeChat(key, index + 1, facts)]),
) as Record<ChatName, Chat>;

export const RESTRICTION_SENTENCE = {
  en: 'Your account is restricted right now. You cannot start new chats.',
  id: 'Akun Anda dibatasi untuk saat ini. Anda tidak dapat memulai chat baru.',
} as const;
