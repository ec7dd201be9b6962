// Each way to open, close or switch something, and where the person sees the cursor after it.
import { setTimeout as pause } from 'node:timers/promises';
import { until } from '../desk/private-desktop';
import { AT, type Place, type TypingPerson } from './typing-person';

type Spot = keyof typeof AT;
type Start = 'chat' | 'popup' | 'find bar' | 'message';
export type Situation = {
  /** Where the cursor stands before. */
  from: Start;
  /** Picked up, moved and put back where it was. */
  drag?: Spot;
  /** Several follow each other at once. */
  click?: Spot | readonly Spot[];
  /** The word follows them at once. 'pause': until the person has seen what came; as the last one, the cursor. */
  keys: readonly string[];
  to: Place;
};

/** From the mouse to the keyboard. */
const HAND_MS = 300;
const SIGHT_MS = 1_000;
const PALETTE = 'ctrl+shift+k';
const CLEARING = ['pause', 'Tab', 'End', 'pause', 'Tab', 'Return'];
const OPENED = [[PALETTE], ['F1'], ['ctrl+comma'], ['ctrl+j'], ['shift+Escape']];
const cursorOf = { chat: 'chat', popup: 'popup', 'find bar': 'window', message: 'message' } as const;

/** What is opened and closed again gives the cursor back. */
const closedAgain = (from: Start): Situation[] =>
  OPENED.map((keys) => ({ from, keys: [...keys, 'Escape'], to: cursorOf[from] }));

export const SITUATIONS: readonly Situation[] = [
  { from: 'chat', keys: [PALETTE], to: 'window' },
  { from: 'chat', keys: [PALETTE, 'Escape', PALETTE], to: 'window' },
  { from: 'chat', keys: ['ctrl+f'], to: 'window' },
  { from: 'chat', keys: ['ctrl+2'], to: 'mail' },
  { from: 'chat', keys: ['ctrl+Tab'], to: 'mail' },
  { from: 'chat', keys: ['ctrl+2', 'ctrl+1'], to: 'chat' },
  { from: 'chat', keys: ['ctrl+f', 'Escape'], to: 'chat' },
  { from: 'chat', keys: ['ctrl+comma'], to: 'window' },
  { from: 'chat', click: 'search', keys: [], to: 'window' },
  { from: 'chat', click: 'mailTile', keys: [], to: 'mail' },
  { from: 'chat', click: 'settings', keys: ['Escape'], to: 'chat' },
  { from: 'chat', click: 'settings', keys: [], to: 'window' },
  { from: 'chat', click: 'addService', keys: [], to: 'window' },
  { from: 'chat', click: 'addWorkspace', keys: [], to: 'window' },
  { from: 'chat', click: 'addWorkspace', keys: ['Escape'], to: 'chat' },
  ...closedAgain('chat'),
  { from: 'find bar', keys: [PALETTE], to: 'window' },
  { from: 'find bar', keys: ['ctrl+2'], to: 'mail' },
  { from: 'find bar', keys: ['Escape'], to: 'chat' },
  ...closedAgain('find bar'),
  { from: 'find bar', keys: [PALETTE, 'pause', 'Escape'], to: 'window' },
  { from: 'find bar', keys: [PALETTE, 'm', 'a', 'i', 'l', 'Return'], to: 'mail' },
  { from: 'chat', keys: [PALETTE, 'm', 'a', 'i', 'l', 'Return'], to: 'mail' },
  { from: 'chat', keys: ['ctrl+comma', 'pause', 'Escape'], to: 'chat' },
  { from: 'find bar', click: 'settings', keys: ['Escape'], to: 'chat' },
  { from: 'chat', click: 'reload', keys: ['pause'], to: 'chat' },
  { from: 'chat', click: 'home', keys: ['pause'], to: 'chat' },
  { from: 'chat', click: ['reload', 'mailTile'], keys: [], to: 'mail' },
  { from: 'chat', click: ['home', 'mailTile'], keys: [], to: 'mail' },
  { from: 'chat', drag: 'mailTile', keys: [], to: 'chat' },
  // The question about the sign-in data lies over the settings, in which it is the last tab's first button.
  { from: 'chat', click: 'serviceSettings', keys: [...CLEARING, 'pause', 'Escape', 'Escape'], to: 'chat' },
  { from: 'chat', keys: ['shift+F10', 'pause', 'Escape'], to: 'chat' },
  { from: 'popup', keys: ['F9', 'pause', 'pause', 'Return'], to: 'popup' }, // a box takes no key in its first moment
  { from: 'popup', click: 'search', keys: [], to: 'window' },
  { from: 'popup', click: 'search', keys: ['Escape'], to: 'popup' },
  { from: 'popup', click: 'mailTile', keys: [], to: 'mail' },
  { from: 'popup', click: 'mailTile', keys: ['ctrl+1'], to: 'popup' },
  { from: 'popup', click: 'settings', keys: ['Escape'], to: 'popup' },
];

