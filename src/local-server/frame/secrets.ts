// Tokens and codes. Only their digests are kept, so the database lets nobody in.
import { createHash, randomBytes, randomInt } from 'node:crypto';

/** 43 characters of base64url after the prefix. */
export const newSecret = (prefix = '') => prefix + randomBytes(32).toString('base64url');

export const digestOf = (secret: string) => createHash('sha256').update(secret).digest('base64url');

/** A code for a person to copy: two groups joined by a hyphen. */
export function newCode(alphabet: string, groupLength: number) {
  const group = () => Array.from({ length: groupLength }, () => alphabet[randomInt(alphabet.length)]).join('');
  return `${group()}-${group()}`;
}

export const bearerOf = (authorization: string | undefined) => /^Bearer (\S+)$/i.exec(authorization ?? '')?.[1] ?? null;
