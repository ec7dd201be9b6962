// What a refusal of the account API means for the chat.
import { isRecord } from '../../../../shared/base/identifiers';
import { DETAIL_PATTERN, type HvChatFailure } from '../../../../shared/chat/chat-result';
import { parseErrorEnvelope } from '../../../online/account/api/wire-formats';

/** Where the server checks a name, a refused argument is a refused name. */
export type ApiRoute = 'username' | 'display_name' | 'other';
export type RefusedAnswer = { readonly status: number; readonly json: unknown; readonly retryAfterMs: number | null };

/**
 * One day, so that an excessive wait from the server cannot block the chat for longer.
 */
const RETRY_AFTER_MAX_MS = 24 * 60 * 60_000;

const failed = (error: string, more: Partial<HvChatFailure> = {}): HvChatFailure => ({ ok: false, error, ...more });
/**
 * Leaves the field out when the server sent no string, instead of setting it to undefined.
 */
const given = (name: 'until' | 'since', value: unknown) => (typeof value === 'string' ? { [name]: value } : {});
/**
 * The server's code becomes a detail only if it fits the pattern; otherwise the failure carries
 * none.
 */
const named = (code: string | null) => (code !== null && DETAIL_PATTERN.test(code) ? { detail: code } : {});

/** Null for an answer that the API does not give. */
export function parseApiFailure({ status, json, retryAfterMs }: RefusedAnswer, route: ApiRoute): HvChatFailure | null {
  const { code, details } = parseErrorEnvelope(json);
  // 1500.6 becomes 1501, and 90,000,000 is cut to 86,400,000. A null means that the server named
  // no wait, and the field is left out.
  const wait = retryAfterMs === null ? {} : { retryAfterMs: Math.min(Math.round(retryAfterMs), RETRY_AFTER_MAX_MS) };
  if (status === 403) return forbidden(code, details);
  if (status === 404) return failed('not_found');
  if (status === 409) return conflict(code, details);
  if (status === 400 || status === 422) return invalid(code, details, route);
  if (status === 429) return failed('rate_limited', wait);
  // Must stand before the next line, which would take this 503 for a lost connection.
  if (status === 503 && code === 'email_required') return failed('email_required');
  // From 502 up the server counts as out of reach. A 500, a 501 or any status not handled above
  // gives null.
  return status >= 502 ? failed('not_connected', wait) : null;
}

type Details = Record<string, unknown> | null;

/**
 * The reason 'primary' survives as the detail, which the token desk reads to tell betaDenied which
 * kind of refusal it was. Codes without a case of their own stay forbidden, with the code as
 * detail where it fits.
 */
function forbidden(code: string | null, details: Details): HvChatFailure {
  if (code === 'account_suspended') return failed('suspended', { detail: code });
  if (code === 'chat_beta_required') {
    return failed('beta_required', details?.['reason'] === 'primary' ? { detail: 'primary' } : {});
  }
  return code === 'username_rename_web_only' ? failed('username_web_only') : failed('forbidden', named(code));
}

function conflict(code: string | null, details: Details): HvChatFailure | null {
  switch (code) {
    case 'quota_closed':
    case 'username_unavailable':
      // These two codes already have the names that the chat uses, so they pass through as they
      // are.
      return failed(code);
    case 'chat_beta_revoked':
      return failed('beta_revoked');
    case 'username_change_too_soon':
      return failed('username_too_soon', given('until', details?.['until']));
    case 'chat_display_name_required':
      return failed('display_name_required');
    case 'chat_reset_not_ready': {
      const state = details?.['status'];
      // Takes a lower-case letter followed by up to 31 letters or underscores: 'cooling_down' is
      // kept, while 'Too late', an empty string or a number becomes 'none'. The detail is thus
      // always set for this error.
      const detail = typeof state === 'string' && /^[a-z][a-z_]{0,31}$/.test(state) ? state : 'none';
      return failed('reset_not_ready', { detail, ...given('until', details?.['until']) });
    }
    case 'chat_reset_already_issued':
      return failed('reset_already_issued', given('since', details?.['since']));
    default:
      // Not reached by a code listed above; other conflicts give null, which parseApiFailure
      // passes on.
      return null;
  }
}

function invalid(code: string | null, details: Details, route: ApiRoute): HvChatFailure {
  // Checked before the route, as a refused reset code means the same wherever it was sent.
  if (code === 'invalid_code') return failed('reset_code_invalid');
  if (route === 'username') return failed('username_invalid');
  if (route === 'other') return failed('invalid_argument', named(code));
  // Only the display_name route gets this far. The details may be null or of another shape, so the
  // list and each entry are tested before use.
  const fields = details?.['fields'];
  const isReserved =
    Array.isArray(fields) && fields.some((field) => isRecord(field) && field['code'] === 'reserved_name');
  // One reserved field among several is enough for the detail; otherwise the name is reported as
  // invalid without a reason.
  return failed('display_name_invalid', isReserved ? { detail: 'reserved_name' } : {});
}
