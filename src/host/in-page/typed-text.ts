// Whether text still stands in a field into which somebody has typed: it would be gone with the page.
import { hasText, isEditable } from './fields';
import type { Listen } from './lasting-listeners';

export function followTypedText(listen: Listen) {
  const fields = new Set<HTMLElement>();
  const forgetRemoved = () => {
    for (const field of fields) if (!field.isConnected) fields.delete(field);
  };
  const note = (event: Event) => {
    const field = event.composedPath().findLast(isEditable); // all of a formatted text, not one word in it
    if (!event.isTrusted || !field || fields.has(field)) return;
    forgetRemoved();
    fields.add(field);
  };
  listen('input', note, { capture: true, passive: true });
  return () => {
    forgetRemoved();
    return [...fields].some(hasText);
  };
}
