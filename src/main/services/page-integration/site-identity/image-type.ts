// Recognises a picture by its first bytes: servers often name the wrong type.

/** As in "image/png". */
export type ImageType = 'png' | 'x-icon' | 'webp' | 'jpeg' | 'gif' | 'svg+xml';

/** In hexadecimal digits. */
const SIGNATURES: ReadonlyArray<[ImageType, RegExp]> = [
  ['png', /^89504e470d0a1a0a/],
  ['x-icon', /^00000100(?!0000)/],
  ['webp', /^52494646.{8}57454250/],
  ['jpeg', /^ffd8ff/],
  ['gif', /^474946383[79]61/],
];
const BEFORE_SVG = /^(?:\s+|<\?.*?\?>|<!--.*?-->|<!doctype[^>]*>)/is;
const MAX_PARTS_BEFORE_SVG = 40;

export function sniffImage(bytes: Uint8Array): ImageType | null {
  const start = Buffer.from(bytes.subarray(0, 16)).toString('hex');
  const found = SIGNATURES.find(([, signature]) => signature.test(start));
  return found?.[0] ?? (looksLikeSafeSvg(new TextDecoder().decode(bytes)) ? 'svg+xml' : null);
}

/** A drawing and nothing else: one with scripts must not be kept, wherever it may be shown one day. */
function looksLikeSafeSvg(text: string): boolean {
  let rest = text;
  for (let parts = 0; parts < MAX_PARTS_BEFORE_SVG && BEFORE_SVG.test(rest); parts++)
    rest = rest.replace(BEFORE_SVG, '');
  return /^<svg[\s>/]/i.test(rest) && !/<(?:script|foreignObject)\b|\son[a-z]+\s*=|javascript:/i.test(rest);
}
