// The file that says which account the data on this computer belongs to. It names nobody: a digest and a masked address.
import { createHash } from 'node:crypto';
import { readFileSync, renameSync, rmSync } from 'node:fs';
import { join } from 'node:path';
import * as v from 'valibot';
import { attempt } from '../../../shared/base/attempt';
import { DateTimeSchema } from '../../../shared/base/date-time';
import { matching } from '../../../shared/base/schema-rules';
import { maskEmailHint, OWNER_DIGEST_DOMAIN } from '../../../shared/online/account-contract';
import { writeAtomic } from '../../base/storage/atomic-write';

export type Owner = { owner: string; hint: string };
export type OwnerFile = ReturnType<typeof createOwnerFile>;
type Read = { status: 'missing' | 'unreadable' | 'corrupt' } | ({ status: 'ok' } & Owner);

/**
 * 1 to 320 code points, none of them a control character. Writing and reading share this rule.
 */
const HINT_PATTERN = /^\P{Cc}{1,320}$/u;
/**
 * An unknown or missing field fails the whole file. A SHA-256 digest has 256 bits, which at 6 bits
 * a character makes 43 characters of unpadded base64url.
 */
const OwnerFileSchema = v.strictObject({
  v: v.literal(1),
  owner: matching(/^[\w-]{43}$/),
  hint: matching(HINT_PATTERN),
  setAt: DateTimeSchema,
});

/**
 * Changing the domain, the newline or the encoding would make every stored owner look like another
 * account.
 */
export const ownerDigest = (accountId: string) =>
  createHash('sha256').update(`${OWNER_DIGEST_DOMAIN}\n${accountId}`).digest('base64url');

/**
 * A mask that breaks the pattern gives way to the one for no address; otherwise the file just
 * written would read as corrupt.
 */
export function ownerOf({ id, email }: { id: string; email: string }): Owner {
  const hint = maskEmailHint(email);
  return { owner: ownerDigest(id), hint: HINT_PATTERN.test(hint) ? hint : maskEmailHint(null) };
}

export function createOwnerFile(userData: string, now: () => number) {
  const path = join(userData, 'owner.json');

  return Object.freeze({
    path,
    read(): Read {
      let text: string;
      try {
        text = readFileSync(path, 'utf8');
      } catch (error) {
        // The gate adopts on a missing file but leaves an unreadable one alone, so only ENOENT
        // counts as missing.
        return { status: (error as NodeJS.ErrnoException).code === 'ENOENT' ? 'missing' : 'unreadable' };
      }
      return attempt(
        (): Read => ({ status: 'ok', ...v.parse(OwnerFileSchema, JSON.parse(text)) }),
        (): Read => ({ status: 'corrupt' }),
      );
    },
    write: ({ owner, hint }: Owner) =>
      writeAtomic(path, `${JSON.stringify({ v: 1, owner, hint, setAt: new Date(now()).toISOString() })}\n`),
    // A failed rename is swallowed, as the gate goes on to write a new file at this path.
    quarantine: () =>
      attempt(
        () => renameSync(path, `${path}.corrupt-${now()}`),
        () => {},
      ),
    // `force` ignores a file that is already gone; other failures still throw.
    remove: () => rmSync(path, { force: true }),
  });
}
