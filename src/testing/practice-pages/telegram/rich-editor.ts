// Today's message box: an editor with a model of its own, which turns some signs into formatting as they are typed.
import { Extension, Editor as Tiptap } from '@tiptap/core';
import { Blockquote } from '@tiptap/extension-blockquote';
import { Bold } from '@tiptap/extension-bold';
import { Document } from '@tiptap/extension-document';
import { HardBreak } from '@tiptap/extension-hard-break';
import { Italic } from '@tiptap/extension-italic';
import { BulletList, ListItem } from '@tiptap/extension-list';
import { Paragraph } from '@tiptap/extension-paragraph';
import { Strike } from '@tiptap/extension-strike';
import { Text } from '@tiptap/extension-text';
import { Fragment, type Node, type Schema, Slice } from '@tiptap/pm/model';
import { Plugin, Selection } from '@tiptap/pm/state';
import type { Run } from '../model/chat';
import type { Editor, Written } from '../page/composer';
import { h } from '../page/elements';

const DivParagraph = Paragraph.extend({
  parseHTML: () => [{ tag: 'div' }, { tag: 'p' }],
  renderHTML: () => ['div', 0],
});

/** The document always ends with an empty paragraph, which the style sheet hides and the caret never enters. */
const HiddenEnd = Extension.create({
  addProseMirrorPlugins: () => [
    new Plugin({
      appendTransaction(_transactions, _before, { doc, tr, schema }) {
        const { lastChild, childCount, content } = doc;
        if (childCount < 2 || !lastChild?.isTextblock || lastChild.content.size > 0) {
          tr.insert(content.size, schema.node('paragraph'));
        }
        const end = Selection.findFrom(tr.doc.resolve(tr.doc.content.size - 2), -1, true);
        if (end && tr.selection.from > end.from) tr.setSelection(end);
        return tr.docChanged || tr.selectionSet ? tr : null;
      },
    }),
  ],
});

export function createRichEditor(isEditable: boolean, onChange: () => void): Editor {
  const element = h('.input-message-input');
  const editor: Tiptap = new Tiptap({
    element: { mount: element },
    editable: isEditable,
    injectCSS: false,
    extensions: [
      Document,
      DivParagraph,
      Text,
      HardBreak,
      Bold,
      Italic,
      Strike,
      BulletList,
      ListItem,
      Blockquote,
      HiddenEnd,
    ],
    editorProps: { clipboardTextParser: (text) => new Slice(linesOf(editor.schema, text), 0, 0) },
    onUpdate: onChange,
  });

  return {
    element,
    read: () => readDocument(editor.state.doc),
    write(text) {
      const { schema, state, view } = editor;
      const change = state.tr.replaceWith(
        0,
        state.doc.content.size,
        schema.node('paragraph', null, linesOf(schema, text)),
      );
      view.dispatch(change.setSelection(Selection.atEnd(change.doc)).setStoredMarks([]));
    },
    destroy: () => editor.destroy(),
  };
}

function linesOf(schema: Schema, text: string) {
  const pieces = text.split(/\r?(\n)/).filter(Boolean);
  return Fragment.from(pieces.map((piece) => (piece === '\n' ? schema.node('hardBreak') : schema.text(piece))));
}

function readDocument(doc: Node): Written {
  const runs: Run[] = [];
  let isFormatted = false;
  let paragraphs = 0;
  doc.nodesBetween(0, doc.content.size - 2, (node, position, parent) => {
    if (node.isBlock && !node.isTextblock) isFormatted = true;
    else if (node.isTextblock) {
      if (paragraphs++ > 0) runs.push({ text: '\n' });
      if (parent?.type.name === 'listItem') runs.push({ text: '• ' });
    } else {
      const isQuoted = doc.resolve(position).node(1).type.name === 'blockquote';
      const mark = (node.marks[0]?.type.name as Run['mark']) ?? (isQuoted && node.isText ? 'quote' : undefined);
      isFormatted ||= mark !== undefined;
      runs.push({ text: node.text ?? '\n', mark });
    }
  });
  return { text: runs.map(({ text }) => text).join(''), runs: isFormatted ? runs : undefined };
}
