// What a profile may change about one page of a service.
import type { Page, Region, Session } from '../../../../host/api';
import { createEndings } from '../../../../shared/base/endings';
import { listAcceptedLanguages } from '../../../../shared/services/accept-language';
import type { NetworkView } from './platform-contract';

const REPLACED_BY_NEWER_LOAD = -3;

/** The favourite first, each once, and only those that name a language. */
export function emulatedLanguages(acceptLanguage: string | null): string[] {
  const tags = (listAcceptedLanguages(acceptLanguage ?? '') ?? []).filter((tag) => tag !== '*');
  return tags.filter((tag, at) => tags.findIndex((other) => other.toLowerCase() === tag.toLowerCase()) === at);
}

export function createNetworkViews() {
  const views = new WeakMap<Page, NetworkView>();
  const regions = new WeakMap<Session, Region>();

  // A service worker belongs to no page and may start before any, so the region is the session's.
  function changeRegion({ session, isDestroyed }: Page, change: Partial<Region>) {
    if (isDestroyed) return;
    const region = { timeZone: null, languages: [], ...regions.get(session), ...change };
    regions.set(session, region);
    session.setRegion(region);
  }

  const wrap = (page: Page): NetworkView => ({
    id: page.id,
    session: page.session,
    isDestroyed: () => page.isDestroyed,
    setWebRtcPolicy(policy) {
      if (!page.isDestroyed) page.setRtcAddressPolicy(policy);
    },
    setTimezone: (timeZone) => changeRegion(page, { timeZone }),
    setLanguage: (acceptLanguage) => changeRegion(page, { languages: emulatedLanguages(acceptLanguage) }),
    onMainFrameLoad(listener) {
      let hasFailed = false; // the page that shows the failure finishes loading too
      return createEndings([
        page.onNavigationStarted(({ isMainFrame, isSameDocument }) => {
          if (isMainFrame && !isSameDocument) hasFailed = false;
        }),
        page.onLoadFailed(({ code, description, isMainFrame }) => {
          if (!isMainFrame || code === REPLACED_BY_NEWER_LOAD) return;
          hasFailed = true;
          listener({ ok: false, code, description });
        }),
        page.onLoadFinished(() => hasFailed || listener({ ok: true })),
      ]).endAll;
    },
    onDestroyed: page.onDestroyed,
  });

  return (page: Page): NetworkView => {
    if (!views.has(page)) views.set(page, Object.freeze(wrap(page)));
    return views.get(page)!;
  };
}
