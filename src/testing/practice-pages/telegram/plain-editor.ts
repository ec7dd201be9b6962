// The older layout's message box: a bare editable element, with a hidden copy that measures its height.
import type { Editor } from '../page/composer';
import { h } from '../page/elements';

export function createPlainEditor(box: HTMLElement, onChange: () => void): Editor {
  const element = h('.input-message-input', { contenteditable: 'true', input: changed, paste });
  const copy = h('.input-message-input.input-field-input-fake', { contenteditable: 'true' });
  box.append(copy);

  function changed() {
    copy.textContent = textOf(element);
    onChange();
  }

  function paste(event: ClipboardEvent) {
    event.preventDefault();
    const range = getSelection()?.getRangeAt(0);
    range?.deleteContents();
    range?.insertNode(new Text(event.clipboardData?.getData('text/plain')));
    range?.collapse(false);
    changed();
  }

  return {
    element,
    // A last line break only holds the empty last line open.
    read: () => ({ text: textOf(element).replace(/\n$/, '') }),
    write(text) {
      element.textContent = text;
      changed();
    },
    destroy() {},
  };
}

function textOf(node: Node): string {
  if (node instanceof Text) return node.data;
  if (node.nodeName === 'BR') return '\n';
  const lines = [...node.childNodes].map((child, index) =>
    child.nodeName === 'DIV' ? `${index > 0 ? '\n' : ''}${textOf(child).replace(/\n$/, '')}` : textOf(child),
  );
  return lines.join('');
}
