// An id that sorts by the time at which it was made (RFC 9562, version 7).
import { randomUUID } from 'node:crypto';

export function uuidv7(nowMs: number): string {
  const time = Math.max(0, Math.floor(nowMs)).toString(16).padStart(12, '0').slice(-12);
  // A random id brings the variant and the random bits; only its version differs.
  return `${time.slice(0, 8)}-${time.slice(8)}-7${randomUUID().slice(15)}`;
}
