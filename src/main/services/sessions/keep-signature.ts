// Marks the cookies that this application has made last: their expiry ends in a fraction of a second that no site
// chooses. The browser keeps the fraction, so the mark needs no list of its own.
export const KEEP_SIGNED_IN_DAYS = 14;

const KEEP_SIGNATURE_US = 271_828;
const TOLERANCE_US = 2; // what floating-point seconds lose
const SECONDS_PER_DAY = 86_400;

/** The expiry, in seconds, of a cookie that is kept from now on. */
export const keepExpiry = (nowMs: number) =>
  Math.floor(nowMs / 1_000) + KEEP_SIGNED_IN_DAYS * SECONDS_PER_DAY + KEEP_SIGNATURE_US / 1_000_000;

export function hasKeepSignature(expirationDate: number | undefined): boolean {
  if (expirationDate === undefined || !Number.isFinite(expirationDate) || expirationDate <= 0) return false;
  return Math.abs((expirationDate % 1) * 1_000_000 - KEEP_SIGNATURE_US) < TOLERANCE_US;
}
