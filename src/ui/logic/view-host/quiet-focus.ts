// Gives the focus to an element without scrolling to it and without opening its tooltip.
let quietElement: Element | null = null;

export function focusQuietly(element: HTMLElement) {
  quietElement = element;
  try {
    element.focus({ preventScroll: true });
  } finally {
    quietElement = null;
  }
}

/** True during `focusQuietly` for the element that gets the focus and for those around it. */
export const isFocusedQuietly = (element: Element): boolean => quietElement !== null && element.contains(quietElement);
