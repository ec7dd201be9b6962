// Which of two versions of the application is the newer one.
export type VersionOrder = -1 | 0 | 1;

const VERSION = /^(\d{1,9})\.(\d{1,9})\.(\d{1,9})(?:-([0-9A-Za-z.-]+))?$/;

/** -1 when `a` is older, 1 when it is newer. A text that is no version counts as 0.0.0. */
export function compareAppVersions(a: string, b: string): VersionOrder {
  const left = parseVersion(a);
  const right = parseVersion(b);
  for (const [index, number] of left.numbers.entries()) {
    const order = compare(number, right.numbers[index]!);
    if (order !== 0) return order;
  }
  return compareTags(left.tag, right.tag);
}

function parseVersion(text: string): { numbers: number[]; tag: string | null } {
  const match = VERSION.exec(text.trim());
  if (!match) return { numbers: [0, 0, 0], tag: null };
  return { numbers: match.slice(1, 4).map(Number), tag: match[4] ?? null };
}

const compare = <T extends number | string>(a: T, b: T): VersionOrder => (a < b ? -1 : a > b ? 1 : 0);

/** A release is newer than its own betas, and beta.10 is newer than beta.9. */
function compareTags(a: string | null, b: string | null): VersionOrder {
  if (a === null || b === null) return a === b ? 0 : a === null ? 1 : -1;
  const left = a.split('.');
  const right = b.split('.');
  for (let index = 0; index < Math.min(left.length, right.length); index++) {
    const order = compareIdentifiers(left[index]!, right[index]!);
    if (order !== 0) return order;
  }
  return compare(left.length, right.length);
}

/** Numbers come before words, as in semantic versioning. */
function compareIdentifiers(a: string, b: string): VersionOrder {
  const isNumber = (identifier: string) => /^\d+$/.test(identifier);
  if (isNumber(a) && isNumber(b)) return compare(Number(a), Number(b));
  if (isNumber(a) !== isNumber(b)) return isNumber(a) ? -1 : 1;
  return compare(a, b);
}
