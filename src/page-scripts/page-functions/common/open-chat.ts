// Types into the open chat and watches what leaves it. Nothing is touched in another chat than the expected one.
import type {
  ChatIdentity,
  ComposerOperations,
  ComposerReading,
  ComposerRequest,
  OutgoingBubble,
} from '../../../shared/assistant/page-operations';
import { announceInput, caretToEnd, clear, click, exec, pasteInto, pressKey } from './input';
import { cancelLatePaste, pasteOnceSent } from './late-paste';
import { draftIn, sameTitle, textOf } from './text';

/** A hidden page may get only one frame a second. */
const FRAME_LIMIT_MS = 3_500;

/** Where a service keeps the things of its open chat. */
export type OpenChat = {
  identity(): ChatIdentity;
  showsMessage?(id: string): boolean;
  editor(): HTMLElement | null;
  sendButton(): HTMLElement | null;
  /** See `ComposerReading`. `draft` is the editor's text. */
  inUse(draft: string): boolean;
  /** Oldest first. */
  outgoingBubbles(): HTMLElement[];
  readBubble(bubble: HTMLElement): OutgoingBubble;
};

export function sameChat(expected: ChatIdentity | undefined, open: ChatIdentity): boolean {
  if (expected?.key && open.key) return expected.key === open.key;
  if (expected?.pane && expected.pane !== open.pane) return false;
  return expected?.title ? sameTitle(expected.title, open.title) : true;
}

export function isExpectedChat(chat: OpenChat, expected: ChatIdentity | undefined): boolean {
  return sameChat(expected, chat.identity()) && (!expected?.anchor || (chat.showsMessage?.(expected.anchor) ?? true));
}

export function composerOperations(chat: OpenChat): ComposerOperations {
  function read(ok: boolean, handled: boolean): ComposerReading {
    const editor = chat.editor();
    const text = draftIn(editor);
    return { ok, handled, text, sig: editor?.querySelectorAll('br, p, div').length ?? 0, inUse: chat.inUse(text) };
  }

  return {
    composer(request) {
      if (!isExpectedChat(chat, request.expectChat)) {
        return { ok: false, text: '', sig: 0, handled: false, inUse: false, reason: 'chat_changed' };
      }
      const editor = chat.editor();
      if (editor === null) return read(false, false);
      if (request.action === 'frame') return nextFrame().then((hasCome) => read(true, hasCome));
      if (request.action !== 'read') cancelLatePaste();
      if (request.action === 'pasteOnceSent') {
        const findEditor = () => (isExpectedChat(chat, request.expectChat) ? chat.editor() : null);
        void pasteOnceSent(findEditor, textOf(editor), request.text ?? '');
        return read(true, false);
      }
      if (request.action !== 'clickSend') return read(true, edit(editor, request) ?? false);
      const button = chat.sendButton();
      if (button) click(button);
      return read(button !== null, false);
    },

    outgoing({ knownId, knownCount, expectChat }) {
      if (!isExpectedChat(chat, expectChat)) return { count: 0, isNew: false, last: null, chatChanged: true };
      const bubbles = chat.outgoingBubbles();
      const newest = bubbles.at(-1);
      if (!newest) return { count: 0, isNew: false, last: null };
      const last = chat.readBubble(newest);
      const isNew = last.id && knownId ? last.id !== knownId : bubbles.length > knownCount;
      return { count: bubbles.length, isNew, last };
    },
  };
}

/** Answers whether the page took it, where the page tells. */
function edit(editor: HTMLElement, { action, text = '', method }: ComposerRequest): boolean | null {
  if (action === 'read' || action === 'signature') return null;
  if (action === 'paste') return pasteInto(editor, text);
  if (action === 'clear') {
    clear(editor);
    return null;
  }
  caretToEnd(editor);
  if (action === 'execInsert') return exec('insertText', text);
  if (action === 'enterKey') pressKey(editor, 'Enter');
  if (action !== 'lineBreak') return null;
  if (method === 'key') pressKey(editor, 'Enter', true);
  else if (method === 'beforeinput') announceInput(editor, 'insertLineBreak');
  else return exec('insertLineBreak');
  return null;
}

/** Two frames: what the page itself has put off until the next one is then done. */
const nextFrame = () =>
  new Promise<boolean>((resolve) => {
    setTimeout(resolve, FRAME_LIMIT_MS, false);
    requestAnimationFrame(() => requestAnimationFrame(() => resolve(true)));
  });
