// What an end-to-end test may change about transfers. Read only under `overrides.e2e`.
import * as v from 'valibot';
import { matching } from '../../../shared/base/schema-rules';
import { Id, parseJsonAs } from './value-rules';

const SessionSchema = v.object({ accessToken: matching(/^[\x21-\x7e]{8,512}$/), desktopClientId: Id });

export function parseTransferTestOverrides(environment: Readonly<Record<string, string | undefined>>) {
  const pollMs = Number(environment['HV_TEST_TRANSFER_POLL_MS']);
  const isPollSet = Number.isInteger(pollMs) && pollMs >= 100 && pollMs <= 60_000;
  return {
    /** Stands in for the account's sign-in. */
    session: parseJsonAs(SessionSchema, environment['HV_TEST_TRANSFER_SESSION'] ?? ''),
    timing: isPollSet ? { pollOutgoingMs: pollMs, pollIncomingMs: pollMs } : {},
  };
}
