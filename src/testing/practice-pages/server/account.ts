// One person's account on a practice page: all that outlives a reload, and the record of what the page did.
import { applyChange, type Chat, type ChatChange, type Message } from '../model/chat';
import type { Misstep, PageFrame, PageKind, ServerFrame, Task } from '../model/frames';
import { makeChat } from '../model/named-chats';
import { createChance, decideDelayMs, type Setup } from '../model/setup';
import { makeFirstChats } from './first-chats';

const LATE_BUBBLE_MS = 3_000;

/**
 * `isFormatted`: Telegram's editor made formatting of some of it, so `text` lacks those signs. `for`: it changed an old
 * message, answered one, or went along with one.
 */
export type SentMessage = { chat: string; text: string; isFormatted?: true; for?: Task['what'] };
export type NewMessage = Omit<Message, 'id' | 'at'> & { at?: number };

export type AccountDeps = {
  kind: PageKind;
  setup: Setup;
  tellPages: (frame: ServerFrame) => void;
  onSent: (message: SentMessage) => void;
};

export function createAccount({ kind, setup, tellPages, onSent }: AccountDeps) {
  const chats = new Map(makeFirstChats(kind, Date.now(), setup).map((chat) => [chat.key, chat]));
  const state = { setup, isSignedIn: true };
  const record = { sent: [] as SentMessage[], loads: [] as string[], missteps: [] as Misstep[] };
  const chance = createChance(setup.seed);
  const timers = new Set<NodeJS.Timeout>();
  let lastId = 10_000;
  let lastMovedAt = 0;

  function find(key: string): Chat {
    const chat = chats.get(key);
    if (!chat) throw new Error(`The practice page has no chat "${key}"`);
    return chat;
  }

  function change(change: ChatChange) {
    applyChange(chats, change);
    tellPages({ type: 'chat', change });
  }

  const after = (ms: number, act: () => void) => void timers.add(setTimeout(act, ms));
  const onTop = () => ({ isListed: true, movedAt: (lastMovedAt = Math.max(Date.now(), lastMovedAt + 1)) });

  function addMessage(key: string, content: NewMessage): Message {
    const message = { at: Date.now(), ...content, id: ++lastId };
    const unread = find(key).unread + (message.status || message.isNotice ? 0 : 1);
    change({ key, fields: { ...onTop(), unread }, message });
    return message;
  }

  function send({ key, text, runs, task }: Extract<PageFrame, { type: 'send' }>) {
    const sent: SentMessage = { chat: key, text, ...(runs && { isFormatted: true }), ...(task && { for: task.what }) };
    record.sent.push(sent);
    const old = find(key).messages.find(({ id }) => id === task?.id);
    if (old && task?.what === 'edit') return change({ key, fields: {}, message: { ...old, text, runs } });
    const author = old?.author ?? find(key).title;
    if (old && task?.what === 'forward') addMessage(key, { text: old.text, forwardedFrom: author, status: 'sent' });
    if (text === '') return;
    const quote = old && task?.what === 'reply' ? { author, text: old.text } : undefined;
    const { bubble, stepMs } = state.setup;
    const show = () => {
      const message = addMessage(key, { text, runs, quote, status: 'pending' });
      if (bubble === 'clock') return;
      const status = bubble === 'fails' ? 'failed' : 'sent';
      after(decideDelayMs(state.setup, 'ticks', chance()), () => {
        change({ key, fields: {}, message: { ...message, status } });
      });
    };
    if (bubble === 'late') after(stepMs.bubble ?? LATE_BUBBLE_MS, show);
    else if (bubble !== 'never') show();
    onSent(sent);
  }

  function setUp(changes: Partial<Setup>) {
    state.setup = { ...state.setup, ...changes };
    tellPages({ type: 'setup', setup: state.setup });
  }

  function setSignedIn(isSignedIn: boolean) {
    state.isSignedIn = isSignedIn;
    tellPages({ type: 'sign_in', isSignedIn });
  }

  const markRead = (key: string) => change({ key, fields: { unread: 0, unreadSign: null } });

  return Object.freeze({
    chats,
    state: state as Readonly<typeof state>,
    record,
    find,
    change,
    addMessage,
    markRead,
    setUp,
    setSignedIn,

    addChat(key: string, facts: Partial<Chat> & { title: string }) {
      change({ key, fields: makeChat(key, 5_000 + chats.size, { ...onTop(), ...facts }) });
    },

    hear(frame: PageFrame) {
      if ('key' in frame && !chats.has(frame.key)) return;
      if (frame.type === 'send') send(frame);
      else if (frame.type === 'draft') find(frame.key).draft = frame.text;
      else if (frame.type === 'read') markRead(frame.key);
      else if (frame.type === 'sign_in') setSignedIn(frame.isSignedIn);
      else if (frame.type === 'switched') setUp({ switchAfter: null });
      else if (frame.type === 'misstep') record.missteps.push(frame.misstep);
    },

    stop() {
      for (const timer of timers) clearTimeout(timer);
    },
  });
}
