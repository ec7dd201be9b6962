// The message box: an editor with a model of its own, which believes the model and not the document.
import { registerPlainText } from '@lexical/plain-text';
import { $createLineBreakNode, $createParagraphNode, $createTextNode, $getRoot, createEditor } from 'lexical';
import type { Editor } from '../page/composer';
import { h } from '../page/elements';

export function createMessageEditor(label: string, onChange: () => void): Editor {
  const element = h('.editor', { contenteditable: 'true', role: 'textbox', 'data-tab': 10, 'aria-label': label });
  const editor = createEditor({ namespace: 'message', onError: reportError });
  editor.setRootElement(element);
  registerPlainText(editor);
  editor.registerTextContentListener(() => queueMicrotask(onChange));

  return {
    element,
    read: () => ({ text: editor.read(() => $getRoot().getTextContent()) }),
    write(text) {
      const fill = () => {
        const pieces = text.split(/(\n)/).filter(Boolean);
        const paragraph = $createParagraphNode();
        paragraph.append(...pieces.map((piece) => (piece === '\n' ? $createLineBreakNode() : $createTextNode(piece))));
        $getRoot().clear().append(paragraph);
        if (element.isConnected) paragraph.selectEnd();
      };
      editor.update(fill, { discrete: true });
    },
    destroy: () => editor.setRootElement(null),
  };
}
