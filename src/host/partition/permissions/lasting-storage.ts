// Lets a service keep its storage for good. The browser never asks that for an embedded page, and refuses it unless the
// address was granted beforehand. What has been granted lasts as long as the browser runs.
import type { Page } from '../../api';
import type { Target } from '../../browser/target';

/**
 * For the browser's settings: a nearly full disk costs no service its sign-in. What is granted while it runs only decides
 * what a page hears.
 */
export const LASTING_STORAGE = { profile: { default_content_setting_values: { durable_storage: 1 } } };

export type LastingStorageDeps = {
  isAllowed: (page: Page, address: string) => boolean;
  grant: (origin: string) => Promise<unknown>;
};

export function followLastingStorage(target: Target, page: Page, { isAllowed, grant }: LastingStorageDeps) {
  target.on('Page.frameNavigated', ({ frame: { id, url, securityOrigin } }) => {
    const isSite = id === target.id && url.startsWith('http');
    if (isSite && isAllowed(page, url)) grant(securityOrigin).catch(() => {}); // the browser has just ended
  });
}
