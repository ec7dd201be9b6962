// End-to-end tests reach their own servers over HTTPS: one more authority counts, beside the ordinary checks.
import { readFileSync } from 'node:fs';
import type { Session } from '../../../host/api';
import type { Logger } from '../../base/logging/log';

export type TestAuthorityDeps = {
  session: Pick<Session, 'trustAuthority'>;
  environment: Readonly<Record<string, string | undefined>>;
  /** Never in a release. */
  isTest: boolean;
  log: Pick<Logger, 'warn'>;
};

export function trustTestAuthority({ session, environment, isTest, log }: TestAuthorityDeps): void {
  const path = environment['HV_IT_CA']?.trim();
  if (!isTest || !path) return;
  try {
    session.trustAuthority(readFileSync(path, 'utf8'));
    log.warn('UJI: sesi bawaan memercayai CA uji (HV_IT_CA, hanya build dev + HV_E2E=1)');
  } catch (err) {
    log.warn('UJI: HV_IT_CA tidak bisa dipakai', { err });
  }
}
