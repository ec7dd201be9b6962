// Finds out which file of the pages' folder a request means. It only reads the address: whether the file is there,
// and really in that folder, is for the server to see.
import { posix } from 'node:path';
import { APP_SCHEME, type PageSite } from './page-sites';

export type ResolvedRequest =
  | { status: 400 | 404 | 405 }
  /** Below the pages' folder, with "/". `mayBeInnerAddress`: without such a file the site's page is the answer. */
  | { path: string; mayBeInnerAddress: boolean };

export function resolvePageRequest(site: PageSite, address: string, method: string): ResolvedRequest {
  if (method !== 'GET' && method !== 'HEAD') return { status: 405 };
  if (!URL.canParse(address)) return { status: 400 };
  const url = new URL(address);
  const isThisSite = url.protocol === `${APP_SCHEME}:` && url.host === site.host; // the host holds the port too
  if (!isThisSite || url.username !== '' || url.password !== '') return { status: 404 };

  const segments = parseSegments(url.pathname);
  if (segments === null) return { status: 400 };
  const path = segments.join('/') || 'index.html';
  if (!site.serves(path)) return { status: 404 };
  return { path, mayBeInnerAddress: site.hasInnerAddresses && posix.extname(path) === '' };
}

/** Null when a segment could lead anywhere but down. */
function parseSegments(encodedPath: string): string[] | null {
  const path = decode(encodedPath);
  if (path === null || /[\0\\]/.test(path)) return null;
  const segments = path.split('/').filter((segment) => segment !== '');
  const leadsAway = (segment: string) => segment === '.' || segment === '..' || /^[a-z]:$/i.test(segment);
  return segments.some(leadsAway) ? null : segments;
}

function decode(text: string): string | null {
  try {
    return decodeURIComponent(text);
  } catch {
    return null;
  }
}
