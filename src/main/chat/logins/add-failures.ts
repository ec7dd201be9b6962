// Why an account could not be added, by what the server answered.
import type { HvChatAddFailure } from '../../../shared/chat/hvchat-state';
import type { ApiFailure } from '../../online/account/api-result';
import { nextAfterFailure, type PollStep } from '../../online/account/sign-in/poll-step';

const NO_ACCESS = ['account_suspended', 'chat_beta_required'];
const hasNoAccess = ({ status, code }: ApiFailure & { kind: 'http' }) =>
  status === 403 && code !== null && NO_ACCESS.includes(code);
/**
 * The server's reasons for a 409 that have their own failure here; pollFailure() turns other
 * reasons into "server".
 */
const ON_DEVICE = { primary: 'is_primary', other_login: 'other_login' } as const;

export function startFailure(failure: ApiFailure): HvChatAddFailure {
  if (failure.kind === 'network') return 'offline';
  if (failure.kind !== 'http') return 'server';
  // The start is asked for with the token of the application's own account, so a refusal here
  // concerns that one. In pollFailure() the same refusal reads "no_access".
  if (hasNoAccess(failure)) return 'no_primary';
  if (failure.status === 409 && failure.code === 'chat_accounts_limit') return 'limit';
  return failure.status === 404 ? 'server_outdated' : failure.status === 429 ? 'rate_limited' : 'server';
}

/** Null: the general rules of polling decide. */
function pollFailure(failure: ApiFailure): HvChatAddFailure | null {
  // Network trouble and unreadable answers are left to the general rules, which may go on polling.
  if (failure.kind !== 'http') return null;
  if (hasNoAccess(failure)) return 'no_access';
  if (failure.status !== 409) return null;
  if (failure.code === 'account_already_on_device') {
    return ON_DEVICE[failure.details?.['reason'] as keyof typeof ON_DEVICE] ?? 'server';
  }
  return failure.code === 'no_primary_on_device'
    ? 'no_primary'
    : failure.code === 'chat_accounts_limit'
      ? 'limit'
      : null;
}

export function pollStep(failure: ApiFailure, intervalMs: number): PollStep<HvChatAddFailure> {
  // The refusals known here come first and end the polling, whatever the general rules would make
  // of their status.
  const fail = pollFailure(failure);
  if (fail) return { fail };
  const step = nextAfterFailure(failure, intervalMs);
  if (!('fail' in step)) return step;
  // These two codes tell the user nothing of use, so they become "server"; other codes pass
  // unchanged.
  return { fail: step.fail === 'invalid_grant' || step.fail === 'unknown' ? 'server' : step.fail };
}
