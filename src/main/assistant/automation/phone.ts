// Reads a phone number as people write it.
import { AutomationError } from './errors';

export const DEFAULT_COUNTRY_CODE = '62';

/** The digits with their country code, or null. */
export function tryNormalizePhone(value: unknown): string | null {
  if (typeof value !== 'string') return null;
  const digits = value
    .replace(/[\s\-.()/]/g, '')
    .replace(/^(?:\+|00|0)/, (prefix) => (prefix === '0' ? DEFAULT_COUNTRY_CODE : ''));
  return /^[1-9]\d{7,14}$/.test(digits) ? digits : null;
}

export function normalizePhone(value: unknown): string {
  const digits = tryNormalizePhone(value);
  if (digits !== null) return digits;
  throw new AutomationError('invalid_payload', 'phoneInvalid');
}
