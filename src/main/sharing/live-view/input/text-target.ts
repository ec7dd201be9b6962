// Whether a page has a place for typed text. The browser would else put it into the field that was used last, also when
// the viewer has clicked a button since.

/** Answers true only where it is sure: some editors keep the focus elsewhere. */
export const TAKES_NO_TEXT_SCRIPT = `(() => {
  let element = document.activeElement;
  while (element?.shadowRoot?.activeElement) element = element.shadowRoot.activeElement;
  if (!element || element.isContentEditable) return false;
  const isPicker = element.selectionStart === null && !/^(email|number)$/.test(element.type);
  return isPicker || element.matches('a, button, select, summary');
})()`;
