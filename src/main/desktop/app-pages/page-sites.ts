// The two origins that serve the application's own pages, and what each of them may load. Who comes from the first
// one is the trusted user interface; the second one only encodes pictures and gets less.
export const APP_SCHEME = 'app';

export type PageSite = {
  host: string;
  /** For its HTML pages. */
  contentPolicy: string;
  /** Which files of the pages' folder it serves, by their path with "/". */
  serves(path: string): boolean;
  /** An address that names no file is a place inside the page, so the page itself is the answer. */
  hasInnerAddresses: boolean;
};

export const UI_SITE: PageSite = Object.freeze({
  host: 'hv',
  contentPolicy: [
    "default-src 'self'",
    "script-src 'self'",
    "style-src 'self' 'unsafe-inline'",
    "img-src 'self' data: blob:",
    "font-src 'self' data:",
    "connect-src 'self'",
    "media-src 'self' data: blob:",
    "worker-src 'self'",
    "object-src 'none'",
    "base-uri 'none'",
    "form-action 'none'",
    "frame-src 'none'",
    "frame-ancestors 'none'",
  ].join('; '),
  serves: () => true,
  hasInnerAddresses: true,
});

export const ENCODER_SITE: PageSite = Object.freeze({
  host: 'liveview',
  contentPolicy: [
    "default-src 'none'",
    "script-src 'self'",
    "style-src 'self'",
    "img-src 'self' data:",
    "connect-src 'none'",
    "font-src 'self'",
    "frame-ancestors 'none'",
    "base-uri 'none'",
    "form-action 'none'",
    "object-src 'none'",
  ].join('; '),
  serves: (path) => path === 'liveview.html' || path.startsWith('assets/'),
  hasInnerAddresses: false,
});

export const APP_ORIGIN = `${APP_SCHEME}://${UI_SITE.host}`;
export const APP_INDEX_URL = `${APP_ORIGIN}/index.html`;
export const LIVE_VIEW_ORIGIN = `${APP_SCHEME}://${ENCODER_SITE.host}`;
export const LIVE_VIEW_PAGE_URL = `${LIVE_VIEW_ORIGIN}/liveview.html`;
