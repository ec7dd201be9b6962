// Changes an old message in a dialog above the chat, with an editor of its own.
import type { Chat } from '../model/chat';
import type { Task } from '../model/frames';
import { h } from '../page/elements';
import type { Session } from '../page/session';
import { createMessageEditor } from './editor';

export function openEditDialog(session: Session, { chat, layer }: { chat: Chat; layer: HTMLElement }, task: Task) {
  const label = session.say('Edit message', 'Edit pesan');
  const editor = createMessageEditor(label, () => {});
  editor.write(chat.messages.find(({ id }) => id === task.id)?.text ?? '');

  function close() {
    editor.destroy();
    layer.replaceChildren();
  }
  function save() {
    session.tell({ type: 'send', key: chat.key, text: editor.read().text.trim(), task });
    close();
  }
  function onKey(event: KeyboardEvent) {
    if (event.key !== 'Escape' && (event.key !== 'Enter' || event.shiftKey)) return;
    event.preventDefault();
    event.stopPropagation();
    if (event.key === 'Enter') save();
    else close();
  }

  const buttons = h('.buttons', {}, h('button.solid', { click: save }, session.say('Save', 'Simpan')));
  const popup = h('.popup', { 'data-animate-modal-popup': 'true' }, h('p', {}, label), editor.element, buttons);
  const dialog = h('.backdrop', { role: 'dialog', 'aria-modal': 'true' }, popup);
  dialog.addEventListener('keydown', onKey, true);
  layer.replaceChildren(dialog);
  editor.element.focus();
}
