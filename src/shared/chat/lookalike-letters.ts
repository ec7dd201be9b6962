// Letters of other scripts that look like a plain letter or digit, by their code points.

/** Hardly to be told apart from the letter. */
const STRONG = {
  A: '0410 0391 13AA',
  a: '0430 03B1 0251',
  B: '0412 0392 13F4',
  C: '0421 03F9 13DF',
  c: '0441 03F2',
  D: '13A0',
  d: '0501',
  E: '0415 0395 13AC',
  e: '0435',
  Ë: '0401',
  ë: '0451',
  G: '13C0',
  g: '0261 0581',
  H: '041D 0397 13BB',
  h: '04BB 0570',
  I: '0406 0399 04C0 01C0',
  Ï: '0407',
  i: '0456 0269 13A5',
  ï: '0457',
  J: '0408 037F 13AB',
  j: '0458 03F3 0237',
  K: '041A 039A 13E6',
  k: '043A',
  L: '13DE 053C',
  l: '04CF',
  M: '041C 039C 13B7',
  N: '039D',
  n: '0578',
  O: '041E 039F 0555',
  o: '043E 03BF 0585',
  P: '0420 03A1 13E2',
  p: '0440 03C1',
  Q: '051A',
  q: '051B 0566',
  R: '13D2',
  S: '0405 13DA 054F',
  s: '0455',
  T: '0422 03A4 13A2',
  U: '054D',
  u: '057D 03C5',
  V: '13D9',
  v: '03BD 0475',
  W: '051C 13B3',
  w: '051D 0461',
  X: '0425 03A7',
  x: '0445 03C7',
  Y: '0423 03A5 04AE',
  y: '0443 03B3 04AF',
  Z: '0396 13C3',
};

/** Alike, but smaller or of another weight: they deceive only among Latin letters. */
const WEAK = {
  3: '0417 0437',
  6: '0431',
  A: '1D00',
  B: '0299 0432 03B2',
  C: '1D04',
  D: '1D05',
  E: '1D07',
  F: 'A730',
  G: '0262',
  H: '029C 043D',
  I: '026A',
  J: '1D0A',
  K: '1D0B 03BA',
  L: '029F',
  M: '1D0D 043C',
  N: '0274',
  n: '03B7',
  O: '1D0F',
  P: '1D18',
  R: '0280',
  r: '0433',
  S: 'A731',
  T: '1D1B 0442 03C4',
  U: '1D1C',
  V: '1D20',
  W: '1D21',
  w: '03C9',
  Y: '028F',
  Z: '1D22',
};

const codePoints = (list: string) => list.split(' ').map((hex) => Number.parseInt(hex, 16));

export const STRONG_SET: ReadonlySet<number> = new Set(Object.values(STRONG).flatMap(codePoints));

/** From the code point to the letter or digit that it imitates. */
export const LOOKALIKE = invert(STRONG, WEAK);

function invert(...tables: Array<Record<string, string>>): ReadonlyMap<number, string> {
  const entries = tables.flatMap((table) => Object.entries(table));
  return new Map(entries.flatMap(([letter, list]) => codePoints(list).map((point) => [point, letter] as const)));
}