/** Once HV Chat has a conversation: its message field is one of the window's own, beside those that open above it. */
export const HV_CHAT_SITUATIONS: readonly Situation[] = [
  { from: 'message', keys: [], to: 'message' },
  { from: 'message', keys: [PALETTE], to: 'window' },
  ...closedAgain('message'),
  { from: 'message', keys: ['ctrl+f'], to: 'window' },
  { from: 'message', keys: ['ctrl+1'], to: 'chat' },
  { from: 'message', click: 'chatBelowHvChat', keys: [], to: 'chat' },
  { from: 'message', click: ['chatBelowHvChat', 'hvChat'], keys: [], to: 'message' },
  { from: 'message', keys: [PALETTE, 'm', 'a', 'i', 'l', 'Return', 'pause'], to: 'mail' },
];

export const describe = ({ from, drag, click = [], keys, to }: Situation) => {
  const clicks = [click].flat().map((spot) => `click on ${spot}`);
  return `from ${from}: ${[...(drag ? [`drag of ${drag}`] : []), ...clicks, ...keys].join(', ')} → ${to}`;
};

async function beginInHvChat({ app, own, click }: TypingPerson) {
  const begun = async () => {
    await app.xdotool('key', '--delay', 100, 'Escape', 'Escape');
    for (const place of [AT.hvChat, AT.conversation, AT.message]) await click(place).then(() => pause(HAND_MS));
    const { hasCursor, isInMessage } = await own();
    return hasCursor && isInMessage; // not in the search
  };
  await until(begun, 'the cursor in a message', 120_000);
}

/** Without haste: what comes before the situation is not what is tried. */
async function begin(person: TypingPerson, from: Start) {
  if (from === 'message') return beginInHvChat(person);
  const { app, told, own, click } = person;
  const page = from === 'popup' ? 'popup' : 'chat';
  const isReady = () => told.get(page)?.isVisible && told.get(page)?.hasKeyboard;
  await until(
    async () => {
      await app.xdotool('key', '--delay', 100, 'ctrl+a', 'BackSpace', 'Escape', 'Escape'); // a half-filled form stays
      await click(AT.chatTile);
      await Promise.all([until(() => told.get('chat')?.isVisible, '', 10_000).catch(() => {}), pause(HAND_MS)]);
      await click(AT.page);
      if (from === 'popup' && !told.has('popup')) await app.xdotool('key', 'F8');
      if (!(await until(isReady, '', 5_000).catch(() => false))) return false;
      const { endKeys } = told.get(page)!;
      await app.xdotool('key', 'End');
      return until(() => told.get(page)!.endKeys > endKeys, '', 5_000).catch(() => false); // and so all keys before it
    },
    `the cursor in ${page}`,
    120_000,
  );
  if (from !== 'find bar') return;
  await app.xdotool('key', 'ctrl+f');
  await until(async () => (await own()).hasCursor, 'the find bar');
}

/** A page that has been loaded again is empty: the same word would seem to have been there before. */
const WORDS = ['kopisusu', 'tehmanis'];
let tries = 0;

/** Answers what went elsewhere than to the cursor; null: all is well. */
export async function trySituation(person: TypingPerson, situation: Situation, delayMs: number) {
  const word = WORDS[++tries % WORDS.length]!;
  await begin(person, situation.from);
  const { drag, click = [] } = situation;
  const clicks = [click].flat();
  if (drag) await person.drag(AT[drag]);
  for (const spot of clicks) await person.click(AT[spot]);
  if (clicks.length > 0) await pause(HAND_MS);
  const isSeen = situation.keys.at(-1) === 'pause';
  const keys = isSeen ? situation.keys.slice(0, -1) : situation.keys;
  if (isSeen) {
    if (keys.length > 0) await person.app.xdotool('key', '--delay', delayMs, ...keys);
    await pause(SIGHT_MS);
    await until(() => person.told.get(situation.to)?.hasKeyboard, `the cursor in ${situation.to}`);
  }
  const arrived = await person.typeAfter(isSeen ? [] : keys, word, delayMs);
  const isRight = arrived[situation.to] === word && Object.keys(arrived).length === 1;
  return isRight ? null : `${describe(situation)}, ${delayMs} ms: ${JSON.stringify(arrived)}`;
}
