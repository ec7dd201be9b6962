// Gives a draft back in a page that stands still with a triggered message in its box. Put there now, the draft would
// be wiped or even sent when the page goes on, so the page itself waits for that. No command waits with it.
import { clear, pasteInto } from './input';
import { textOf } from './text';

const LOOK_EVERY_MS = 250;
const LOOKS = 240;
/** A message that is still in the box after so many looks at a running page will not leave it. */
const LOOKS_FOR_SEND = 16;

const world = globalThis as { __hvLatePaste?: object };

/** The next message must not get the draft into its text. */
export function cancelLatePaste() {
  world.__hvLatePaste = undefined;
}

/** `findEditor` answers null while another chat is open. */
export async function pasteOnceSent(findEditor: () => HTMLElement | null, message: string, draft: string) {
  const turn = {};
  world.__hvLatePaste = turn;
  for (let look = 0; look < LOOKS; look++) {
    await new Promise((resolve) => requestAnimationFrame(() => setTimeout(resolve, LOOK_EVERY_MS)));
    if (world.__hvLatePaste !== turn) return;
    const editor = findEditor();
    if (!editor) continue;
    const text = textOf(editor);
    if (text === '') pasteInto(editor, draft);
    if (text !== message) return; // pasted, or the person has written meanwhile
    if (look >= LOOKS_FOR_SEND) clear(editor);
  }
}
