// Makes the id of a new service: its type, so that folders and logs can be read, and six random digits.
import { randomBytes } from 'node:crypto';

const MAX_STEM_CHARS = 40;

/** Takes any type, also one from another computer whose catalog knows more. */
export function newInstanceId(type: string): string {
  const stem = type
    .toLowerCase()
    .replace(/[^a-z0-9-]+/g, '-')
    .replace(/^-+/, '')
    .slice(0, MAX_STEM_CHARS)
    .replace(/-+$/, '');
  const named = stem === '' ? 'layanan' : stem.length === 1 ? `${stem}-svc` : stem;
  return `${named}-${randomBytes(3).toString('hex')}`;
}
