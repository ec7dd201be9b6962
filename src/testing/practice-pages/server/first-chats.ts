// What an account holds before anything has happened: 400 chats with their histories.
import { type Chat, type Message, parseFormatting, writePhone } from '../model/chat';
import type { PageKind } from '../model/frames';
import { CHATS, type ChatName, makeChat, RESTRICTION_SENTENCE } from '../model/named-chats';
import type { Contents } from '../model/setup';

const LIST_LENGTH = 400;
const MINUTE_MS = 60_000;
const HOUR_MS = 60 * MINUTE_MS;

type Line = Omit<Message, 'id' | 'at'>;
const theirs = (text: string, more: Partial<Line> = {}): Line => ({ text, ...more });
const mine = (text: string, more: Partial<Line> = {}): Line => ({ text, status: 'read', ...more });
const numbered = (count: number, isMine: (number: number) => boolean) =>
  Array.from({ length: count }, (_, index) => (isMine(index + 1) ? mine : theirs)(`Message ${index + 1}`));

const HISTORIES: Partial<Record<ChatName, Line[]>> = {
  saved: [
    theirs('Good morning! Is the blue batik shirt still in stock?'),
    mine('Good morning, Sari. Yes, in M and L.'),
    theirs('Lovely. How much is the L?'),
    mine('Rp 185.000, and delivery in town is free.'),
    mine('I can keep one for you until tomorrow.'),
    theirs('Yes please!', { quote: { author: 'You', text: 'I can keep one for you until tomorrow.' } }),
    theirs('Could it arrive before Friday?'),
  ],
  team: [
    { text: 'Putu joined the group', isNotice: true },
    theirs(`Stock report. ${'Twelve shirts, eight scarves and five bags came in today. '.repeat(16)}That is all.`, {
      author: 'Putu',
    }),
    theirs('Who opens the shop tomorrow?', { author: 'Ratna' }),
    theirs('I have the dentist at nine', { author: 'Ratna' }),
    mine('I will', { quote: { author: 'Ratna', text: 'Who opens the shop tomorrow?' } }),
    theirs('Wonderful 🙏🎉', { author: 'Ratna' }),
    theirs('The road is closed until noon', { author: 'Putu', forwardedFrom: 'Pak Lurah' }),
    theirs('Sale on *Saturday*, _not_ ~Sunday~\nBring the banner', { author: 'Ratna' }),
    theirs('Thank you', { author: 'Putu', quote: { author: 'You', text: 'I will' } }),
  ],
  unread3: [mine('Your order is on its way'), theirs('It has arrived'), theirs('Fits well'), theirs('Thank you!')],
  unsaved: [theirs('Hello, are you open on Sunday?'), mine('Yes, from ten to four')],
  twinA: [theirs('This is Budi from the bank')],
  twinB: [theirs('This is Budi from next door')],
  long: numbered(120, (number) => number % 3 === 0),
  backlog: numbered(80, (number) => number <= 40 && number % 4 === 0),
  empty: [],
  prankster: [theirs(RESTRICTION_SENTENCE.id), theirs(RESTRICTION_SENTENCE.en)],
};

const GIVEN =
  'Adi Ayu Bayu Bunga Cahya Dian Dimas Endah Fajar Fitri Gilang Hana Indra Intan Kiki Lukman Mega Nanda Oka Rizki';
const FAMILY =
  'Abidin Basuki Darmawan Effendi Firmansyah Gunawan Halim Iskandar Jaya Kusuma Lubis Mulyani Nasution Oktaviani Purnama Rahayu Siregar Tanjung Utami Yulianto';
const SMALL_TALK = [
  'See you tomorrow',
  'Thanks, that works for me',
  'Can you send the price list?',
  'On my way',
  'I have just paid',
  'What time do you close?',
  'The parcel came this morning',
];

function smallTalk(chat: Chat, index: number): Line[] {
  const say = (step: number) => SMALL_TALK[(index + step) % SMALL_TALK.length]!;
  const from = chat.kind === 'group' ? { author: 'Ratna' } : {};
  if (chat.kind === 'channel') return [theirs('The night market opens on Saturday')];
  if (['chat-40', 'chat-41', 'chat-42'].includes(chat.key)) {
    return [theirs(`Try the plumber: ${writePhone(CHATS.talkedAbout.phone)}`)];
  }
  const endsWithMine = chat.key.startsWith('chat-') && index % 3 === 0 && chat.unread === 0;
  return [theirs(say(0), from), mine(say(1)), ...(endsWithMine ? [] : [theirs(say(2), from)])];
}

export function makeFirstChats(kind: PageKind, now: number, { unreadChats }: Contents): Chat[] {
  const named = (structuredClone(Object.values(CHATS)) as Chat[]).filter(
    (chat) => kind === 'telegram' || chat.kind !== 'channel',
  );
  const top = named.filter((chat) => chat.isListed && chat.key !== 'farDown');
  const [given, family] = [GIVEN.split(' '), FAMILY.split(' ')];
  const ordinary = Array.from({ length: LIST_LENGTH - top.length - 1 }, (_, index) => {
    const title = `${given[index % 20]} ${family[(index + Math.floor(index / 20)) % 20]}`;
    return makeChat(`chat-${index + 1}`, 1_001 + index, { title, unread: index < unreadChats ? 1 : 0 });
  });
  const chats = [...top, ...ordinary, ...named.filter((chat) => !top.includes(chat))];

  let lastId = 100;
  for (const [index, chat] of chats.entries()) {
    if (!chat.isListed) continue;
    chat.movedAt = now - (index < top.length ? (index + 1) * 4 * MINUTE_MS : index * 2 * HOUR_MS);
    const lines = HISTORIES[chat.key as ChatName] ?? smallTalk(chat, index);
    const apartMs = lines.length > 20 ? HOUR_MS : MINUTE_MS;
    chat.messages = lines.map((line, place) => ({
      ...(kind === 'telegram' ? withRuns(line) : line),
      id: ++lastId,
      at: chat.movedAt - (lines.length - 1 - place) * apartMs,
    }));
  }
  return chats;
}

function withRuns(line: Line): Line {
  const runs = parseFormatting(line.text);
  return runs.length > 1 ? { ...line, runs, text: runs.map(({ text }) => text).join('') } : line;
}
