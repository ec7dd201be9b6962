// Keeps the UI page where it is: it is the one page that the core trusts, so nothing else may take its place. Links
// out of it open in the user's browser.
import type { Page } from '../../../host/api';
import { APP_ORIGIN } from '../app-pages/page-sites';

/** `devOrigin`: a development server that stands in for the built pages. */
export function isTrustedUiUrl(address: string, devOrigin: string | null): boolean {
  const isBelow = (origin: string) => address.startsWith(`${origin}/`);
  if (isBelow(APP_ORIGIN)) return true;
  return devOrigin !== null && (address === devOrigin || isBelow(devOrigin));
}

export type UiPageGuardDeps = {
  devOrigin: string | null;
  openExternal: (address: string) => void;
};

export function guardUiPage(page: Page, { devOrigin, openExternal }: UiPageGuardDeps): void {
  const openOutside = (address: string) => {
    if (/^https?:\/\//i.test(address)) openExternal(address);
  };
  page.mayNavigate(({ address, isMainFrame, prevent }) => {
    // The page reloads itself after an error that it cannot get over.
    if (isMainFrame && address === page.url && isTrustedUiUrl(address, devOrigin)) return;
    prevent();
    openOutside(address);
  });
  page.mayRedirect(({ address, isMainFrame, prevent }) => {
    if (isMainFrame && !isTrustedUiUrl(address, devOrigin)) prevent();
  });
  page.mayOpenWindow(({ address }) => {
    openOutside(address);
    return { isAllowed: false };
  });
}
