// Puts a text on the clipboard. The modern interface refuses while the focus is in a view, the old command does not.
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
