// Keeps what was typed into a form of a dialog until it is saved or the user closes the form on purpose.
import { useEffect } from 'react';
import type { DialogKind } from './dialog-kinds';
import { isHalfFilled, setUnsaved, useDialogStore } from './dialog-store';

/** While `isUnsaved`, other dialogs open above the form instead of in its place. */
export function useUnsavedForm(kind: DialogKind, isUnsaved: boolean) {
  useEffect(() => {
    if (!isUnsaved) return;
    setUnsaved(kind, true);
    return () => setUnsaved(kind, false);
  }, [kind, isUnsaved]);
}

/** For the dialog around it: a press beside a half-filled form, or Escape, is a slip. Its buttons close it. */
export const keepHalfFilled = (kind: DialogKind) => (event: Event) => {
  if (isHalfFilled(useDialogStore.getState(), kind)) event.preventDefault();
};
