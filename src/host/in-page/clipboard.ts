// Puts texts and pictures on the clipboard.

/** The modern interface refuses while the focus is in a view, the old command does not. */
export function copyText(text: string): boolean {
  const focusedBefore = document.activeElement;
  const field = document.createElement('textarea');
  field.value = text;
  field.style.cssText = 'position:fixed;top:0;left:0;width:1px;height:1px;opacity:0';
  document.body.append(field);
  field.select();
  const isCopied = document.execCommand('copy');
  field.remove();
  if (focusedBefore instanceof HTMLElement) focusedBefore.focus({ preventScroll: true });
  return isCopied;
}

/** A PNG in base64. Only a page that has the focus may write pictures, so the shell page takes it for a moment. */
export async function copyPicture(png: string): Promise<void> {
  const focusedBefore = document.activeElement;
  if (focusedBefore instanceof HTMLElement) focusedBefore.blur();
  focus();
  const bytes = Uint8Array.from(atob(png), (character) => character.charCodeAt(0));
  const item = new ClipboardItem({ 'image/png': new Blob([bytes], { type: 'image/png' }) });
  await navigator.clipboard.write([item]).finally(() => {
    if (focusedBefore instanceof HTMLElement) focusedBefore.focus({ preventScroll: true });
  });
}
