// What the person types for a dialog while its code still loads. Such keys wait at the display, but not for ever.
import { useEffect, useRef, useState } from 'react';
import type { DialogKind } from '../logic/dialogs/dialog-kinds';
import { useIsDialogOpen } from '../logic/dialogs/dialog-store';

/** Answers what the dialog calls when something in it gets the focus: the first such field gets the letters. */
export function useEarlyLetters(kind: DialogKind): () => void {
  const [isOver, setIsOver] = useState(false);
  const isAwaited = useIsDialogOpen(kind) && !isOver;
  const typed = useRef('');

  useEffect(() => {
    if (!isAwaited) return;
    const keep = (event: KeyboardEvent) => {
      const { key, ctrlKey, altKey, metaKey, target } = event;
      // Another dialog may lie there, and has letters of its own.
      if (ctrlKey || altKey || metaKey || (target instanceof Element && target.closest('[role$=dialog]'))) return;
      if (key === 'Backspace') typed.current = typed.current.slice(0, -1);
      else if (key.length === 1) typed.current += key;
      else return;
      event.preventDefault();
    };
    /** Who clicks elsewhere meanwhile, also into a service, goes on writing there. */
    const leave = () => setIsOver(true);
    window.addEventListener('keydown', keep, true);
    window.addEventListener('pointerdown', leave);
    window.addEventListener('blur', leave);
    return () => {
      window.removeEventListener('keydown', keep, true);
      window.removeEventListener('pointerdown', leave);
      window.removeEventListener('blur', leave);
      typed.current = '';
    };
  }, [isAwaited]);

  return () => {
    if (!isAwaited) return;
    setIsOver(true);
    const text = typed.current;
    typed.current = '';
    // The kit selects what is in the field once it has the focus.
    if (text) queueMicrotask(() => document.execCommand('insertText', false, text));
  };
}
