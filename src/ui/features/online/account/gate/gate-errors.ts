// What the sign-in card makes of the reason why the last sign-in failed or ended.
export const GATE_ERROR_CODES = [
  'offline',
  'access_denied',
  'expired',
  'invalid_grant',
  'secure_storage',
  'rate_limited',
  'server',
  'not_implemented',
  'unknown',
  'storage_failed',
  'account_deleted',
] as const;
export type GateErrorCode = (typeof GATE_ERROR_CODES)[number];

/** A code of a newer server counts as no error. */
export const parseGateError = (code: string | undefined) => GATE_ERROR_CODES.find((known) => known === code) ?? null;

/** The account may never come back to this computer, so its data can be removed from here. */
export const isSignInGoneError = (code: GateErrorCode | null) => code === 'invalid_grant' || code === 'account_deleted';

const needsNewCode = (code: GateErrorCode) => code === 'expired' || code === 'access_denied';

export const decideErrorTone = (code: GateErrorCode) =>
  needsNewCode(code) || code === 'secure_storage' ? 'warning' : 'danger';

export function decideSignInLabel(code: GateErrorCode | null) {
  if (code === null || code === 'account_deleted') return 'gate.signIn';
  return needsNewCode(code) ? 'gate.startAgain' : 'gate.retry';
}
