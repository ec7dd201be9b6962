// How many dialogs and menus lie over the page. cursor-notice.ts tells the core of them.
import { createUiStore } from '../../state/store/ui-store';

const NONE = {
  /** They need the keyboard. */
  open: 0,
  /** They have the cursor, but no ear for the Escape key yet. */
  deaf: 0,
};

export const useLayers = createUiStore(NONE);

function count(kind: keyof typeof NONE): () => void {
  const add = (change: 1 | -1) => useLayers.setState((layers) => ({ [kind]: layers[kind] + change }));
  let isOver = false;
  add(1);
  return () => {
    if (!isOver) add(-1);
    isOver = true;
  };
}

/** For a dialog or menu that needs the keyboard; the answer tells that it has closed. */
export const noteLayer = () => count('open');

/** For a dialog that gets its cursor before it hears keys; the answer tells that it does. */
export const noteDeafLayer = () => count('deaf');
