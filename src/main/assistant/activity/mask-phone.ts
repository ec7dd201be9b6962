// Hides the middle of phone numbers: enough is left to know a chat again, too little to call it.

const MASK = '••••';
const TWO_DIGIT_COUNTRY = /^(?:2[07]|3[0-469]|4[013-9]|5[1-8]|6[0-6]|8[1246]|9[0-58])/;
const PHONE_LIKE_RUN = /\+?\d[\d ().-]{5,}\d/g;
/** Digits of any script, with whatever may stand between them: special spaces and hyphens, and marks that show nothing. */
const WRITTEN_NUMBER = /[+＋]?\p{Nd}[\p{Nd}\p{Zs}\p{Pd}\p{Cf}−(). ]*\p{Nd}/gu;

/** Decimal digits stand in a row of ten, in every script. */
function toDigit(character: string): string {
  let value = 0;
  while (value < 9 && /\p{Nd}/u.test(String.fromCodePoint(character.codePointAt(0)! - value - 1))) value++;
  return String(value);
}

const plainNumber = (number: string) =>
  number
    .normalize('NFKC')
    .replace(/\p{Cf}/gu, '')
    .replace(/\p{Zs}/gu, ' ')
    .replace(/[\p{Pd}−]/gu, '-')
    .replace(/\p{Nd}/gu, (digit) => (/\d/.test(digit) ? digit : toDigit(digit)));
const withPlainNumbers = (text: string) => text.replace(WRITTEN_NUMBER, plainNumber);

const digitsOf = (text: string) => text.replace(/\D/g, '');

const maskNational = (digits: string) =>
  digits.length >= 7 ? `${digits.slice(0, 3)}-${MASK}-${digits.slice(-3)}` : `${MASK}${digits.slice(-2)}`;

/** Null when the text is not a phone number as a whole. It must know every separator that a recipient may have. */
export function maskPhone(text: string): string | null {
  const number = withPlainNumbers(text).trim();
  if (!/^\+?[\d ()./-]+$/.test(number)) return null;
  const hasPlus = number.startsWith('+');
  const hasZeros = !hasPlus && digitsOf(number).startsWith('00');
  const digits = digitsOf(number).slice(hasZeros ? 2 : 0);
  if (digits.length < 5 || digits.length > 15) return null;

  const hasCountry = hasPlus || hasZeros || (!digits.startsWith('0') && digits.length >= 10);
  if (!hasCountry) return maskNational(digits);
  const countryLength = /^[17]/.test(digits) ? 1 : TWO_DIGIT_COUNTRY.test(digits) ? 2 : 3;
  return `+${digits.slice(0, countryLength)} ${maskNational(digits.slice(countryLength))}`;
}

/** A run too long for one number may be two of them, so it is masked too. */
export const maskPhonesInText = (text: string) =>
  withPlainNumbers(text).replace(PHONE_LIKE_RUN, (run) => {
    const digits = digitsOf(run);
    return digits.length < 7 ? run : (maskPhone(run) ?? maskNational(digits));
  });
