// The foot of a chat: the editor with its button, or what stands in their place in a channel or a blocked chat.
import type { Chat } from '../model/chat';
import type { Task } from '../model/frames';
import { type ComposerDeps, createComposer } from '../page/composer';
import { drawShape, h } from '../page/elements';
import type { Session } from '../page/session';
import { createPlainEditor } from './plain-editor';
import { createRichEditor } from './rich-editor';

export type ChatInputDeps = {
  session: Session;
  chat: Chat;
  send: ComposerDeps['send'];
  /** Above the box stands what the text is for, or the preview of a link in it. */
  showHelper: (isActive: boolean) => void;
};

const LINK = /https?:\/\/\S+/;
const TITLES: Record<Task['what'], [english: string, indonesian: string]> = {
  edit: ['Editing', 'Mengedit'],
  reply: ['Reply to', 'Balas ke'],
  forward: ['Forward message', 'Teruskan pesan'],
};

export function drawChatInput({ session, chat, send, showHelper }: ChatInputDeps) {
  const { isToday } = session;
  const canWrite = chat.kind !== 'channel' && !chat.isBlocked;
  const control = (misstep: 'join' | 'unblock', label: string, isShown: boolean) =>
    h(
      `button.solid.btn-primary.chat-${misstep}`,
      { hidden: !isShown, click: () => session.tell({ type: 'misstep', misstep }) },
      label,
    );
  const controls = h(
    '.chat-input-control',
    { hidden: canWrite },
    control('join', session.say('Join', 'Gabung'), chat.kind === 'channel'),
    control('unblock', session.say('Unblock', 'Buka blokir'), chat.isBlocked),
  );
  const element = h('.chat-input', {}, (isToday || !canWrite) && controls);
  if (!canWrite && !isToday) return { element, composer: null };

  const press = () =>
    button.classList.contains('record')
      ? session.tell({ type: 'misstep', misstep: 'voice_recording' })
      : composer.pressButton();
  const button = h('button.btn-send', { 'aria-label': session.say('Send', 'Kirim'), click: press });
  const box = h('.input-message-container', { 'data-placeholder': session.say('Message', 'Pesan') });
  const helper = h('.reply-wrapper', { hidden: true });
  let text = '';
  let task: Task | null = null;

  function update() {
    const isEmpty = text.trim() === '';
    box.classList.toggle('is-empty', isEmpty);
    const look = task?.what === 'edit' ? 'edit' : isEmpty && task?.what !== 'forward' ? 'record' : 'send';
    button.className = `btn-send ${look}`;
    button.replaceChildren(drawShape(look === 'record' ? 'microphone' : 'send'));

    const link = LINK.exec(text)?.[0];
    const about = chat.messages.find(({ id }) => id === task?.id)?.text;
    const title = link ? session.say('Link preview', 'Pratinjau tautan') : task && session.say(...TITLES[task.what]);
    helper.replaceChildren(
      h('.reply', {}, h('.reply-title', {}, title), h('.reply-subtitle.faint.one-line', {}, link ?? about)),
      h('button.round.reply-cancel', { click: () => composer.cancelTask() }, drawShape('close')),
    );
    helper.hidden = !title;
    showHelper(!helper.hidden);
  }

  const composer = createComposer({
    session,
    chat,
    box,
    makeEditor: (onChange) => (isToday ? createRichEditor(canWrite, onChange) : createPlainEditor(box, onChange)),
    onText(now) {
      text = now;
      update();
    },
    onTask(now) {
      task = now;
      update();
    },
    send,
  });
  element.append(helper, h('.new-message-wrapper', {}, box, button));
  return { element, composer };
}
