// The fields in which a person can write.
const TEXT_INPUTS = /^(?:text|search|url|tel|email|password|number)$/;

/**
 * An input with a missing or unknown type reports "text" and passes. Other elements count also
 * when an ancestor makes them editable.
 */
export function isEditable(element: EventTarget): element is HTMLElement {
  if (element instanceof HTMLInputElement) return TEXT_INPUTS.test(element.type) && !element.readOnly;
  if (element instanceof HTMLTextAreaElement) return !element.readOnly;
  return element instanceof HTMLElement && element.isContentEditable;
}

export const isTextField = (field: HTMLElement | undefined): field is HTMLInputElement | HTMLTextAreaElement =>
  field instanceof HTMLInputElement || field instanceof HTMLTextAreaElement;
/**
 * Spaces alone count as text; no field at all counts as none.
 */
export const hasText = (field: HTMLElement | undefined) =>
  Boolean(isTextField(field) ? field.value : field?.textContent);
