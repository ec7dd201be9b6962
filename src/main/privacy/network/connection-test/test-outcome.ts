// How a connection test ended. It is put into words only when it is shown: the language may change meanwhile.
import type { ProfileTestResult } from '../../../../shared/privacy/network-profile';
import type { DescribeError } from '../errors/describe-error';
import type { NetworkError } from '../errors/network-error';

export type SeenAs = { readonly ip: string; readonly country: string | null };
export type TestOutcome = { readonly testedAt: string } & (
  | ({ readonly ok: true; readonly latencyMs: number } & SeenAs)
  | { readonly ok: false; readonly error: NetworkError }
);

export const describeOutcome = (outcome: TestOutcome, describe: DescribeError): ProfileTestResult =>
  outcome.ok
    ? { ...outcome, error: null }
    : { ...outcome, ip: null, country: null, latencyMs: null, error: describe(outcome.error) };
