// Whether somebody names an account or a device after the product or an official role.
export const RESERVED_LABEL_WORDS = [
  'halvana',
  'halvanna',
  'hvchat',
  'torvelin',
  'admin',
  'support',
  'dukungan',
  'bantuan',
  'helpdesk',
  'resmi',
  'official',
  'verifikasi',
  'verification',
  'verify',
  'keamanan',
  'security',
  'moderator',
];

const DIGITS_AS_LETTERS: Readonly<Record<string, string>> = { 0: 'o', 1: 'l', 3: 'e', 4: 'a', 5: 's', 7: 't' };

export function isReservedLabel(label: string): boolean {
  const folded = label
    .normalize('NFKC')
    .toLowerCase()
    .replace(/[013457]/g, (digit) => DIGITS_AS_LETTERS[digit]!)
    .replace(/[^a-z]/g, '');
  return RESERVED_LABEL_WORDS.some((word) => folded.includes(word));
}
