// The lettering of the application's own page, for the menus and boxes above it. The shell page can fetch no files.
import address from '@fontsource-variable/inter/files/inter-latin-wght-normal.woff2?inline';

let isAdded = false;

export function addLayerFont() {
  if (isAdded) return;
  isAdded = true;
  const bytes = Uint8Array.from(atob(address.slice(address.indexOf(',') + 1)), (letter) => letter.charCodeAt(0));
  document.fonts.add(new FontFace('Inter Variable', bytes, { weight: '100 900' }));
}
