// What both pages do around their editors: the draft, the keys that send, and the faults of typing and sending.
import type { Chat, Run } from '../model/chat';
import type { Task } from '../model/frames';
import type { Session } from './session';

/** `runs` only when some of it is formatted. */
export type Written = { text: string; runs?: Run[] };

export type Editor = {
  element: HTMLElement;
  read(): Written;
  write(text: string): void;
  destroy(): void;
};

export type ComposerDeps = {
  session: Session;
  chat: Chat;
  /** Holds the editor, and hears its events first. */
  box: HTMLElement;
  makeEditor: (onChange: () => void) => Editor;
  onText: (text: string) => void;
  /** Something was begun with an old message, or has ended. */
  onTask: (task: Task | null) => void;
  /** Empties the editor too, when it sees fit. */
  send: (written: Written & { task: Task | null }) => void;
};

export type Composer = ReturnType<typeof createComposer>;

export function createComposer({ session, chat, box, makeEditor, onText, onTask, send }: ComposerDeps) {
  let isLive = false;
  let task: Task | null = null;
  const editor = makeEditor(() => {
    if (!isLive) return;
    const { text } = editor.read();
    if (task?.what !== 'edit') session.keepDraft(chat, text);
    onText(text);
    session.noteTyped(text);
  });
  editor.write(chat.draft);
  onText(chat.draft);
  isLive = true;
  begin(session.replies.get(chat) ?? null);

  /** An edit has the box for itself: the draft comes back after it. */
  function begin(next: Task | null) {
    const wasEdit = task?.what === 'edit';
    task = next;
    if (next?.what === 'reply') session.replies.set(chat, next);
    else session.replies.delete(chat);
    const edited = next?.what === 'edit' && chat.messages.find(({ id }) => id === next.id);
    if (edited) editor.write(edited.text);
    else if (wasEdit) editor.write(chat.draft);
    onTask(next);
  }

  function trigger(by: 'button' | 'enter') {
    const written = editor.read();
    const text = written.text.trim();
    const isEmpty = text === '' && task?.what !== 'forward';
    if (!isEmpty && ['both', by].includes(session.setup.sendsBy)) send({ ...written, text, task });
  }

  function onKey(event: KeyboardEvent) {
    if (event.key !== 'Enter' || (event.shiftKey && !session.setup.shiftEnterSends)) return;
    event.preventDefault();
    event.stopPropagation();
    trigger('enter');
  }

  function focus() {
    editor.element.focus();
    getSelection()?.selectAllChildren(editor.element);
    getSelection()?.collapseToEnd();
  }

  // The document's editing command cannot be cancelled, so what it did is taken back before the editor hears of it.
  const changes = new MutationObserver(() => {});
  changes.observe(editor.element, { subtree: true, childList: true, characterDataOldValue: true });
  function refuseText(event: InputEvent) {
    if (!session.setup.takesOnlyPaste || event.inputType !== 'insertText') return;
    event.preventDefault();
    event.stopPropagation();
    if (event.type === 'beforeinput') return;
    changes.takeRecords().reverse().forEach(undo);
    focus();
  }

  box.addEventListener('keydown', onKey, true);
  box.addEventListener('beforeinput', refuseText, true);
  box.addEventListener('input', (event) => refuseText(event as InputEvent), true);
  box.prepend(editor.element);

  return Object.freeze({
    focus,
    text: () => editor.read().text,
    task: () => task?.what ?? null,
    begin,
    /** Answers whether there was something to cancel. */
    cancelTask() {
      const hadTask = task !== null;
      if (hadTask) begin(null);
      return hadTask;
    },
    /** After a send. */
    clear() {
      if (task?.what !== 'edit') editor.write('');
      if (task) begin(null);
    },
    pressButton: () => trigger('button'),
    destroy() {
      isLive = false;
      editor.destroy();
    },
  });
}

function undo({ type, target, oldValue, addedNodes, removedNodes, nextSibling }: MutationRecord) {
  if (type === 'characterData') target.nodeValue = oldValue;
  for (const node of addedNodes) target.removeChild(node);
  for (const node of removedNodes) target.insertBefore(node, nextSibling);
}
