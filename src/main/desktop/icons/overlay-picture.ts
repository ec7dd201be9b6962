// Checks the picture that the main window's page draws for the taskbar button.
const PNG_PREFIX = 'data:image/png;base64,';
const MAX_OVERLAY_BYTES = 64 * 1024;
const MAX_BASE64_CHARS = Math.ceil((MAX_OVERLAY_BYTES * 4) / 3) + 4;
const BASE64 = /^[A-Za-z0-9+/]+={0,2}$/;
const PNG_SIGNATURE = Buffer.from([137, 80, 78, 71, 13, 10, 26, 10]);

/** The bytes of the PNG, or null. */
export function decodeOverlayPng(dataUrl: string): Uint8Array | null {
  if (!dataUrl.startsWith(PNG_PREFIX)) return null;
  const text = dataUrl.slice(PNG_PREFIX.length);
  if (text.length > MAX_BASE64_CHARS || !BASE64.test(text)) return null;
  const bytes = Buffer.from(text, 'base64');
  const isPng = bytes.subarray(0, PNG_SIGNATURE.length).equals(PNG_SIGNATURE);
  return isPng && bytes.length <= MAX_OVERLAY_BYTES ? bytes : null;
}
