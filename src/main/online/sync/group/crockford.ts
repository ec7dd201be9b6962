// Base32 in Crockford's alphabet, which lacks the letters that people mistake for digits.
export const CROCKFORD_ALPHABET = '0123456789ABCDEFGHJKMNPQRSTVWXYZ';

const bitsOf = (values: Iterable<number>, width: number) =>
  [...values].map((value) => value.toString(2).padStart(width, '0')).join('');

export const crockfordEncode = (bytes: Uint8Array): string =>
  (bitsOf(bytes, 8).match(/.{1,5}/g) ?? [])
    .map((bits) => CROCKFORD_ALPHABET[Number.parseInt(bits.padEnd(5, '0'), 2)])
    .join('');

/** Null when a character is not of the alphabet. Bits that fill no byte are dropped. */
export function crockfordDecode(text: string): Buffer | null {
  const values = [...text].map((character) => CROCKFORD_ALPHABET.indexOf(character));
  if (values.includes(-1)) return null;
  return Buffer.from((bitsOf(values, 5).match(/.{8}/g) ?? []).map((bits) => Number.parseInt(bits, 2)));
}
