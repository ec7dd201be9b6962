// Puts text on the clipboard; answers whether it is there.
export async function copyToClipboard(text: string): Promise<boolean> {
  try {
    await navigator.clipboard.writeText(text);
    return true;
  } catch {
    return copyThroughField(text); // refused while another page of the window has the focus
  }
}

function copyThroughField(text: string): boolean {
  const focused = document.activeElement;
  const field = document.createElement('textarea');
  field.value = text;
  field.setAttribute('aria-hidden', 'true');
  field.style.cssText = 'position:fixed;top:0;left:0;opacity:0;pointer-events:none';
  // An open dialog pulls the focus back from anything outside it, and nothing would be selected.
  const dialogs = document.querySelectorAll('[role="dialog"], [role="alertdialog"]');
  const home = focused?.closest('[role="dialog"], [role="alertdialog"]') ?? [...dialogs].at(-1) ?? document.body;
  home.append(field);
  try {
    field.focus({ preventScroll: true });
    field.select();
    return document.activeElement === field && document.execCommand('copy');
  } catch {
    return false;
  } finally {
    field.remove();
    if (focused instanceof HTMLElement) focused.focus({ preventScroll: true });
  }
}
