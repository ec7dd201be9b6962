// The number that two people compare. It follows from both identity keys, and is the same on both sides.
import { createHash } from 'node:crypto';

type Party = { accountId: string; key: string };

/** Thirty digits for each party by itself, so that one who could choose both false keys gains nothing by it. */
function digitsOf({ accountId, key }: Party) {
  const digest = createHash('sha256').update(`hvchat safety\n${accountId} ${key}`).digest();
  return Array.from({ length: 6 }, (_, group) =>
    String(digest.readUIntBE(group * 5, 5) % 100_000).padStart(5, '0'),
  ).join('');
}

export const safetyDigits = (one: Party, other: Party) => [digitsOf(one), digitsOf(other)].sort().join('');
