// The foot of a chat: the editor with its button, or what stands in their place in a channel or a blocked chat.
import type { Chat } from '../model/chat';
import { createComposer, type Written } from '../page/composer';
import { drawShape, h } from '../page/elements';
import type { Session } from '../page/session';
import { createPlainEditor } from './plain-editor';
import { createRichEditor } from './rich-editor';

export type ChatInputDeps = { session: Session; chat: Chat; send: (written: Written) => void };

export function drawChatInput({ session, chat, send }: ChatInputDeps) {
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
    button.classList.contains('send')
      ? composer.pressButton()
      : session.tell({ type: 'misstep', misstep: 'voice_recording' });
  const button = h('button.btn-send', { 'aria-label': session.say('Send', 'Kirim'), click: press });
  const box = h('.input-message-container', { 'data-placeholder': session.say('Message', 'Pesan') });
  const composer = createComposer({
    session,
    chat,
    box,
    makeEditor: (onChange) => (isToday ? createRichEditor(canWrite, onChange) : createPlainEditor(box, onChange)),
    onText(hasText) {
      box.classList.toggle('is-empty', !hasText);
      button.className = `btn-send ${hasText ? 'send' : 'record'}`;
      button.replaceChildren(drawShape(hasText ? 'send' : 'microphone'));
    },
    send,
  });
  element.append(h('.new-message-wrapper', {}, box, button));
  return { element, composer };
}
