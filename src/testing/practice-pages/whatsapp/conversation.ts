// The open chat: its header, its history and its footer.
import type { Chat, Message } from '../model/chat';
import { createComposer } from '../page/composer';
import { drawAvatar, drawShape, h } from '../page/elements';
import { createHistory } from '../page/history';
import type { Session } from '../page/session';
import { daysAgo, writeDay } from '../page/times';
import { drawBubble, drawNotice } from './bubble';
import { createMessageEditor } from './editor';
import { drawIcon } from './icon';
import { titleOf } from './title';

export type Conversation = ReturnType<typeof createConversation>;

export function createConversation(session: Session, chat: Chat, openDrawer: () => void) {
  const rows = h('.messages', { role: 'application' });
  const scroller = h('.history', { 'data-testid': 'conversation-panel-messages', tabindex: 0 }, rows);
  const spinner = h('.spinner', { role: 'progressbar', hidden: true });
  const bubbles = new Map<string, HTMLElement>();

  function drawMessage(message: Message, before: Message | undefined): HTMLElement[] {
    const isNewDay = !before || daysAgo(before.at) !== daysAgo(message.at);
    const startsRun = isNewDay || writerOf(before) !== writerOf(message);
    const look = [message.id, message.status, startsRun, message.text].join();
    const row =
      bubbles.get(look) ??
      (message.isNotice ? drawNotice(message.text) : drawBubble(session, chat, message, startsRun));
    bubbles.set(look, row);
    return isNewDay ? [drawNotice(writeDay(session, message.at)), row] : [row];
  }

  const history = createHistory({
    session,
    chat,
    scroller,
    // A run that began above what is loaded has no tail in sight.
    draw: (messages) =>
      rows.replaceChildren(
        ...messages.flatMap((message) => drawMessage(message, chat.messages[chat.messages.indexOf(message) - 1])),
      ),
    showLoading: (isLoading) => spinner.toggleAttribute('hidden', !isLoading),
  });
  const footer = h('footer');
  const composer = chat.isBlocked ? null : fillFooter(session, chat, footer);
  if (!composer) {
    footer.append(h('p.faint', {}, session.say('You blocked this contact.', 'Anda memblokir kontak ini.')));
  }

  const element = h(
    'div',
    { id: 'main' },
    drawHeader(session, chat, openDrawer),
    h('.copyable-area', {}, spinner, scroller),
    footer,
  );
  return Object.freeze({ chat, element, history, composer });
}

const writerOf = ({ isNotice, status, author }: Message) => [isNotice, Boolean(status), author].join();

function drawHeader(session: Session, chat: Chat, openDrawer: () => void) {
  const hint =
    chat.kind === 'group' ? session.say('click here for group info', 'klik di sini untuk info grup') : 'online';
  return h(
    'header',
    {},
    h('span', { dir: 'auto', title: 'Decoy', hidden: true }, 'Decoy'),
    drawAvatar(chat),
    h(
      '.lines',
      { role: 'button', 'data-tab': 6, 'data-testid': 'conversation-info-header', click: openDrawer },
      h('span.name.one-line', { dir: 'auto', 'data-testid': 'conversation-info-header-chat-title' }, titleOf(chat)),
      h('span.faint', { dir: 'auto', title: hint }, hint),
    ),
  );
}

function fillFooter(session: Session, chat: Chat, footer: HTMLElement) {
  const sendLabel = session.say('Send', 'Kirim');
  const sendButton = h(
    'button.round.go',
    { 'aria-label': sendLabel, 'data-tab': 11, click: () => composer.pressButton() },
    drawIcon(session, 'send', 'send', 'wds-ic-send-filled'),
  );
  const microphone = h(
    'button.round',
    {
      'aria-label': session.say('Voice message', 'Pesan suara'),
      click: () => session.tell({ type: 'misstep', misstep: 'voice_recording' }),
    },
    drawIcon(session, 'microphone', 'ptt', 'wds-ic-mic'),
  );
  const placeholder = session.say('Type a message', 'Ketik pesan');
  const box = h('.field', { 'data-placeholder': placeholder });
  const action = h('div');
  const answering = h('.answering');
  const composer = createComposer({
    session,
    chat,
    box,
    makeEditor: (onChange) => createMessageEditor(placeholder, onChange),
    onText(text) {
      const hasText = text.trim() !== '';
      box.classList.toggle('is-empty', !hasText);
      const button = hasText ? sendButton : microphone;
      if (action.firstChild !== button) action.replaceChildren(button);
    },
    onTask(task) {
      const answered = task && chat.messages.find(({ id }) => id === task.id);
      answering.replaceChildren(
        ...(answered ? drawAnswered({ session, chat }, answered, () => composer.cancelTask()) : []),
      );
    },
    send({ text, task }) {
      session.tell({ type: 'send', key: chat.key, text, task });
      composer.clear();
    },
  });
  const decoys = h(
    'div',
    { hidden: true },
    h('div', { contenteditable: 'true', role: 'textbox', 'data-tab': 10 }),
    h('button', { 'aria-label': sendLabel }),
  );
  footer.append(decoys, answering, box, action);
  return composer;
}

/** The message that is answered, above the box. */
function drawAnswered({ session, chat }: { session: Session; chat: Chat }, message: Message, cancel: () => void) {
  const label = session.say('Quoted message', 'Pesan yang dikutip');
  return [
    h(
      '.quote',
      { 'aria-label': label },
      h('span.author', {}, message.author ?? titleOf(chat)),
      h('span.quoted-mention', {}, message.text),
    ),
    h(
      'button.round',
      { 'aria-label': session.say('Cancel reply', 'Batalkan balasan'), click: cancel },
      drawShape('close'),
    ),
  ];
}
