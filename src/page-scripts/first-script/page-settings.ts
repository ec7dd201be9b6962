// Asks the core what it wants of this page.
import type { ServiceHello } from '../../shared/services/page-messages';
import type { Core } from './core';

const HELLO_RETRY_MS = [500, 1_500, 4_000];

/** Null: the core knows no service for the page, or never answered. */
export async function requestSettings(core: Pick<Core, 'request'>): Promise<ServiceHello | null> {
  for (const waitMs of [0, ...HELLO_RETRY_MS]) {
    if (waitMs > 0) await new Promise((resolve) => setTimeout(resolve, waitMs));
    try {
      return await core.request('svc:hello', []);
    } catch {
      // The service may just be starting.
    }
  }
  return null;
}
