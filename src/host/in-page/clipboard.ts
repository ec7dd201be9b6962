// Puts texts and pictures on the clipboard.

/** After a click from one view into another the document's `activeElement` is still the first. */
function keepFocus(): () => void {
  const focusedBefore = document.querySelector('[data-had-keyboard]') ?? document.activeElement;
  return () => {
    if (focusedBefore instanceof HTMLElement) focusedBefore.focus({ preventScroll: true });
  };
}

/** The modern interface refuses while the focus is in a view, the old command does not. */
export function copyText(text: string): boolean {
  const returnFocus = keepFocus();
  const field = document.createElement('textarea');
  field.value = text;
  field.style.cssText = 'position:fixed;top:0;left:0;width:1px;height:1px;opacity:0';
  document.body.append(field);
  field.select();
  const isCopied = document.execCommand('copy');
  field.remove();
  returnFocus();
  return isCopied;
}

/** A PNG in base64. Only a page that has the focus may write pictures, so the shell page takes it for a moment. */
export async function copyPicture(png: string): Promise<void> {
  const returnFocus = keepFocus();
  if (document.activeElement instanceof HTMLElement) document.activeElement.blur();
  focus();
  const bytes = Uint8Array.from(atob(png), (character) => character.charCodeAt(0));
  const item = new ClipboardItem({ 'image/png': new Blob([bytes], { type: 'image/png' }) });
  await navigator.clipboard.write([item]).finally(returnFocus);
}
