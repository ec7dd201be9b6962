// Makes a service's page and its whole storage session name the same browser.
import type { Page } from '../../../../host/api';
import type { ServiceInstance } from '../../../../shared/services/service';
import type { Logger } from '../../../base/logging/log';
import type { ViewsDeps } from '../views-deps';

type UserAgentFacts = Pick<ViewsDeps, 'getDefinition' | 'resolveUserAgent'>;

export const effectiveUserAgent = (
  { type, appearance }: ServiceInstance,
  { getDefinition, resolveUserAgent }: UserAgentFacts,
) => resolveUserAgent(appearance.userAgent ?? getDefinition(type)?.userAgent ?? 'chrome');

export function applyUserAgent(page: Page, userAgent: string, log: Pick<Logger, 'warn'>) {
  try {
    page.session.setUserAgent(userAgent);
    page.setUserAgent(userAgent);
  } catch (error) {
    log.warn('user agent gagal diganti', { partition: page.session.partition, err: error });
  }
}
